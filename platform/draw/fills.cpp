// Lines, rectangles and single pixels.
#include <utility>

#include "platform/draw/device_context.h"

namespace {

// Empty rectangles stop here, so a caller may pass an edge of no area. The table gives the result
// for each mix of pattern, source and target bits: 0xF0 is the pattern itself, 0x55 the inverted
// target.
void Fill(HDC dc, const RECT& r, BYTE table, const Ink& ink) {
  if (!IsRectEmpty(r)) dc->canvas->Fill(dc->ToCanvas(r), table, ink, dc->state.colors);
}

// The one-pixel edges of a rectangle, none of them over another.
std::array<RECT, 4> Edges(const RECT& r) {
  // The sides start below the top edge and end above the bottom one, so corners belong to the
  // horizontal edges alone. DrawFocusRect depends on this: a corner inverted twice would turn
  // back.
  return {{{r.left, r.top, r.right, r.top + 1},
           {r.left, r.bottom - 1, r.right, r.bottom},
           {r.left, r.top + 1, r.left + 1, r.bottom - 1},
           {r.right - 1, r.top + 1, r.right, r.bottom - 1}}};
}

}  // namespace

POINT MoveTo(HDC dc, int x, int y) { return std::exchange(dc->state.position, {x, y}); }

void LineTo(HDC dc, int x, int y) {
  // The position is kept in the context's units and converted only for drawing, so a viewport
  // moved since MoveTo shifts both ends of the line.
  POINT from = std::exchange(dc->state.position, {x, y});
  dc->canvas->Line(dc->ToCanvas(from), dc->ToCanvas(POINT{x, y}), dc->state.pen->pen);
}

void FillPolygon(HDC dc, std::span<const POINT> points, HBRUSH brush) {
  if (!brush || brush->brush.hollow) return;
  std::vector<POINT> moved;
  for (POINT p : points) moved.push_back(dc->ToCanvas(p));
  dc->canvas->FillPolygon(moved, dc->InkOf(*brush), dc->state.colors);
}

void FillRect(HDC dc, const RECT& r, HBRUSH brush) {
  if (brush && !brush->brush.hollow) Fill(dc, r, 0xF0, dc->InkOf(*brush));
}

void FillSolidRect(HDC dc, const RECT& r, COLORREF color) { Fill(dc, r, 0xF0, Ink{color}); }

void FrameRect(HDC dc, const RECT& r, HBRUSH brush) {
  for (const RECT& edge : Edges(r)) FillRect(dc, edge, brush);
}

void InvertRect(HDC dc, const RECT& r) { Fill(dc, r, 0x55, Ink{}); }

void DrawFocusRect(HDC dc, const RECT& r) {
  // Every other pixel is inverted, counted from the context's corner, so that neighbours join.
  static BitmapObject* const dots = [] {
    HBITMAP made = CreateMonochromeBitmap(2, 2);
    made->permanent = true;
    // White on one diagonal, black on the other. Table 0x5A is pattern XOR target: white inverts a
    // pixel, black leaves it, and a second drawing undoes the first.
    made->surface->pixels = {0xFFFFFFFF, 0xFF000000, 0xFF000000, 0xFFFFFFFF};
    return made;
  }();
  // These stand in for the context's text colours, which would otherwise recolour the monochrome
  // dots.
  const TextColors black_and_white;
  for (const RECT& edge : Edges(r))
    if (!IsRectEmpty(edge))
      dc->canvas->Fill(dc->ToCanvas(edge), 0x5A, Ink{0, dots->shared_from_this(), dc->state.viewport}, black_and_white);
}

COLORREF GetPixel(HDC dc, int x, int y) { return dc->canvas->Pixel(dc->ToCanvas(POINT{x, y})).value_or(CLR_INVALID); }

void SetPixel(HDC dc, int x, int y, COLORREF color) { FillSolidRect(dc, {x, y, x + 1, y + 1}, color); }
