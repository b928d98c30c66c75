/*
 * Supplies a print job with its pages, one at a time. HasPage has to come first for each page: it
 * drops the items that end before it and lays out more until one ends on a later page or none are
 * left. PrintPage then draws what was kept. ConfirmPrinting stands apart and judges by the number
 * of items fetched.
 */
#include "mailapp/shell/lists/item_printer.h"

#include <utility>

#include "core/base/format.h"
#include "mailapp/shell/lists/strings.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

bool ItemPrinter::HasPage(HDC printer, int page) {
  if (page < page_) {
    jobs_.clear();
    items_->Rewind();
    end_ = {};
  }
  page_ = page;
  for (;;) {
    while (!jobs_.empty() && jobs_.front()->end().page < page) jobs_.pop_front();
    // With end_ on page 3 nothing more is fetched for page 2, since the next item could begin on
    // page 3 at the earliest.
    const ItemPtr item = end_.page <= page ? items_->NextOperationItem() : nullptr;
    if (!item) return !jobs_.empty();
    // An item without a layout leaves end_ as it is, so the next one takes its place on the page.
    if (std::unique_ptr<PrintedItem> job = lay_out_(printer, *item, end_)) {
      end_ = job->end();
      jobs_.push_back(std::move(job));
    }
  }
}

void ItemPrinter::PrintPage(HDC printer, int page) {
  bool is_first = true;
  for (const std::unique_ptr<PrintedItem>& job : jobs_)
    if (job->first_page() <= page) job->PrintPage(printer, page, std::exchange(is_first, false));
}

bool ConfirmPrinting(const OperationList& items, HWND owner) {
  const std::size_t count = items.fetched().size();
  if (count == 0) uikit::AlertInfoId(owner, text::kPrinting, uikit::AlertRequest(text::kNothingSelected));
  if (count < kManyToPrint) return count > 0;
  // An incomplete list holds more than was fetched: with 6 fetched, the question is given 5.
  const std::string question = items.IsComplete() ? core::FormatRes(text::kAskedToPrint, count)
                                                  : core::FormatRes(text::kAskedToPrintMore, count - 1);
  return uikit::AlertBoxId(owner, MB_OKCANCEL | MB_ICONINFORMATION, text::kPrinting, question) == IDOK;
}

}  // namespace mailapp
