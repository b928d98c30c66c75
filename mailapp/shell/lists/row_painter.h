// Draws the contents of one row of an item list. Its background is there already.
#pragma once

#include <span>
#include <string_view>

#include "uikit/views/paint_context.h"

namespace mailapp {

struct ListRowColors {
  COLORREF text;
  COLORREF author;  // in lists of news; mail shows its sender in the colour of the text
  COLORREF background;
};

class RowPainter {
 public:
  static constexpr int kGlyphHeight = 14;

  RowPainter(uikit::PaintContext& context, const ListRowColors& colors) : context_(context), colors_(colors) {}

  uikit::PaintContext& context() const { return context_; }
  ListRowColors& colors() { return colors_; }  // A row may change its own.
  int top() const { return context_.row.top; }
  int bottom() const { return context_.row.bottom; }
  int glyph_top() const { return top() + (bottom() - top() - kGlyphHeight) / 2; }
  int text_edge() const { return text_edge_; }  // where the widest unclipped text ends

  // Returns where the text ends.
  int DrawText(std::string_view text, int left, COLORREF color);
  // What doesn't fit between the edges is cut off.
  void DrawCellText(std::string_view text, int left, int right);
  void DrawTabbedText(std::string_view text, int left, int right, std::span<const int> stops);  // counted from `left`

  // Both are centred on x. A glyph or a number of 0 is not drawn.
  void DrawGlyph(unsigned glyph, int x);
  void DrawNumber(unsigned value, int x);

  // Upright or level, without its last pixel. The dots of neighbouring rows line up.
  enum class Line { kSolid, kDotted };
  void DrawLine(Line line, POINT from, POINT to);

  void DrawRowFocus();

 private:
  RECT Cell(int left, int right) const { return {left, top(), right, bottom()}; }

  uikit::PaintContext& context_;
  ListRowColors colors_;
  int text_edge_ = 0;
};

}  // namespace mailapp
