/*
 * Finds out whether the mouse rests on an item and tells the window under it. A mouse move sends
 * the window a query; if it takes part, its hot area becomes the target and a timer may start.
 * When the mouse is still there at the end, a second query asks the window to select. Drop gives
 * up a target and tells its window that the mouse has left. Nothing is queried before the first
 * Recheck.
 */
#include "uikit/lists/hover_tracker.h"

#include "core/app/window_messages.h"
#include "platform/frame/dialog.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_frame_wnd.h"

namespace uikit {
namespace {

constexpr unsigned kRestTime = 400;
constexpr int kRestDistance = 3;

bool IsIconTitle(HWND window) { return CWnd::FromHandle<XMDIIconTitle>(window); }

}  // namespace

LRESULT HoverTracker::Target::Ask(bool over, bool select) {
  if (!IsWindow(window)) return 0;
  query.over = over;
  query.select = select;
  return SendMessage(window, wm::kHoverQuery, 0, LPARAM(&query));
}

void HoverTracker::OnMessage(const MSG& message) {
  if (message.message == WM_MOUSEMOVE || message.message == WM_NCMOUSEMOVE)
    OnMouseMove(message);
  else if (message.message == WM_LBUTTONDOWN)
    OnLButtonDown(message);
}

bool HoverTracker::Ignores(const MSG& message) {
  if (!active_ || !mouse_options.single_click || message.message == WM_NCMOUSEMOVE) {
    // The target goes here, too, so the caller needn't tell its window that the mouse has left.
    Drop();
    return true;
  }
  if (GetCapture()) return true;
  if (message.message == WM_MOUSEMOVE) return on_icon_ || (message.wParam & MK_LBUTTON);
  return message.wParam & (MK_SHIFT | MK_CONTROL);
}

void HoverTracker::OnMouseMove(const MSG& message) {
  point_ = message.pt;
  if (Ignores(message)) {
    // After a move over an icon title, the next one is passed over without stopping the timer.
    if (!on_icon_) Disarm();
    on_icon_ = false;
    return;
  }
  if (target_ && target_->window != message.hwnd) Drop();
  if (target_ && PtInRect(hot_rect_, point_)) {
    // Once the timer has fired, moves within the same area don't start it again, so resting
    // selects an item once.
    if (timer_ && PtInRect(rest_zone_, point_))
      on_icon_ = IsIconTitle(target_->window);
    else if (timer_ && MaySelect())
      Arm();
    return;
  }
  Drop();

  target_ = Target{.window = message.hwnd, .focus_was_inside = GetFocus() == frame_ || IsChild(frame_, GetFocus())};
  target_->query.point = ScreenToClient(message.hwnd, point_);
  if (target_->Ask(true, false) != kTakesPart || IsRectEmpty(target_->query.area)) {
    target_.reset();
    return;
  }
  const POINT origin = ClientToScreen(message.hwnd, {0, 0});
  // The window answers in client coordinates, while message.pt and the timer's checks are on the
  // screen.
  hot_rect_ = OffsetRect(target_->query.area, origin.x, origin.y);
  if (MaySelect()) Arm();
}

void HoverTracker::OnLButtonDown(const MSG& message) {
  if (!target_ || Ignores(message)) return;
  if (IsWindow(target_->window)) SendMessage(target_->window, wm::kClickQuery, 0, LPARAM(&target_->query));
  Disarm();
}

// Whether resting there selects: in the window that the user works in.
bool HoverTracker::MaySelect() const {
  const HWND window = target_->window;
  if (!IsWindow(window)) return false;
  if (GetFocus() == window || CWnd::FromHandle<CDialog>(GetParent(window))) return true;
  const CWnd* object = CWnd::FromHandle(window);
  const CFrameWnd* parent_frame = object ? object->GetParentFrame() : nullptr;
  auto* main = CWnd::FromHandle<CFrameWnd>(frame_);
  if (main && parent_frame && parent_frame != main && main->GetActiveFrame() == parent_frame) return true;
  if (!target_->focus_was_inside || !(CWnd::FromHandle<XMDIChildWnd>(window) || IsIconTitle(window))) return false;
  auto* kit_frame = CWnd::FromHandle<XMDIFrameWnd>(frame_);
  const auto* active = kit_frame ? dynamic_cast<XMDIChildWnd*>(kit_frame->MDIGetActive()) : nullptr;
  return !kit_frame || (active && active->IsMinimized());
}

void HoverTracker::Arm() {
  Disarm();
  // A mouse at x = 100 may move between 97 and 102, as far as the hot area reaches.
  rest_zone_ = IntersectRect(hot_rect_, {point_.x - kRestDistance, point_.y - kRestDistance, point_.x + kRestDistance,
                                         point_.y + kRestDistance});
  timer_ = SetThreadTimer(kRestTime, [this] { OnRest(); });
}

void HoverTracker::OnRest() {
  if (!target_) return Disarm();
  const POINT mouse = GetCursorPos();
  // The mouse may be elsewhere by now without a move having been handled, so the search for a
  // target starts afresh.
  if (WindowFromPoint(mouse) != target_->window || !PtInRect(rest_zone_, mouse)) return Recheck();
  Disarm();
  if (!GetCapture()) target_->Ask(true, true);
}

void HoverTracker::Recheck() {
  active_ = true;
  Drop();
  const POINT mouse = GetCursorPos();
  const HWND window = WindowFromPoint(mouse);
  if (window == frame_ || IsChild(frame_, window)) OnMouseMove({.hwnd = window, .message = WM_MOUSEMOVE, .pt = mouse});
}

void HoverTracker::Stop() {
  Drop();
  active_ = false;
}

void HoverTracker::Disarm() {
  if (timer_) KillTimer(0, timer_);
  timer_ = 0;
}

void HoverTracker::Drop() {
  Disarm();
  if (!target_) return;
  // The target is removed before its window is told, because SendMessage can lead back into the
  // tracker.
  Target target = *target_;
  target_.reset();
  target.Ask(false, false);
}

}  // namespace uikit
