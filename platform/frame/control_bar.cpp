/*
 * Stacks a window's bars against its top and bottom edges and draws their common look.
 * RepositionBars walks the children in z-order, asks each visible bar for its height through
 * CalcFixedLayout and gives what remains to one last window. A bar's edge and borders both come
 * from m_dwStyle, so that must be settled before the first layout. On idle, a visible bar passes
 * its parent frame to OnUpdateCmdUI, where the derived class updates its items.
 */
#include "platform/frame/control_bar.h"

#include <algorithm>
#include <vector>

#include "platform/frame/bar_length.h"
#include "platform/frame/frame_wnd.h"

const MessageMap& CControlBar::Messages() {
  static const MessageMap map{CWnd::Messages(),
                              {
                                  On(WM_PAINT, &CControlBar::OnPaint),
                                  On(WM_ERASEBKGND, &CControlBar::OnEraseBkgnd),
                                  On(WM_CTLCOLOR, &CControlBar::OnCtlColor),
                                  On(WM_IDLEUPDATECMDUI, &CControlBar::OnIdleUpdate),
                              }};
  return map;
}

bool CControlBar::PreCreateWindow(CREATESTRUCT& window) {
  window.style |= WS_CLIPSIBLINGS;
  // A style given earlier by SetBarStyle wins over the bits in the window style.
  if (!m_dwStyle) m_dwStyle = window.style & CBRS_ALL;
  // To a window these bits mean something else (0x00400000 is WS_DLGFRAME), so they are cleared
  // whichever source was used.
  window.style &= ~DWORD{CBRS_ALL};
  return CWnd::PreCreateWindow(window);
}

SIZE CControlBar::CalcFixedLayout(bool stretch, bool horizontal) {
  // Only the long direction gets a size here; the thickness stays 0 until a derived class supplies
  // it.
  return {stretch && horizontal ? kStretchedBar : 0, stretch && !horizontal ? kStretchedBar : 0};
}

void CControlBar::CalcInsideRect(RECT& rect, bool horizontal) const {
  constexpr int kLine = 2;
  if (m_dwStyle & CBRS_BORDER_LEFT) rect.left += kLine;
  if (m_dwStyle & CBRS_BORDER_TOP) rect.top += kLine;
  if (m_dwStyle & CBRS_BORDER_RIGHT) rect.right -= kLine;
  if (m_dwStyle & CBRS_BORDER_BOTTOM) rect.bottom -= kLine;
  // The border members are named for a horizontal bar and trade places in an upright one. With the
  // default borders and CBRS_BORDER_BOTTOM, a horizontal 0,0,200,30 becomes 6,1,200,27.
  rect.left += horizontal ? m_cxLeftBorder : m_cyTopBorder;
  rect.top += horizontal ? m_cyTopBorder : m_cxLeftBorder;
  rect.right -= horizontal ? m_cxRightBorder : m_cyBottomBorder;
  rect.bottom -= horizontal ? m_cyBottomBorder : m_cxRightBorder;
}

void CControlBar::DoPaint(HDC dc) {
  const RECT r = GetClientRect();
  const COLORREF shadow = GetSysColor(COLOR_BTNSHADOW), light = GetSysColor(COLOR_BTNHIGHLIGHT);
  if (m_dwStyle & CBRS_BORDER_TOP) {
    FillSolidRect(dc, {r.left, r.top, r.right, r.top + 1}, shadow);
    FillSolidRect(dc, {r.left, r.top + 1, r.right, r.top + 2}, light);
  }
  if (m_dwStyle & CBRS_BORDER_BOTTOM) {
    FillSolidRect(dc, {r.left, r.bottom - 2, r.right, r.bottom - 1}, shadow);
    FillSolidRect(dc, {r.left, r.bottom - 1, r.right, r.bottom}, light);
  }
}

void CControlBar::OnPaint() {
  CPaintDC dc(m_hWnd);
  if (IsWindowVisible()) DoPaint(dc);
}

bool CControlBar::OnEraseBkgnd(HDC dc) {
  FillRect(dc, GetClientRect(), GetSysColorBrush(COLOR_BTNFACE));
  return true;
}

HBRUSH CControlBar::OnCtlColor(HDC dc, HWND control, UINT kind) {
  // Edit and list boxes keep their usual colours; other controls get the brush that OnEraseBkgnd
  // uses, so they blend into the bar.
  if (kind == WM_CTLCOLOREDIT || kind == WM_CTLCOLORLISTBOX) return CWnd::OnCtlColor(dc, control, kind);
  SetBkColor(dc, GetSysColor(COLOR_BTNFACE));
  return GetSysColorBrush(COLOR_BTNFACE);
}

void CControlBar::OnIdleUpdate(bool disable) {
  if (CFrameWnd* frame = GetParentFrame(); frame && IsWindowVisible()) OnUpdateCmdUI(frame, disable);
}

RECT RepositionBars(HWND window, unsigned first, unsigned last, HWND rest, const RECT& border) {
  RECT left = GetClientRect(window);
  std::vector<WINDOWPOS> moves;
  for (HWND child = GetTopWindow(window); child; child = GetWindow(child, GW_HWNDNEXT)) {
    const unsigned id = GetDlgCtrlID(child);
    // `rest` must be excluded by handle, since the id range may include its id too.
    CControlBar* bar = child != rest && id >= first && id <= last ? CWnd::FromHandle<CControlBar>(child) : nullptr;
    if (!bar || !(GetWindowStyle(child) & WS_VISIBLE)) continue;
    // A bar gets no more than the height still free. In a window 400 high, two top bars of 30 and
    // 20 stand at 0 and 30, and 50 to 400 remains.
    const int height = std::min(bar->CalcFixedLayout(true, true).cy, Height(left));
    const bool bottom = bar->GetBarStyle() & CBRS_ALIGN_BOTTOM;
    const int top = bottom ? left.bottom - height : left.top;
    (bottom ? left.bottom : left.top) += bottom ? -height : height;
    moves.push_back({child, 0, left.left, top, Width(left), height, SWP_NOZORDER | SWP_NOACTIVATE});
  }
  left = {left.left + border.left, left.top + border.top, left.right - border.right, left.bottom - border.bottom};
  // The borders may exceed the space left, so the window's size is held at 0 or more; the returned
  // rectangle is not.
  if (rest)
    moves.push_back({rest, 0, left.left, left.top, std::max(Width(left), 0), std::max(Height(left), 0),
                     SWP_NOZORDER | SWP_NOACTIVATE});
  SetWindowPositions(moves);
  return left;
}
