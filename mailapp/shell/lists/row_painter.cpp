/*
 * Paints the text, glyphs, numbers and lines of one row through a PaintContext, whose `row` gives
 * the top and bottom of whatever is drawn. Horizontal positions come from the caller, and DrawText
 * returns its end so that the next piece can follow. Only DrawText moves text_edge_, as the other
 * text methods clip at a right edge.
 */
#include "mailapp/shell/lists/row_painter.h"

#include <algorithm>
#include <string>

#include "uikit/draw/draw_image.h"

namespace mailapp {
namespace {

constexpr unsigned kOneLine = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;
constexpr COLORREF kNumberColor = RGB(0, 0, 0);  // Numbers stand on glyphs.
constexpr int kNumberFontHeight = -11;
constexpr int kDotLength = 3, kDotPeriod = 6;

}  // namespace

int RowPainter::DrawText(std::string_view text, int left, COLORREF color) {
  if (text.empty()) return left;
  const int right = left + context_.GetTextExtent(text).cx;
  context_.SetTextColor(color);
  context_.DrawText(text, Cell(left, right), kOneLine | DT_NOCLIP);
  text_edge_ = std::max(text_edge_, right);
  return right;
}

void RowPainter::DrawCellText(std::string_view text, int left, int right) {
  if (text.empty() || left >= right) return;
  context_.SetTextColor(colors_.text);
  context_.DrawText(text, Cell(left, right), kOneLine | DT_END_ELLIPSIS);
}

void RowPainter::DrawTabbedText(std::string_view text, int left, int right, std::span<const int> stops) {
  context_.SetTextColor(colors_.text);
  for (int x = left; !text.empty();) {
    // Without a tab, find() gives npos and substr() takes the whole rest, which ends the loop.
    const std::string_view field = text.substr(0, text.find('\t'));
    if (x < right) context_.DrawText(field, Cell(x, right), kOneLine);
    text.remove_prefix(field.size());
    x += context_.GetTextExtent(field).cx;
    for (; text.starts_with('\t'); text.remove_prefix(1)) {
      // The search is for a stop strictly beyond x. With stops 50 and 100, a tab after 30 pixels
      // of text goes to 50, and after exactly 50 to 100. Past the last stop a tab adds nothing.
      const auto stop = std::ranges::upper_bound(stops, x - left);
      if (stop != stops.end()) x = left + *stop;
    }
  }
}

void RowPainter::DrawGlyph(unsigned glyph, int x) {
  if (!glyph) return;
  // The image is drawn on the bare DC, past the context, so the point is converted first.
  const POINT at = context_.ToWindow(POINT{x, glyph_top()});
  uikit::DrawImage(glyph).DrawAligned(context_.dc(), at.x, at.y, uikit::kAlignCenter | uikit::kAlignTop);
}

void RowPainter::DrawNumber(unsigned value, int x) {
  if (!value) return;
  // A glyph has the same size whatever the list's font is.
  static const HFONT fitting = CreateFontIndirect({.lfHeight = kNumberFontHeight, .lfFaceName = "MS Sans Serif"});
  const std::optional<TEXTMETRIC> metrics = context_.GetTextMetrics();
  // Holds the list's font while the small one is selected, to be put back below; 0 means that
  // nothing was changed.
  const HFONT own = metrics && metrics->tmHeight > kGlyphHeight ? context_.SelectObject(fitting) : 0;
  const std::string text = std::to_string(value);
  // Measured only now, since the width depends on the font just selected.
  const int width = context_.GetTextExtent(text).cx, left = x - width / 2;
  context_.SetTextColor(kNumberColor);
  context_.DrawText(text, {left, glyph_top(), left + width, glyph_top() + kGlyphHeight}, kOneLine | DT_NOCLIP);
  if (own) context_.SelectObject(own);
}

void RowPainter::DrawLine(Line line, POINT from, POINT to) {
  context_.SetLineColor(colors_.text);
  const bool upright = from.x == to.x;
  const auto piece = [&](int begin, int end) {
    if (begin < end)
      context_.Fill(upright ? RECT{from.x, begin, from.x + 1, end} : RECT{begin, from.y, end, from.y + 1});
  };
  const int begin = upright ? from.y : from.x, end = upright ? to.y : to.x;
  if (line == Line::kSolid) return piece(begin, end);
  // Starts at a multiple of the period, not at `begin`, so that the pattern doesn't depend on
  // where a row starts. From 8, `dot` is 6 and the first piece is cut to 8 up to 9; the next is 12
  // up to 15.
  for (int dot = begin - begin % kDotPeriod; dot < end; dot += kDotPeriod)
    piece(std::max(dot, begin), std::min(dot + kDotLength, end));
}

void RowPainter::DrawRowFocus() {
  const RECT& row = context_.row;
  for (const int y : {row.top, row.bottom - 1}) DrawLine(Line::kSolid, {row.left, y}, {row.right, y});
}

}  // namespace mailapp
