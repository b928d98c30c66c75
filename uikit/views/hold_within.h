// Holds a dragged point within a view or bar, and tells which of its edges it has reached.
#pragma once

#include <algorithm>

#include "platform/draw/gdi.h"
#include "uikit/namespace.h"

namespace uikit {

enum EdgeFlags { kAtTop = 1, kAtBottom = 2, kAtLeft = 4, kAtRight = 8 };

struct HeldPoint {
  POINT point;
  int edges = 0;
};
constexpr HeldPoint HoldWithin(const RECT& bounds, POINT point) {
  const int edges = (point.y <= bounds.top          ? kAtTop
                     : point.y >= bounds.bottom - 1 ? kAtBottom
                                                    : 0) |
                    (point.x <= bounds.left        ? kAtLeft
                     : point.x >= bounds.right - 1 ? kAtRight
                                                   : 0);
  return {{std::max(std::min(point.x, bounds.right - 1), bounds.left),
           std::max(std::min(point.y, bounds.bottom - 1), bounds.top)},
          edges};
}

}  // namespace uikit
