/*
 * Joins a scroll bar's window to ScrollBarParts, which holds the range and position and paints the
 * parts. Mouse, timer and key input becomes WM_VSCROLL or WM_HSCROLL for the receiver, all sent
 * through Send. A press takes the capture and starts the repeat timer, and Stop ends both the
 * timer and the press.
 */
#include "platform/controls/scroll_bar_control.h"

namespace {

// WM_TIMER with another id goes on to the base class.
constexpr unsigned kRepeatTimer = 0xFFF2;

}  // namespace

LRESULT ScrollBarControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_CREATE:
    case WM_SIZE:
    case WM_ENABLE:
      return OnLayoutChanged();
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      Redraw();
      return 0;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      return OnLButtonDown(MousePoint(lparam));
    case WM_MOUSEMOVE:
      return OnMouseMove(MousePoint(lparam));
    case WM_TIMER:
      if (wparam != kRepeatTimer) break;
      // Setting the same timer again replaces the first delay with the repeat interval.
      SetTimer(window_, kRepeatTimer, ScrollBarParts::kNextRepeat);
      parts_.Repeat(Sender());
      return 0;
    case WM_LBUTTONUP:
      // This can already call Stop through WM_CAPTURECHANGED; the second call then finds nothing
      // pressed.
      if (GetCapture() == window_) ReleaseCapture();
      Stop();
      return 0;
    case WM_CAPTURECHANGED:
      // lparam names the window that gets the capture, so taking it again here doesn't end the
      // press.
      if (HWND(lparam) != window_) Stop();
      return 0;
    case WM_KEYDOWN:
      if (Key(int(wparam))) return 0;
      break;

    case SBM_SETSCROLLINFO:
      parts_.SetInfo(*reinterpret_cast<const SCROLLINFO*>(lparam));
      if (wparam) Redraw();
      return parts_.Info().nPos;
    case SBM_GETSCROLLINFO:
      *reinterpret_cast<SCROLLINFO*>(lparam) = parts_.Info();
      return 1;
    case SBM_SETRANGE:
      return OnSetRange(int(wparam), int(lparam));
    case SBM_GETPOS:
      return parts_.Info().nPos;
    case SBM_SETPOS:
      return OnSetPos(int(wparam), lparam != 0);
  }
  return Control::Handle(message, wparam, lparam);
}

LRESULT ScrollBarControl::OnLayoutChanged() {
  parts_.Place(Client(), Vertical());
  parts_.Enable(Enabled());
  Redraw();
  return 0;
}

LRESULT ScrollBarControl::OnLButtonDown(POINT point) {
  if (Has(WS_TABSTOP)) SetFocus(window_);
  SetCapture(window_);
  parts_.Press(point, Sender());
  SetTimer(window_, kRepeatTimer, ScrollBarParts::kFirstRepeat);
  Redraw();
  return 0;
}

LRESULT ScrollBarControl::OnMouseMove(POINT point) {
  if (parts_.Pressed() == ScrollPart::kNone) return 0;
  parts_.Drag(point, Sender());
  Redraw();
  return 0;
}

LRESULT ScrollBarControl::OnSetRange(int minimum, int maximum) {
  // Starts from the present values, so the page and position are passed on with the new limits.
  SCROLLINFO info = parts_.Info();
  info.nMin = minimum, info.nMax = maximum;
  parts_.SetInfo(info);
  Redraw();
  return 0;
}

LRESULT ScrollBarControl::OnSetPos(int position, bool redraw) {
  int before = parts_.Info().nPos;
  parts_.SetPosition(position);
  if (redraw) Redraw();
  return before;
}

void ScrollBarControl::Send(int code, int position) {
  // The code takes the low word and the position the high one, so only 16 bits of the position
  // travel.
  SendMessage(Receiver(), Vertical() ? WM_VSCROLL : WM_HSCROLL, WPARAM(MAKELPARAM(code, position)), window_);
}

ScrollBarParts::Send ScrollBarControl::Sender() {
  // The callback holds this, so it must not outlive the control.
  return [this](int code, int position) { Send(code, position); };
}

// Sends the code and then SB_ENDSCROLL, as at the end of a mouse scroll. The position isn't
// changed here; that is left to the receiver.
bool ScrollBarControl::Key(int key) {
  static constexpr std::pair<int, int> kCodes[] = {
      {VK_UP, SB_LINEUP},    {VK_LEFT, SB_LINEUP},   {VK_DOWN, SB_LINEDOWN}, {VK_RIGHT, SB_LINEDOWN},
      {VK_PRIOR, SB_PAGEUP}, {VK_NEXT, SB_PAGEDOWN}, {VK_HOME, SB_TOP},      {VK_END, SB_BOTTOM}};
  for (auto [known, code] : kCodes)
    if (key == known && parts_.CanScroll()) {
      Send(code, 0);
      Send(SB_ENDSCROLL, 0);
      return true;
    }
  return false;
}

void ScrollBarControl::Stop() {
  // Makes repeated calls harmless, so the button release and the lost capture can both end a
  // press.
  if (parts_.Pressed() == ScrollPart::kNone) return;
  KillTimer(window_, kRepeatTimer);
  parts_.Release(Sender());
  Redraw();
}

void ScrollBarControl::Paint(HDC dc) {
  parts_.Paint(dc);
  if (Focused()) DrawFocusRect(dc, InflateRect(parts_.PartRect(ScrollPart::kThumb), -3, -3));
}
