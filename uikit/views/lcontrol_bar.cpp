/*
 * Keeps a bar aligned sideways with its view and translates between bar dots and document units.
 * origin_ holds the scrolled place in dots; painting and mouse input both go through Corner, which
 * corrects it for the view's border. Scrolling can start on either side, and the `follows` flag
 * tells which one has already moved. A hidden bar only records its origin.
 */
#include "uikit/views/lcontrol_bar.h"

#include "platform/frame/bar_length.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/views/lscroll_view.h"

namespace uikit {

const MessageMap& LControlBar::Messages() {
  static const MessageMap map{CControlBar::Messages(),
                              {
                                  On(WM_MOUSEMOVE, &LControlBar::OnMouseMove),
                                  On(WM_LBUTTONDBLCLK, &LControlBar::OnLButtonDblClk),
                                  On(WM_LBUTTONDOWN, &LControlBar::OnLButtonDown),
                                  On(WM_LBUTTONUP, &LControlBar::OnLButtonUp),
                                  On(WM_RBUTTONDOWN, &LControlBar::OnRButtonDown),
                              }};
  return map;
}

LControlBar::~LControlBar() {
  // Otherwise the view would keep a pointer to a destroyed bar.
  if (view_) view_->AttachHeaderBar(nullptr);
}

const DocUnits& LControlBar::units() const {
  // Used while no view is attached; static because a reference to it is returned.
  static const DocUnits dots;
  return view_ ? view_->units() : dots;
}

// The view's border makes it begin a little further right than the bar.
POINT LControlBar::Corner() const {
  // If the view's client area begins 2 dots to the right of the bar's, an origin of 60 gives a
  // corner of 58, so bar dot 2 shows document dot 60, just as the view's dot 0 does.
  const int border = view_ && view_->m_hWnd ? MapWindowPoint(view_->m_hWnd, m_hWnd, {0, 0}).x : 0;
  return {origin_.x - border, origin_.y};
}

POINT LControlBar::BarToDoc(POINT point) const {
  const POINT corner = Corner();
  return units().ToDoc(POINT{point.x + corner.x, point.y + corner.y});
}

RECT LControlBar::BarToDoc(const RECT& rect) const {
  const POINT corner = Corner();
  return units().ToDoc(OffsetRect(rect, corner.x, corner.y));
}

bool LControlBar::Create(HWND parent, int height, unsigned id, DWORD style) {
  if (!CControlBar::Create({.style = style | WS_CLIPSIBLINGS, .parent = parent, .id = id})) return false;
  SetBarStyle((style & CBRS_ALL) | CBRS_BORDER_3D);
  height_ = height;
  m_cxLeftBorder = m_cyTopBorder = m_cxRightBorder = m_cyBottomBorder = m_cxDefaultGap = 0;
  return true;
}

SIZE LControlBar::CalcFixedLayout(bool, bool) {
  RECT borders;
  CalcInsideRect(borders, true);
  // Insetting the rectangle by the borders leaves a negative height, so subtracting it adds them:
  // a height_ of 30 with borders of 2 in all makes 32.
  return {kStretchedBar, height_ - Height(borders)};
}

void LControlBar::DoPaint(HDC dc) {
  CControlBar::DoPaint(dc);
  DrawContext context = GetDrawContext(dc);
  DrawContents(context);
}

DrawContext LControlBar::GetDrawContext(HDC dc) const {
  return dc ? DrawContext(dc, units(), Corner()) : DrawContext(m_hWnd, units(), Corner());
}

void LControlBar::Show() {
  if (IsWindowVisible()) return;
  // Done while the bar is still hidden, so that it appears at the view's place; ScrollToDevice
  // then stores the origin without scrolling any window.
  FollowView();
  PrepareShow();
  ShowWindow(SW_SHOW);
  // The frame lays out again after the visibility has changed, to make room for the bar.
  if (CFrameWnd* frame = GetParentFrame()) frame->RecalcLayout();
}

void LControlBar::Hide() {
  if (!IsWindowVisible()) return;
  ShowWindow(SW_HIDE);
  if (CFrameWnd* frame = GetParentFrame()) frame->RecalcLayout();
}

void LControlBar::ScrollToDoc(POINT point, bool follows) { ScrollToDevice(units().ToDevice(point), follows); }

void LControlBar::ScrollToDevice(POINT dots, bool follows) {
  // Must be worked out before origin_ is replaced. Going from 60 to 100 gives -40, which shifts
  // the contents left. The subtraction is done in 64 bits so that it can't overflow, and then
  // clamped.
  const int move = ClampDot(std::int64_t{origin_.x} - dots.x);
  origin_ = dots;
  if (!m_hWnd || !IsWindowVisible()) return;
  if (move) ScrollWindow(m_hWnd, move, 0);
  // Only a bar that leads moves the view. A view that has already scrolled passes `follows` as
  // true and isn't told to scroll again.
  if (!follows && view_) view_->ScrollToDevicePos(dots, true);
}

RECT LControlBar::GetInsideRectDoc() const {
  RECT rect = GetClientRect();
  CalcInsideRect(rect, true);
  return BarToDoc(rect);
}

void LControlBar::OnRButtonDown(UINT flags, POINT at) {
  if (const CFrameWnd* frame = GetParentFrame()) BringWindowToTop(*frame);
  CControlBar::OnRButtonDown(flags, at);
}

}  // namespace uikit
