// An item on paper, as its reader would print it.
#include "mailapp/editor/layout/text_print_job.h"
#include "mailapp/shell/lists/item_printer.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/readers/open_reader.h"

namespace mailapp {
namespace {

class PrintedText : public PrintedItem {
 public:
  // Initialisation follows the order of the members, so text_ already holds the moved pointer when
  // job_ is given *text_.
  PrintedText(HDC printer, std::shared_ptr<DocumentText> text, PrintSettings settings, PaperPlace start)
      : text_(std::move(text)), job_(printer, *text_, std::move(settings), {start.page, start.height}) {}

  PaperPlace end() const override { return {job_.NextStart().page, job_.NextStart().height}; }
  int first_page() const override { return job_.pages().first_page(); }
  void PrintPage(HDC printer, int page, bool with_page_number) override {
    job_.PrintPage(printer, page, with_page_number ? TextPrintJob::Footer::kPageNumber : TextPrintJob::Footer::kNone);
  }

 private:
  // Declared before job_, and so destroyed after it: the job is built on this text, which has to
  // outlive it.
  const std::shared_ptr<DocumentText> text_;
  TextPrintJob job_;
};

}  // namespace

// The returned function keeps a reference to `place`, so the DocStand must live as long as the
// function may be called.
ItemPrinter::LayOut PrintWith(DocStand& place) {
  return [&place](HDC printer, items::StoredItem& item, PaperPlace start) -> std::unique_ptr<PrintedItem> {
    std::optional<ItemText> loaded = LoadItemText(place, item);
    // Null tells the caller that the item's text couldn't be loaded.
    if (!loaded) return nullptr;
    const Identity& identity = place.identity();
    return std::make_unique<PrintedText>(
        printer, loaded->text,
        PrintSettings{identity.print_font, identity.html_font.lfFaceName, loaded->subject, loaded->header_lines},
        start);
  };
}

}  // namespace mailapp
