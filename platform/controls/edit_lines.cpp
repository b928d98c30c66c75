/*
 * Splits a text into lines by walking it once and adding up character widths, and turns widths
 * back into positions for hit testing. Start, end and width of a line share one index in three
 * vectors, which must grow and shrink together. Laying again reuses the lines before the changed
 * paragraph, so it needs the result of the previous call.
 */
#include "platform/controls/edit_lines.h"

#include <algorithm>

void EditLines::Lay(std::string_view text, const CharWidths& widths, int wrap_width, bool single_line,
                    size_t unchanged) {
  // Anew from the start of the paragraph where the text changed.
  int first = LineOf(unchanged);
  while (first > 0 && Wrapped(first - 1)) --first;
  // Read before the resize below drops this line's entry.
  size_t start = starts_[first], after_blank = start;
  starts_.resize(size_t(first));
  ends_.resize(size_t(first));
  widths_.resize(size_t(first));
  int x = 0;
  auto end_line = [&](size_t end, int width, size_t next) {
    starts_.push_back(start);
    ends_.push_back(end);
    widths_.push_back(width);
    start = after_blank = next;
    x = 0;
  };
  for (size_t i = start; i < text.size();) {
    if (!single_line && text[i] == '\n') {
      end_line(i > start && text[i - 1] == '\r' ? i - 1 : i, x, i + 1);
      ++i;
      continue;
    }
    // A line's end takes no room, and blanks may hang over the edge.
    bool line_end = !single_line && text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n';
    int advance = line_end ? 0 : widths.Advance(text[i], x);
    // Requiring i > start gives each wrapped line at least one character, so even a width of 1
    // moves on.
    if (wrap_width > 0 && i > start && x + advance > wrap_width && text[i] != ' ' && !line_end) {
      size_t next = after_blank > start ? after_blank : i;
      end_line(next, std::min(x, wrap_width), next);
      i = next;
      continue;
    }
    x += advance;
    ++i;
    if (text[i - 1] == ' ') after_blank = i;
  }
  // Added even for an empty text or after a final line end, so there is at least one line.
  end_line(text.size(), x, text.size());
}

int EditLines::LineOf(size_t position) const {
  return int(std::upper_bound(starts_.begin(), starts_.end(), position) - starts_.begin()) - 1;
}

int WidthOf(std::string_view line, const CharWidths& widths) {
  int x = 0;
  for (char c : line) x += widths.Advance(c, x);
  return x;
}

// The left half of a character, rounded up, belongs to its left border: with a width of 7, offsets
// 0 to 3.
size_t BorderNear(std::string_view line, const CharWidths& widths, int x) {
  int at = 0;
  for (size_t i = 0; i < line.size(); ++i) {
    int advance = widths.Advance(line[i], at);
    if (x < at + (advance + 1) / 2) return i;
    at += advance;
  }
  return line.size();
}
