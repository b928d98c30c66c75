/*
 * Shows an icon's title in a window of its own, a sibling directly behind the icon in the z-order.
 * The wrapped text and its size are cached and serve both for placing this window and for finding
 * free places for icons. Mouse and activation messages go on to the owner, so that the title acts
 * as part of the icon; only the hot state is kept here.
 */
#include "uikit/mdi/xmdi_icon_title.h"

#include "core/app/window_messages.h"
#include "uikit/kit_query.h"
#include "uikit/mdi/title_text.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_client_wnd.h"

namespace uikit {

const MessageMap& XMDIIconTitle::Messages() {
  static const MessageMap map{CWnd::Messages(),
                              {
                                  On(WM_PAINT, &XMDIIconTitle::OnPaint),
                                  On(WM_ERASEBKGND, &XMDIIconTitle::OnEraseBkgnd),
                                  On(wm::kHoverQuery, &XMDIIconTitle::OnHoverQuery),
                                  On(wm::kClickQuery, &XMDIIconTitle::OnClickQuery),
                              }};
  return map;
}

bool XMDIIconTitle::Create() {
  // The object can get a new window after the old one is gone, and that one must not start out
  // hot.
  hot_ = false;
  return Create({.style = WS_CHILD | WS_CLIPSIBLINGS, .parent = owner_.GetParent()});
}

const XMDIIconTitle::Shown& XMDIIconTitle::GetShown() const {
  // The title gets what the box leaves of a grid cell. With a spacing of 75 by 75 and a box of 36
  // that is 75 by 39.
  const SIZE room{GetIconSpacing().cx, GetIconSpacing().cy - GetIconBoxSize().cy};
  const std::string title = owner_.GetWindowText();
  // Besides the text the metrics are compared, so a changed icon spacing also leads to a new
  // measurement.
  if (shown_.title != title || shown_.room != room) {
    const std::string text = ShownTitle(title, room);
    shown_ = {title, text, room, ShownTitleSize(text, room.cx)};
  }
  return shown_;
}

RECT XMDIIconTitle::PlaceUnder(POINT icon) const {
  const SIZE box = GetIconBoxSize(), size = GetShown().size;
  // Centred under the box: a title 70 wide under a box of 36 starts 17 pixels to the left of it.
  const int left = icon.x + (box.cx - size.cx) / 2, top = icon.y + box.cy;
  return {left, top, left + size.cx, top + size.cy};
}

void XMDIIconTitle::Reposition() {
  if (!m_hWnd) return;
  if (GetWindowText() != GetShown().text) SetWindowText(GetShown().text);
  const RECT icon = MapWindowRect(0, GetParent(), owner_.GetWindowRect());
  const RECT place = PlaceUnder({icon.left, icon.top});
  const DWORD style = owner_.GetStyle();
  // Inserting it after the owner keeps the title next to the icon in the z-order. Visibility and
  // the enabled state are copied from the owner's style.
  SetWindowPos(owner_, place.left, place.top, Width(place), Height(place),
               SWP_NOACTIVATE | (style & WS_VISIBLE ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
  if (IsWindowEnabled() != !(style & WS_DISABLED)) EnableWindow(!(style & WS_DISABLED));
  Invalidate();
}

// Active like a caption: the main window's active child, while that window is active itself.
bool XMDIIconTitle::IsActive() const {
  const CMDIFrameWnd* frame = owner_.GetMDIFrame();
  return frame && frame->MDIGetActive() == &owner_ && GetActiveWindow() == GetTopLevelWindow(*frame);
}

void XMDIIconTitle::OnPaint() {
  CPaintDC dc(m_hWnd);
  const auto [single_click, system_colors] = mouse_options;
  // While hot, the title gives up the active colours, so the two looks don't mix.
  const bool active = IsActive() && !hot_;
  const COLORREF desk = GetSysColor(COLOR_APPWORKSPACE);
  const COLORREF marked = GetSysColor(system_colors ? COLOR_HIGHLIGHT : COLOR_ACTIVECAPTION);
  const COLORREF back = active ? marked : desk;
  // The limit is an average of 128 per channel: a grey of 128 sums to 384 and gets black text, one
  // of 127 gets white.
  const bool dark = GetRValue(desk) + GetGValue(desk) + GetBValue(desk) < 3 * 128;
  COLORREF text = dark ? RGB(255, 255, 255) : RGB(0, 0, 0);
  if (active) text = GetSysColor(system_colors ? COLOR_HIGHLIGHTTEXT : COLOR_CAPTIONTEXT);
  // The marking colour is used only where it differs from the background, or the text would
  // vanish.
  if (hot_ && (single_click || system_colors) && marked != back) text = marked;
  const RECT area = GetClientRect();
  FillSolidRect(dc, area, back);
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, text);
  DrawShownTitle(dc, GetWindowText(), area);
}

POINT XMDIIconTitle::ToOwner(POINT at) const { return MapWindowPoint(m_hWnd, owner_, at); }

LRESULT XMDIIconTitle::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_MOUSEMOVE: {
      // The casts keep the sign: 0xFFFF is -1, as happens left of or above the title while the
      // mouse is captured.
      const POINT at = ToOwner({short(LOWORD(lparam)), short(HIWORD(lparam))});
      return owner_.SendMessage(message, wparam, MAKELPARAM(at.x, at.y));
    }
    case WM_MOUSEACTIVATE:
    case WM_CHILDACTIVATE:
      return owner_.SendMessage(message, wparam, lparam);
  }
  return CWnd::WindowProc(message, wparam, lparam);
}

LRESULT XMDIIconTitle::OnHoverQuery(WPARAM passed_on, LPARAM lparam) {
  KitQuery& query = *reinterpret_cast<KitQuery*>(lparam);
  const bool hot = query.over && !IsActive();
  // The exchange comes last, so hot_ is left alone during a keyboard move or a select query. Only
  // a real change repaints, and it does so at once.
  if (!XMDIChildWnd::IsKeyboardMove() && !query.select && std::exchange(hot_, hot) != hot) {
    Invalidate();
    UpdateWindow();
  }
  // A query that the owner passed on isn't sent back, or the two would call each other without
  // end. The owner gets a copy with the point in its own coordinates, which leaves the caller's
  // point as it was.
  if (!passed_on) {
    KitQuery for_owner = query;
    for_owner.point = ToOwner(query.point);
    owner_.SendMessage(wm::kHoverQuery, true, LPARAM(&for_owner));
  }
  query.area = GetClientRect();
  return kTakesPart;
}

LRESULT XMDIIconTitle::OnClickQuery(WPARAM, LPARAM lparam) {
  if (!XMDIChildWnd::IsKeyboardMove()) {
    // The owner works on a copy; the area that the caller reads is the title's.
    KitQuery for_owner = *reinterpret_cast<KitQuery*>(lparam);
    owner_.SendMessage(wm::kClickQuery, true, LPARAM(&for_owner));
  }
  reinterpret_cast<KitQuery*>(lparam)->area = GetClientRect();
  return kTakesPart;
}

}  // namespace uikit
