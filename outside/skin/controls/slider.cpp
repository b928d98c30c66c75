/*
 * Keeps two settings within a range, with the lower one never above the upper, and shows each as a
 * handle. Mouse and arrow keys both end in MoveHandle, which moves the handle that `on_upper_`
 * names and reports a change; the setters report nothing. HandleArea turns a setting into pixels
 * and DragTo turns pixels back, both by way of Travel.
 */
#include "outside/skin/controls/slider.h"

#include "outside/skin/drawing.h"
#include "platform/controls/control.h"

using namespace skin;

namespace {
constexpr int kHandleWidth = 20, kLeastWidth = 120;
}

void CTSSliderCtrl::SetLowerSetting(int value) {
  lower_ = std::clamp(value, minimum_, maximum_);
  // With settings 2 and 4, a lower setting of 7 makes both 7.
  upper_ = std::max(upper_, lower_);
  Redraw();
}

void CTSSliderCtrl::SetUpperSetting(int value) {
  upper_ = std::clamp(value, minimum_, maximum_);
  lower_ = std::min(upper_, lower_);
  Redraw();
}

void CTSSliderCtrl::SetRange(int minimum, int maximum) {
  lower_ = minimum_ = minimum;
  // The range spans at least one step, because HandleArea divides by it: 5 to 5 becomes 5 to 6.
  upper_ = maximum_ = std::max(maximum, minimum + 1);
  Redraw();
}

skin::Control::Fitting CTSSliderCtrl::Fit() const {
  return {.least = {kLeastWidth, kFieldHeight}, .grows_across = true};
}

// Both handles' widths come off, since the upper handle is drawn one width further right than its
// value alone would put it.
int CTSSliderCtrl::Travel() const { return std::max(GetClientRect().right - 2 * kHandleWidth, 1); }

// At equal settings the handles stand side by side, so that either can be taken.
RECT CTSSliderCtrl::HandleArea(bool upper) const {
  // In a client 200 wide the travel is 160. With the range 0 to 9 and both settings at 3, the
  // lower handle starts at 160 * 3 / 9 = 53 and the upper at 73.
  const int x = Travel() * ((upper ? upper_ : lower_) - minimum_) / (maximum_ - minimum_) + (upper ? kHandleWidth : 0);
  return {x, 0, x + kHandleWidth, GetClientRect().bottom};
}

void CTSSliderCtrl::MoveHandle(int value) {
  // A moved handle stops at the other one, where the setters would push it along.
  value = on_upper_ ? std::clamp(value, lower_, maximum_) : std::clamp(value, minimum_, upper_);
  // Needed even when the value stays, as a press may have made the other handle the active one.
  Redraw();
  if (std::exchange(on_upper_ ? upper_ : lower_, value) != value) Report(kChanged);
}

void CTSSliderCtrl::DragTo(int x) {
  // Puts the handle's middle under the mouse. In the example at HandleArea, the upper handle's
  // middle is 83; 83 - 30 = 53 gives (53 * 9 + 80) / 160 = 3 again.
  x -= kHandleWidth / 2 + (on_upper_ ? kHandleWidth : 0);
  MoveHandle(minimum_ + (x * (maximum_ - minimum_) + Travel() / 2) / Travel());
}

LRESULT CTSSliderCtrl::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      SetFocus();
      SetCapture();
      // The border is halfway between the handles' facing edges, so a press on the track takes the
      // nearer one.
      on_upper_ = MousePoint(lparam).x >= (HandleArea(false).right + HandleArea(true).left) / 2;
      [[fallthrough]];
    case WM_MOUSEMOVE:
      if (GetCapture() == m_hWnd) DragTo(MousePoint(lparam).x);
      return 0;
    case WM_LBUTTONUP:
      if (GetCapture() == m_hWnd) ReleaseCapture();
      return 0;
    case WM_KEYDOWN: {
      if (wparam == VK_SPACE || wparam == VK_UP || wparam == VK_DOWN) on_upper_ = !on_upper_, Redraw();
      if (wparam != VK_LEFT && wparam != VK_RIGHT) break;
      MoveHandle((on_upper_ ? upper_ : lower_) + (wparam == VK_LEFT ? -1 : 1));
      return 0;
    }
  }
  return Control::WindowProc(message, wparam, lparam);
}

void CTSSliderCtrl::Paint(HDC dc) {
  const RECT client = GetClientRect(), track = Centred(client, {client.right, kGap});
  FillRounded(dc, track, Shade(color::kField));
  FillSolidRect(dc, {HandleArea(false).right, track.top, HandleArea(true).left, track.bottom}, Shade(color::kEdge));
  for (const bool upper : {false, true}) {
    const bool active = HasFocus() && upper == on_upper_;
    FillRounded(dc, HandleArea(upper), active ? color::kAccent : Shade(color::kText));
    DrawLine(dc, HandleArea(upper), std::to_string(upper ? upper_ : lower_), Face::kLabel, color::kField, DT_CENTER);
  }
}
