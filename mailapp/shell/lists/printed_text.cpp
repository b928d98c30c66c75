#include "mailapp/shell/lists/item_printer.h"

namespace mailapp {

// TODO(lists): lay out with TextPrintJob once that is there.
ItemPrinter::LayOut PrintWith(DocStand&) {
  return [](HDC, items::StoredItem&, PaperPlace) { return nullptr; };
}

}  // namespace mailapp
