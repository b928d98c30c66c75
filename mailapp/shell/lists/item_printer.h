// Prints the items of a list one below the other: each begins on the page where the one before it ended.
//
// Only the items of the page that is being printed are laid out. Going back, as for another copy, begins again with the
// first one.
#pragma once

#include <deque>
#include <functional>
#include <memory>

#include "mailapp/shell/lists/operation_list.h"
#include "platform/draw/gdi.h"

namespace mailapp {

class DocStand;

struct PaperPlace {
  int page = 1;
  int height = 0;  // of what stands on the page already
};

// One item, laid out for the printer.
class PrintedItem {
 public:
  virtual ~PrintedItem() = default;
  virtual PaperPlace end() const = 0;
  virtual int first_page() const = 0;
  virtual void PrintPage(HDC printer, int page, bool with_page_number) = 0;
};

class ItemPrinter {
 public:
  // Returns null for an item that can't be read; that one is left out.
  using LayOut = std::function<std::unique_ptr<PrintedItem>(HDC printer, items::StoredItem& item, PaperPlace start)>;
  ItemPrinter(std::unique_ptr<OperationList> items, LayOut lay_out)
      : items_(std::move(items)), lay_out_(std::move(lay_out)) {}

  bool HasPage(HDC printer, int page);
  void PrintPage(HDC printer, int page);  // one that it has

 private:
  const std::unique_ptr<OperationList> items_;
  const LayOut lay_out_;
  std::deque<std::unique_ptr<PrintedItem>> jobs_;  // those that reach `page_`
  PaperPlace end_;                                 // of the last one that was laid out
  int page_ = 0;
};

// Lays items out as the readers of that stand or tray would print them.
ItemPrinter::LayOut PrintWith(DocStand& place);

// Says that there is nothing to print, or asks when there is much.
[[nodiscard]] bool ConfirmPrinting(const OperationList& items, HWND owner);

constexpr std::size_t kManyToPrint = 5;

}  // namespace mailapp
