#include "duvariv/tools/windows/terminal_layout.h"

#include <algorithm>
#include <utility>

#include "duvariv/tools/terminal/special_graphics.h"

namespace duvariv {

TerminalLayout::TerminalLayout(HDC dc, LOGFONT font) : normal_(CreateFontIndirect(font)) {
  const HFONT before = SelectObject(dc, normal_);
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  SelectObject(dc, before);
  cell_ = {std::max(metrics.tmAveCharWidth, 1), std::max(metrics.tmHeight + metrics.tmExternalLeading, 1)};
  font.lfWidth = 2 * cell_.cx;
  wide_ = CreateFontIndirect(font);
  font.lfHeight = 2 * cell_.cy;
  large_ = CreateFontIndirect(font);
}

TerminalLayout::~TerminalLayout() {
  for (const HFONT font : {normal_, wide_, large_}) DeleteObject(font);
}

// One pixel on a screen, an eighth of a cell on paper.
int TerminalLayout::Thickness() const {
  constexpr int kShare = 8;
  return std::max(cell_.cx / kShare, 1);
}

void TerminalLayout::Paint(HDC dc, POINT corner, const TerminalScreen& screen, Style style) const {
  if (screen.modes.reverse) std::swap(style.ink, style.paper);
  for (int row = 1; row <= TerminalScreen::kRows; ++row) {
    const RECT band{corner.x, corner.y + (row - 1) * cell_.cy, corner.x + screen.columns() * cell_.cx,
                    corner.y + row * cell_.cy};
    if (!RectVisible(dc, band)) continue;
    const ScreenLine& line = screen.Line(row);
    const int width = line.size == LineSize::kNormal ? cell_.cx : 2 * cell_.cx;
    // A line of double height shows one half of characters that are two lines high.
    const int top = band.top - (line.size == LineSize::kDoubleBottom ? cell_.cy : 0);
    const int bottom = band.bottom + (line.size == LineSize::kDoubleTop ? cell_.cy : 0);
    const int saved = SaveDC(dc);
    IntersectClipRect(dc, band);
    SetBkMode(dc, TRANSPARENT);
    SelectObject(dc, line.size == LineSize::kNormal ? normal_ : line.size == LineSize::kDoubleWidth ? wide_ : large_);
    const auto left_of = [&](auto cell) { return band.left + static_cast<int>(cell - line.cells.begin()) * width; };
    for (auto first = line.cells.begin(); first != line.cells.end();) {
      const auto end = std::find_if(first, line.cells.end(),
                                    [&](const ScreenCell& cell) { return cell.attributes != first->attributes; });
      PaintRun(dc, {left_of(first), top, left_of(end), bottom}, width, {first, end}, style);
      first = end;
    }
    RestoreDC(dc, saved);
  }
}

void TerminalLayout::PaintRun(HDC dc, const RECT& box, int cell_width, std::span<const ScreenCell> run,
                              Style style) const {
  const std::uint8_t attributes = run.front().attributes;
  if (attributes & attribute::kReverse) std::swap(style.ink, style.paper);
  FillSolidRect(dc, box, style.paper);
  if ((attributes & attribute::kHidden && !style.shows_hidden) ||
      (attributes & attribute::kBlink && !style.shows_blinking))
    return;
  SetTextColor(dc, style.ink);
  int left = box.left;
  for (const ScreenCell& cell : run) {
    const SpecialGraphic glyph =
        attributes & attribute::kGraphic ? GraphicOf(cell.character) : SpecialGraphic{cell.character};
    if (!glyph.strokes.empty()) {
      PaintStrokes(dc, {left, box.top, left + cell_width, box.bottom}, glyph.strokes, style.ink);
    } else if (glyph.plain != ' ') {
      TextOut(dc, left, box.top, {&glyph.plain, 1});
      if (attributes & attribute::kBold) TextOut(dc, left + Thickness(), box.top, {&glyph.plain, 1});
    }
    left += cell_width;
  }
  if (attributes & attribute::kUnderline)
    FillSolidRect(dc, {box.left, box.bottom - Thickness(), box.right, box.bottom}, style.ink);
}

// Strokes include their ends and reach the cell's edges, so that those of neighbouring cells join.
void TerminalLayout::PaintStrokes(HDC dc, const RECT& box, std::string_view strokes, COLORREF ink) const {
  const HPEN pen = CreatePen(PS_SOLID, Thickness(), ink), before = SelectObject(dc, pen);
  for (bool is_lifted = true; !strokes.empty();) {
    if (strokes.front() == ' ') {
      is_lifted = true;
      strokes.remove_prefix(1);
    }
    const int x = box.left + (strokes[0] - '0') * (Width(box) - 1) / SpecialGraphic::kGrid;
    const int y = box.top + (strokes[1] - '0') * (Height(box) - 1) / SpecialGraphic::kGrid;
    strokes.remove_prefix(2);
    if (!std::exchange(is_lifted, false)) LineTo(dc, x, y);
    MoveTo(dc, x, y);
    SetPixel(dc, x, y, ink);
  }
  SelectObject(dc, before);
  DeleteObject(pen);
}

}  // namespace duvariv
