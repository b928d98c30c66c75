// Where the lines of an edit control's text begin, and where each character stands in its line.
#pragma once

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

struct CharWidths {
  std::array<int, 256> width{};
  int tab = 0;  // from one stop to the next

  int Advance(char c, int x) const {
    return c == '\t' && tab > 0 ? tab - x % tab : width[static_cast<unsigned char>(c)];
  }
};

class EditLines {
 public:
  // Lines end at CR LF or LF; those wider than wrap_width also behind a blank, or inside a word that fills a line
  // alone. 0 wraps nothing. A single line runs over all characters. Up to `unchanged` the text is that of the last
  // call, whose lines are kept.
  void Lay(std::string_view text, const CharWidths& widths, int wrap_width, bool single_line, size_t unchanged = 0);

  int Count() const { return int(starts_.size()); }
  int Widest() const { return *std::max_element(widths_.begin(), widths_.end()); }
  size_t Start(int line) const { return starts_[line]; }
  size_t End(int line) const { return ends_[line]; }  // without CR LF
  bool Wrapped(int line) const { return line + 1 < Count() && starts_[line + 1] == ends_[line]; }
  int LineOf(size_t position) const;

 private:
  std::vector<size_t> starts_{0}, ends_{0};
  std::vector<int> widths_{0};
};

int WidthOf(std::string_view line, const CharWidths& widths);
// The character border nearest to x, counted from the line's start.
size_t BorderNear(std::string_view line, const CharWidths& widths, int x);
