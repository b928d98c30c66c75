/*
 * Keeps a position within a range and paints the share reached as a filled bar. Messages that
 * change the position or the range go through MoveTo, which clamps, repaints on a change and
 * returns the old position as the result.
 */
#include "platform/controls/progress_bar.h"

#include <algorithm>
#include <utility>

#include "platform/window/bevel.h"

LRESULT ProgressBarControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_SIZE:
      Redraw();
      return 0;
    case WM_GETDLGCODE:
      return DLGC_STATIC;
    case PBM_SETRANGE:
    case PBM_SETRANGE32: {
      // PBM_SETRANGE packs both limits into lparam as unsigned 16-bit halves.
      int low = message == PBM_SETRANGE ? LOWORD(lparam) : int(wparam);
      int high = message == PBM_SETRANGE ? HIWORD(lparam) : int(lparam);
      minimum_ = low;
      // A maximum below the minimum is raised to it, since std::clamp in MoveTo needs ordered
      // limits.
      maximum_ = std::max(low, high);
      Redraw();
      return MoveTo(position_);
    }
    case PBM_SETPOS:
      return MoveTo(int(wparam));
    case PBM_DELTAPOS:
      // Added in 64 bits, so a large step can't overflow before the clamp.
      return MoveTo(std::int64_t{position_} + int(wparam));
    case PBM_SETSTEP:
      return std::exchange(step_, int(wparam));
    case PBM_STEPIT: {
      std::int64_t next = std::int64_t{position_} + step_;
      // A step past the end wraps by the excess: in 0 to 100, 95 plus 10 gives 5. Exactly 100
      // stays.
      return MoveTo(next > maximum_ ? minimum_ + (next - maximum_) : next);
    }
    case PBM_GETPOS:
      return position_;
  }
  return Control::Handle(message, wparam, lparam);
}

int ProgressBarControl::MoveTo(std::int64_t position) {
  int before = position_;
  position_ = int(std::clamp<std::int64_t>(position, minimum_, maximum_));
  if (position_ != before) {
    Redraw();
    UpdateWindow(window_);  // the work that it shows may keep the thread busy
  }
  return before;
}

void ProgressBarControl::Paint(HDC dc) {
  RECT area = Client();
  DrawBevel(dc, area, Bevel::kThinSunken);
  RECT field = InflateRect(area, -1, -1), done = field;
  std::int64_t range = std::int64_t{maximum_} - minimum_, way = std::int64_t{position_} - minimum_;
  // An empty range draws no bar. A field 200 wide at 30 of 0 to 100 fills 60.
  done.right = done.left + (range > 0 ? int(Width(field) * way / range) : 0);
  FillSolidRect(dc, {done.right, field.top, field.right, field.bottom}, GetSysColor(COLOR_WINDOW));
  FillSolidRect(dc, done, GetSysColor(COLOR_HIGHLIGHT));
}
