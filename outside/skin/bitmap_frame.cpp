#include "outside/skin/bitmap_frame.h"

#include <array>

#include "outside/skin/drawing.h"

using namespace skin;

namespace {

// A rectangle less the pixels that lie outside its rounded corners.
Region Rounded(const RECT& area) {
  Region region(InflateRect(area, -kCorner / 2, 0));
  region.Add(InflateRect(area, -1, -1));
  region.Add(InflateRect(area, 0, -kCorner / 2));
  return region;
}

std::array<RECT, 2> LobbyParts(SIZE size) {
  return {RECT{0, 0, size.cx, size.cy - kToolbarCut.cy}, RECT{0, 0, size.cx - kToolbarCut.cx, size.cy}};
}

}  // namespace

Region CTSBitmapFrame::GetRegion(SIZE size) const {
  if (shape_ != Form::Shape::kLobby) return Rounded({0, 0, size.cx, size.cy});
  Region region;
  for (const RECT& part : LobbyParts(size)) region.Add(part);
  return region;
}

// Pop-ups and pages lie on other panels, from which an edge sets them off.
void CTSBitmapFrame::Paint(HDC dc, const RECT& client) const {
  if (shape_ == Form::Shape::kPlain) return FillSolidRect(dc, client, color::kPanel);
  if (shape_ == Form::Shape::kLobby) {
    for (const RECT& part : LobbyParts({client.right, client.bottom})) FillRounded(dc, part, color::kPanel);
    return;
  }
  FillSolidRect(dc, client, shape_ == Form::Shape::kPage ? color::kButton : color::kEdge);
  FillRounded(dc, InflateRect(client, -1, -1), color::kPanel, kCorner - 1);
}
