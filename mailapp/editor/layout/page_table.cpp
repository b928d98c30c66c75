/*
 * Fills pages in one pass down the layout's lines, and opens a new page at the first line that no
 * longer fits.
 */
#include "mailapp/editor/layout/page_table.h"

#include "mailapp/editor/layout/text_layout.h"

namespace mailapp {

namespace {

bool ShowsAnything(const TextLayout& layout, std::size_t line) {
  for (const TextRecord& record : layout.text().Records(layout.RangeOf(line)))
    if (record.type != RecordType::kLineEnd && record.type != RecordType::kListEnd) return true;
  return false;
}

}  // namespace

void PageTable::Paginate(const TextLayout& layout, int first_origin, int page_height, int first_page) {
  first_page_ = first_page;
  pages_ = {{0, 0, first_origin}};
  std::size_t used = 1;  // Empty lines at the end don't make a page.
  for (std::size_t index = 0; index < layout.lines().size() && !layout.RangeOf(index).empty(); ++index) {
    const DisplayLine& line = layout.lines()[index];
    const int top = line.top - pages_.back().top + pages_.back().origin;
    // With a page height of 1000, a line of 50 at 980 opens a page. One already at the top stays
    // there however high it is, or it would leave an empty page behind.
    if (top > 0 && top + line.height > page_height) pages_.push_back({line.top, line.top, 0});
    pages_.back().bottom = line.bottom();
    if (used < pages_.size() && ShowsAnything(layout, index)) used = pages_.size();
  }
  // Cuts the pages behind the last one that shows something; the first always stays.
  pages_.resize(used);
}

const PageTable::Entry* PageTable::Page(int number) const {
  return number < first_page_ || number > last_page() ? nullptr : &pages_[std::size_t(number - first_page_)];
}

int PageTable::EndHeight() const {
  return pages_.empty() ? 0 : pages_.back().origin + pages_.back().bottom - pages_.back().top;
}

}  // namespace mailapp
