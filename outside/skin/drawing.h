// The few strokes that all controls are drawn with.
#pragma once

#include <string_view>

#include "outside/skin/look.h"

namespace skin {

void FillRounded(HDC dc, const RECT& area, COLORREF color, int radius = kCorner);
void FillFramed(HDC dc, const RECT& area, COLORREF inside, COLORREF edge, int edge_width = 1, int radius = kCorner);

// One line, centred between top and bottom, that ends in dots when it is too long. `align` is DT_LEFT and the like.
void DrawLine(HDC dc, RECT area, std::string_view text, Face face, COLORREF color, unsigned align = DT_LEFT);

enum class Tint {
  kPlain,
  kFaded,     // disabled
  kOnAccent,  // dark strokes, for an amber ground
};
// One of "outside/skin/pictures.h", stretched to the area.
void DrawPicture(HDC dc, const RECT& area, unsigned picture, Tint tint = Tint::kPlain);

constexpr RECT Centred(const RECT& around, SIZE size) {
  const int left = (around.left + around.right - size.cx) / 2, top = (around.top + around.bottom - size.cy) / 2;
  return {left, top, left + size.cx, top + size.cy};
}

}  // namespace skin
