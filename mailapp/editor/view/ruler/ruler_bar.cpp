/*
 * Turns mouse input on the ruler into edits of a format and keeps the bar scrolled in step with
 * the view. A press starts a RulerDrag, moves update it, and EndDrag stores the result and tells
 * the view. While the mouse is beyond the bar's left or right side, a timer scrolls both bar and
 * view. drag_ is set exactly as long as a drag lasts, and the other handlers test it first.
 */
#include "mailapp/editor/view/ruler/ruler_bar.h"

#include <utility>

#include "core/app/window_messages.h"
#include "mailapp/editor/view/ruler/ruler_painter.h"
#include "uikit/views/hold_within.h"
#include "uikit/views/lscroll_view.h"

namespace mailapp {

namespace {
constexpr unsigned kAutoScrollTimer = 1, kAutoScrollMs = 50;
constexpr int kAutoScrollStep = 25;
}  // namespace

const MessageMap& RulerBar::Messages() {
  static const MessageMap map{LControlBar::Messages(),
                              {
                                  On(WM_CANCELMODE, &RulerBar::OnCancelMode),
                                  On(WM_ERASEBKGND, &RulerBar::OnEraseBkgnd),
                                  On(WM_TIMER, &RulerBar::OnTimer),
                              }};
  return map;
}

bool RulerBar::Create(HWND frame) {
  if (!LControlBar::Create(frame, RulerPainter::Height(), kId, WS_CHILD | CBRS_ALIGN_TOP | CBRS_BORDER_BOTTOM))
    return false;
  // The capture needs the window's handle, which exists only now.
  capture_.SetOwner(m_hWnd);
  return true;
}

void RulerBar::SetFormat(const RulerFormat& format) {
  // The new format is stored in any case; only the redraw depends on a difference and on there
  // being a window.
  if (std::exchange(format_, format) != format && m_hWnd) Invalidate(false);
}

int RulerBar::Origin() const { return format_.grid() / 2; }

void RulerBar::FollowView() {
  if (view()) ScrollToDoc({view()->GetScrollPosition().x, 0}, true);
}

void RulerBar::DrawContents(uikit::DrawContext& context) {
  RulerPainter(context, format_, Origin()).Paint(drag_ ? &*drag_ : nullptr);
}

// ---- Dragging

void RulerBar::OnBarLButtonDown(UINT keys, POINT at) {
  if (drag_) return OnBarMouseMove(keys, at);
  if (!view()) return;
  capture_.Capture();
  drag_.emplace(format_, at.x - Origin(), at.y >= RulerPainter::IndentTop());
  press_ = at;
  Invalidate(false);
}

void RulerBar::OnBarMouseMove(UINT keys, POINT at) {
  if (!drag_ || press_ == at) return;
  // The button is up although no release arrived here, so the drag ends as a drop.
  if (!(keys & MK_LBUTTON)) return EndDrag(true);
  press_.reset();
  const RECT inside = GetInsideRectDoc();
  const int edges = PtInRect(inside, at) ? 0 : uikit::HoldWithin(inside, at).edges;
  // Started only when the mouse first leaves the bar. Setting the timer on each move would restart
  // its 50 ms, and steady movement could keep it from firing.
  if (edges && !edges_) SetTimer(kAutoScrollTimer, kAutoScrollMs);
  if (!edges) KillTimer(kAutoScrollTimer);
  edges_ = edges;
  edges ? drag_->DragOff() : drag_->DragTo(at.x - Origin());
  Invalidate(false);
}

void RulerBar::OnBarLButtonUp(UINT, POINT) { EndDrag(true); }

void RulerBar::EndDrag(bool drop) {
  if (!drag_) return;
  const std::optional<RulerFormat> edited = drop ? drag_->EndDrag() : std::nullopt;
  // Cleared before the capture is released and the view is told, so that a nested EndDrag returns
  // at once.
  drag_.reset();
  edges_ = 0;
  KillTimer(kAutoScrollTimer);
  capture_.Release();
  Invalidate(false);
  if (!view()) return;
  if (edited) {
    // Stored before the message goes out, so that a handler which asks for format() gets the
    // edited one.
    format_ = *edited;
    view()->SendMessage(wm::kRulerChanged);
  }
  // The drag may have scrolled beyond the text.
  view()->ScrollToPoint({GetOriginDoc().x, view()->GetScrollPosition().y});
}

void RulerBar::OnTimer(UINT id) {
  if (id != kAutoScrollTimer) return void(Default());
  if (!drag_ || !view()) return;
  const int step = edges_ & uikit::kAtLeft ? -kAutoScrollStep : edges_ & uikit::kAtRight ? kAutoScrollStep : 0;
  // Scrolling stops at 0 on the left, so from 10 a step of -25 leads to 0. There is no limit on
  // the right, which EndDrag makes up for.
  const int x = std::max(GetOriginDoc().x + step, 0);
  ScrollToDoc({x, 0}, true);
  view()->ScrollToDevicePos({x, view()->GetDevicePosition().y}, true);
}

}  // namespace mailapp
