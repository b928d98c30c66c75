/*
 * Builds edges, arrows and check marks out of nothing but filled rectangles, whose right and
 * bottom lie just outside the painted pixels. A bevel is one or two nested rings of system
 * colours, and swapping the light and dark ones turns raised into pressed. The arrow button paints
 * its face first, then the edge, then the sign, since each step covers what lies below it.
 */
#include "platform/window/bevel.h"

#include "platform/window/window.h"

namespace {

// The light strips stop one pixel short, so the top right and bottom left corners belong to the
// dark sides.
void DrawRing(HDC dc, const RECT& r, int top_left, int bottom_right) {
  COLORREF light = GetSysColor(top_left), dark = GetSysColor(bottom_right);
  FillSolidRect(dc, {r.left, r.top, r.right - 1, r.top + 1}, light);
  FillSolidRect(dc, {r.left, r.top, r.left + 1, r.bottom - 1}, light);
  FillSolidRect(dc, {r.left, r.bottom - 1, r.right, r.bottom}, dark);
  FillSolidRect(dc, {r.right - 1, r.top, r.right, r.bottom}, dark);
}

}  // namespace

void DrawBevel(HDC dc, const RECT& r, Bevel bevel) {
  if (IsRectEmpty(r)) return;
  RECT inner = InflateRect(r, -1, -1);
  switch (bevel) {
    case Bevel::kRaised:
      DrawRing(dc, r, COLOR_BTNHIGHLIGHT, COLOR_3DDKSHADOW);
      return DrawRing(dc, inner, COLOR_3DLIGHT, COLOR_BTNSHADOW);
    case Bevel::kPressed:
      DrawRing(dc, r, COLOR_3DDKSHADOW, COLOR_BTNHIGHLIGHT);
      return DrawRing(dc, inner, COLOR_BTNSHADOW, COLOR_3DLIGHT);
    case Bevel::kSunken:
      DrawRing(dc, r, COLOR_BTNSHADOW, COLOR_BTNHIGHLIGHT);
      return DrawRing(dc, inner, COLOR_3DDKSHADOW, COLOR_3DLIGHT);
    case Bevel::kThinSunken:
      return DrawRing(dc, r, COLOR_BTNSHADOW, COLOR_BTNHIGHLIGHT);
    case Bevel::kThinRaised:
      return DrawRing(dc, r, COLOR_BTNHIGHLIGHT, COLOR_BTNSHADOW);
    case Bevel::kEtched:
      DrawRing(dc, r, COLOR_BTNSHADOW, COLOR_BTNHIGHLIGHT);
      return DrawRing(dc, inner, COLOR_BTNHIGHLIGHT, COLOR_BTNSHADOW);
  }
}

void DrawFrame(HDC dc, const RECT& r, COLORREF color) {
  FillSolidRect(dc, {r.left, r.top, r.right, r.top + 1}, color);
  FillSolidRect(dc, {r.left, r.bottom - 1, r.right, r.bottom}, color);
  // The side strips leave out the top and bottom rows, which already hold the corners.
  FillSolidRect(dc, {r.left, r.top + 1, r.left + 1, r.bottom - 1}, color);
  FillSolidRect(dc, {r.right - 1, r.top + 1, r.right, r.bottom - 1}, color);
}

void DrawArrow(HDC dc, const RECT& area, Arrow arrow, COLORREF color) {
  // Rows of 1, 3, 5 and so on pixels from the tip.
  int rows = std::max(2, std::min({4, Width(area) / 2, Height(area) / 2}));
  bool upright = arrow == Arrow::kUp || arrow == Arrow::kDown;
  bool tip_first = arrow == Arrow::kUp || arrow == Arrow::kLeft;
  // In an area from 0 to 16 the middle is pixel 7 and the 4 rows start at 6, so an up arrow fills
  // rows 6 to 9.
  int middle = upright ? (area.left + area.right - 1) / 2 : (area.top + area.bottom - 1) / 2;
  int start = upright ? area.top + (Height(area) - rows) / 2 : area.left + (Width(area) - rows) / 2;
  for (int row = 0; row < rows; ++row) {
    // Half is 0, 1, 2, 3 when the tip comes first and 3, 2, 1, 0 otherwise; each row is 2 * half +
    // 1 pixels long.
    int half = tip_first ? row : rows - 1 - row;
    int at = start + row;
    if (upright)
      FillSolidRect(dc, {middle - half, at, middle + half + 1, at + 1}, color);
    else
      FillSolidRect(dc, {at, middle - half, at + 1, middle + half + 1}, color);
  }
}

void DrawCheckMark(HDC dc, const RECT& area, COLORREF color) {
  // Upright strokes side by side: down to the corner, then up.
  int width = 7, corner = 2, thick = 3;
  int left = area.left + (Width(area) - width) / 2;
  int top = area.top + (Height(area) - (width - corner - 1 + thick)) / 2;
  for (int x = 0; x < width; ++x) {
    // The strokes start 2, 3, 4, 3, 2, 1, 0 pixels below top; the lowest is 3 tall, which makes
    // the mark 7 high.
    int y = top + (width - 1 - corner) - std::abs(x - corner);
    FillSolidRect(dc, {left + x, y, left + x + 1, y + thick}, color);
  }
}

void DrawArrowButton(HDC dc, const RECT& area, Arrow arrow, bool pressed, bool enabled) {
  FillSolidRect(dc, area, GetSysColor(COLOR_BTNFACE));
  if (pressed)
    DrawFrame(dc, area, GetSysColor(COLOR_BTNSHADOW));
  else
    DrawBevel(dc, area, Bevel::kRaised);
  // Held down, the arrow moves one pixel right and down along with the face.
  RECT sign = pressed ? OffsetRect(area, 1, 1) : area;
  DrawArrow(dc, sign, arrow, GetSysColor(enabled ? COLOR_BTNTEXT : COLOR_GRAYTEXT));
}
