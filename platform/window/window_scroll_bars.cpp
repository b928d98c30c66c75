// The scroll bars on a window's edges.
#include "platform/controls/controls.h"
#include "platform/window/mouse_wheel.h"
#include "platform/window/window_frame.h"

// Makes the bar's state on first use and places it anew on each call, since the frame may have
// changed. A window that is gone gets a bar that belongs to no window, so the result is never
// null.
std::shared_ptr<ScrollBarParts> BarOf(HWND window, int bar) {
  const FrameParts parts = PartsOf(window);
  Tree tree;
  Window* w = tree[window];
  if (!w) return std::make_shared<ScrollBarParts>();
  auto& found = w->bars[bar];
  if (!found) {
    found = std::make_shared<ScrollBarParts>();
    found->SetInfo({0, 100, 0, 0, 0});
  }
  found->Place(bar == SB_VERT ? parts.down : parts.across, bar == SB_VERT);
  return found;
}

namespace {

void DrawBar(HWND window, int bar) {
  HDC dc = GetWindowDC(window);
  BarOf(window, bar)->Paint(dc);
  ReleaseDC(window, dc);
}

void InfoChanged(HWND window, int bar, bool redraw) {
  if (redraw && !IsRectEmpty(BarOf(window, bar)->Area())) DrawBar(window, bar);
}

}  // namespace

// The shared pointer keeps the bar's state alive even if a handler destroys the window during the
// press.
void PressScrollBar(HWND window, int bar, POINT screen) {
  const auto parts = BarOf(window, bar);
  const auto send = [&](int code, int position) {
    SendMessage(window, bar == SB_VERT ? WM_VSCROLL : WM_HSCROLL, WPARAM(WORD(code) | DWORD(WORD(position)) << 16));
    if (IsWindow(window)) DrawBar(window, bar);
  };
  const auto inside = [&](POINT p) {
    const RECT at = GetWindowRect(window);
    return POINT{p.x - at.left, p.y - at.top};
  };
  parts->Press(inside(screen), send);
  unsigned timer = 0;
  // The first timer replaces itself with the repeating one. Both use the same variable, so the
  // KillTimer after FollowMouse ends whichever runs, before the locals that the callbacks refer to
  // go away.
  timer = SetThreadTimer(ScrollBarParts::kFirstRepeat, [&] {
    KillTimer(0, timer);
    timer = SetThreadTimer(ScrollBarParts::kNextRepeat, [&] { parts->Repeat(send); });
    parts->Repeat(send);
  });
  FollowMouse(window, [&](POINT p) { parts->Drag(inside(p), send); });
  KillTimer(0, timer);
  parts->Release(send);
}

int SetScrollPos(HWND window, int bar, int position, bool redraw) {
  if (bar == SB_CTL) return int(SendMessage(window, SBM_SETPOS, WPARAM(position), redraw));
  const auto parts = BarOf(window, bar);
  const int before = parts->Info().nPos;
  parts->SetPosition(position);
  // Compares with what the bar has kept, not with what was asked for, so nothing is drawn if the
  // position stayed as it was.
  if (before != parts->Info().nPos) InfoChanged(window, bar, redraw);
  return before;
}

int GetScrollPos(HWND window, int bar) {
  SCROLLINFO info;
  GetScrollInfo(window, bar, &info);
  return info.nPos;
}

void SetScrollRange(HWND window, int bar, int minimum, int maximum, bool redraw) {
  SCROLLINFO info;
  // Read first, so that the values other than the range go back unchanged.
  GetScrollInfo(window, bar, &info);
  info.nMin = minimum, info.nMax = maximum;
  SetScrollInfo(window, bar, info, redraw);
}

bool GetScrollInfo(HWND window, int bar, SCROLLINFO* info) {
  if (bar == SB_CTL) return SendMessage(window, SBM_GETSCROLLINFO, 0, LPARAM(info));
  if (!IsWindow(window)) return false;
  *info = BarOf(window, bar)->Info();
  return true;
}

void SetScrollInfo(HWND window, int bar, const SCROLLINFO& info, bool redraw) {
  if (bar == SB_CTL) {
    SendMessage(window, SBM_SETSCROLLINFO, redraw, LPARAM(&info));
    return;
  }
  BarOf(window, bar)->SetInfo(info);
  InfoChanged(window, bar, redraw);
}

void ShowScrollBar(HWND window, int bar, bool show) {
  if (bar == SB_CTL) {
    ShowWindow(window, show ? SW_SHOW : SW_HIDE);
    return;
  }
  const DWORD bits = bar == SB_BOTH ? WS_VSCROLL | WS_HSCROLL : bar == SB_VERT ? WS_VSCROLL : WS_HSCROLL;
  const DWORD style = GetWindowStyle(window), next = show ? style | bits : style & ~bits;
  if (style == next) return;
  SetWindowStyle(window, next);
  constexpr UINT kStay = SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE;
  // Changing the style doesn't lay out the frame again; SWP_FRAMECHANGED asks for that.
  SetWindowPos(window, 0, 0, 0, 0, 0, kStay | SWP_FRAMECHANGED);
}

// Climbs from the window under the mouse to the first one with a bar in that direction. On the
// way, a vertical turn is offered as WM_MOUSEWHEEL, and a nonzero answer ends it. With lines = -3,
// the window found gets SB_LINEUP three times, then SB_ENDSCROLL.
void ScrollByWheel(HWND top, POINT screen, int lines, bool horizontal) {
  if (!IsWindowEnabled(top)) return;
  const DWORD bar = horizontal ? WS_HSCROLL : WS_VSCROLL;
  HWND window = WindowFromPoint(screen);
  while (window && !(GetWindowStyle(window) & bar)) {
    if (!horizontal && SendMessage(window, WM_MOUSEWHEEL, 0, lines)) return;
    // For a pop-up, GetParent would give the owner, which is not to scroll in its place.
    window = GetWindowStyle(window) & WS_CHILD ? GetParent(window) : 0;
  }
  if (!window) return;
  const UINT message = horizontal ? WM_HSCROLL : WM_VSCROLL;
  for (int i = 0; i < std::abs(lines); i++) SendMessage(window, message, lines < 0 ? SB_LINEUP : SB_LINEDOWN);
  SendMessage(window, message, SB_ENDSCROLL);
}
