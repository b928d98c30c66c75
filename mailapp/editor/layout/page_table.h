// Which lines of a text lie on which printed page.
#pragma once

#include <vector>

namespace mailapp {

class TextLayout;

class PageTable {
 public:
  struct Entry {
    int top = 0, bottom = 0;  // Of its lines, in the layout.
    int origin = 0;           // How far below the page's upper margin they begin.
  };

  // A line is never split: one that is higher than a page gets a page of its own.
  void Paginate(const TextLayout& layout, int first_origin, int page_height, int first_page);

  int first_page() const { return first_page_; }
  int last_page() const { return first_page_ + int(pages_.size()) - 1; }
  const Entry* Page(int number) const;  // Null when the text has nothing on that page.
  int EndHeight() const;                // How much of the last page is used.

 private:
  int first_page_ = 1;
  std::vector<Entry> pages_;
};

}  // namespace mailapp
