// Breaks a marked-up text into lines of a given width: pieces of one font each, which the caller draws.
//
//   StyledLayout layout;
//   layout.SetText("<b>Welcome</b> to the <i>moor</i>");
//   layout.LayoutText(dc, font, width);
//   for (const LayoutLine& line : layout.lines()) { SelectObject(dc, line.font->font); TextOut(dc, line.x, ...) }
//
// The text is read as HTML; or the caller feeds runs of its own, one after another (Begin, LayoutOne, AddBreak,
// Finish).
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "message/html/html_reader.h"
#include "platform/draw/gdi.h"
#include "uikit/namespace.h"

namespace uikit {

using message::TextFormat;

struct LayoutFont {
  HFONT font = nullptr;
  int size = 0;
  std::uint32_t flags = 0;
  int line_height = 0, ascent = 0;
  bool owned = false;
  // The widths of the characters, so that a line is fitted without asking the system for each word.
  int widths[256] = {};
};

struct LayoutLine {
  int x = 0, width = 0, top = 0, bottom = 0;
  const LayoutFont* font = nullptr;
  std::string text;
};

class StyledLayout {
 public:
  StyledLayout() = default;
  ~StyledLayout() { Clear(true); }
  StyledLayout(const StyledLayout&) = delete;

  // A whole text. Another width or font lays out everything again.
  void SetText(std::string_view html);
  bool LayoutText(HDC dc, HFONT font, int width);

  // Run by run.
  void Begin(HDC dc, HFONT font, bool single_font, int top, int width);
  int Finish();                                    // where the last line ends
  int AddBreak(HDC dc, const TextFormat& format);  // Returns the break's height.
  const LayoutLine* LayoutOne(HDC dc, const TextFormat& format, std::string_view text, bool marker, bool trim_marker);

  const std::deque<LayoutLine>& lines() const { return lines_; }
  const LayoutLine* FirstLine() const { return lines_.empty() ? nullptr : &lines_.front(); }
  const LayoutLine* PopFirstLine();  // Removes the first line and returns the next.
  int NextLineTop() const { return lines_.empty() ? top_ : lines_.front().top; }
  int Height() const { return top_ + line_height_; }  // so far

  struct Indents {
    int marker = 0, text = 0;
    int alignment = 0;  // TextFormat::kRight or kCentre, or 0
  };
  Indents GetIndents(const TextFormat& format) const;
  // Made at its first use, which is all that needs the context. It lasts until Begin is given another font.
  LayoutFont* GetFont(HDC dc, const TextFormat& format);

 private:
  struct Segment {
    bool no_align = false;    // the caller aligns the lines itself
    bool line_start = false;  // something must go onto this line
    int alignment = 0;
    bool link = false;  // stays whole
  };

  void Reset(bool all);
  void Clear(bool fonts);
  void Measure(HDC dc, HFONT font, int width);
  bool LayoutRun(HDC dc, const TextFormat& format, std::string_view text, bool no_align, bool marker, bool trim_marker);
  void AddSegment(const Segment& segment, const LayoutFont& font, std::string_view& text);
  void NewLine();

  message::HtmlReader reader_;
  std::vector<std::unique_ptr<LayoutFont>> fonts_;
  std::deque<LayoutLine> lines_;
  HFONT base_font_ = nullptr;
  int average_ = -1;  // width of a character; -1: not measured
  int base_height_ = 0, top_ = 0, x_ = 0, width_ = 0, line_height_ = 0, ascent_ = 0;
  bool leading_ = false, single_font_ = false, done_ = false, restart_ = true;
  char bullet_ = '*';
};

}  // namespace uikit
