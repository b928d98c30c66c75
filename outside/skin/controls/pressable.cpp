/*
 * Turns presses of the mouse and the space bar into one click. A press sets `pushed_`, and the
 * release clears it and clicks if it was still set, so sliding off the face or losing the capture
 * or the focus in between cancels the click. Mouse, space bar and BM_CLICK all end in DoClick.
 */
#include "outside/skin/controls/pressable.h"

#include "outside/skin/drawing.h"
#include "platform/controls/control.h"
#include "platform/window/key_flags.h"

namespace skin {

void Pressable::DoClick() {
  if (GetEnabled()) Clicked();
}

void Pressable::SetPushed(bool on) {
  if (std::exchange(pushed_, on) != on) Redraw();
}

LRESULT Pressable::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_GETDLGCODE:
      return DLGC_BUTTON | (TakesEnter() ? LRESULT{DLGC_UNDEFPUSHBUTTON} : 0);
    case BM_CLICK:
      DoClick();
      return 0;
    case WM_MOUSEACTIVATE:
      if (!takes_keyboard_) return MA_NOACTIVATE;
      break;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      if (takes_keyboard_) SetFocus();
      SetCapture();
      SetPushed(true);
      return 0;
    case WM_MOUSEMOVE:
      // While the capture is held the push follows the mouse, so sliding back onto the face
      // restores a click that sliding off had cancelled.
      if (GetCapture() == m_hWnd) SetPushed(PtInRect(GetClientRect(), MousePoint(lparam)));
      return 0;
    case WM_KEYDOWN:
      // A held key repeats WM_KEYDOWN. Without this test a repeat would renew a push that had just
      // been cancelled.
      if (wparam == VK_SPACE && !(HIWORD(lparam) & KF_REPEAT)) SetPushed(true);
      break;
    case WM_KEYUP:
      if (wparam != VK_SPACE) break;
      [[fallthrough]];
    case WM_LBUTTONUP: {
      // Kept first, since SetPushed(false) clears it, as does the WM_CAPTURECHANGED that
      // ReleaseCapture brings about. The click comes last, when the button is up again and the
      // mouse is free.
      const bool clicked = pushed_;
      SetPushed(false);
      if (GetCapture() == m_hWnd) ReleaseCapture();
      if (clicked) DoClick();
      return 0;
    }
    case WM_CAPTURECHANGED:
    case WM_KILLFOCUS:
      SetPushed(false);
      break;
  }
  return Control::WindowProc(message, wparam, lparam);
}

void Pressable::PaintFace(HDC dc, COLORREF color) const {
  constexpr int kFocusRing = 2, kPushedShade = 30, kAccentHoverShade = 35;
  const bool accent = color == color::kAccent;
  if (pushed_)
    color = Mix(accent ? color : color::kEdge, color::kField, kPushedShade);
  else if (IsHovered())
    color = accent ? Mix(color, color::kText, kAccentHoverShade) : color::kEdge;
  const COLORREF ring = accent ? color::kText : color::kAccent;
  FillFramed(dc, FaceArea(), Shade(color), HasFocus() ? ring : Shade(color), kFocusRing);
}

}  // namespace skin
