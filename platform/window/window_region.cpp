/*
 * Stores a window's shape in the window tree, repaints what the change touches, and tests areas
 * and points against the shape within the window's rectangle.
 */
#include "platform/window/window_region.h"

#include <utility>

#include "platform/window/window_tree.h"

bool SetWindowRgn(HWND window, std::optional<Region> region) {
  bool on_display;
  {
    Layout layout(window);
    Window* w = layout.window;
    if (!w) return false;
    w->shape = region;
    on_display = w->IsTop() && w->shown_before;
    InvalidateBelow(w, w->place);
    InvalidateAll(w);
  }
  // Done once the layout's scope has ended: w is out of reach here, so on_display carries its
  // answer out.
  if (on_display) Display().SetShape(window, std::move(region));
  return true;
}

Region Window::Covered(POINT origin) const {
  const RECT whole = OffsetRect(place, origin.x, origin.y);
  if (!shape) return Region(whole);
  Region covered = *shape;
  covered.Offset(whole.left, whole.top);
  covered.Intersect(whole);
  return covered;
}

bool Window::Covers(POINT point) const {
  return PtInRect(place, point) && (!shape || shape->Contains({point.x - place.left, point.y - place.top}));
}
