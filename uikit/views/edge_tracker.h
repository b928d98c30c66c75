// Clamps a dragged point to a view or bar, and reports which edges it touches.
#pragma once

#include <algorithm>

#include "uikit/draw/mouse_capture.h"
#include "uikit/views/lcontrol_bar.h"
#include "uikit/views/lscroll_view.h"

namespace uikit {

enum EdgeFlags { kAtTop = 1, kAtBottom = 2, kAtLeft = 4, kAtRight = 8 };

struct HeldPoint {
  POINT point;
  int edges = 0;
};
// Right and bottom are exclusive, so with bounds from 0 to 100 an x of 120 is held at 99 and
// flagged kAtRight, as is 99 itself. If the bounds are empty, the outer max wins and gives the
// left or top.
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

class EdgeTracker : public MouseCapture {
 public:
  explicit EdgeTracker(const LScrollView& view) : MouseCapture(view.m_hWnd), view_(&view) {}
  virtual ~EdgeTracker() = default;
  virtual RECT GetBounds() const { return view_->GetClientRectDoc(); }
  // Bounds are asked for on every call through the virtual GetBounds, so a derived class changes
  // only that.
  HeldPoint Clamp(POINT point) const { return HoldWithin(GetBounds(), point); }

 protected:
  // Leaves view_ null, so a class that uses this constructor must override GetBounds.
  explicit EdgeTracker(HWND window) : MouseCapture(window) {}

 private:
  const LScrollView* view_ = nullptr;
};

class BarEdgeTracker : public EdgeTracker {
 public:
  explicit BarEdgeTracker(const LControlBar& bar) : EdgeTracker(bar.m_hWnd), bar_(bar) {}
  RECT GetBounds() const override { return bar_.GetInsideRectDoc(); }

 private:
  // Only a reference: the bar must outlive the tracker.
  const LControlBar& bar_;
};

}  // namespace uikit
