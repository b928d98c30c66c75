// Where a document window and its icon stand.
#include "uikit/mdi/title_text.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_client_wnd.h"

namespace uikit {

namespace {

// (-1, -1) stands for an icon that has no place yet.
bool IsSet(POINT place) { return place != POINT{-1, -1}; }

}  // namespace

WINDOWPLACEMENT XMDIChildWnd::GetFramePlacement() const {
  WINDOWPLACEMENT placement;
  if (minimized_) {
    placement = icon_placement_;
    placement.showCmd = SW_SHOWMINIMIZED;
  } else {
    CWnd::GetWindowPlacement(&placement);
    // The flag makes SetWindowPlacement heed ptMinPosition, so the result can be handed back as it
    // is.
    if (IsSet(placement.ptMinPosition)) placement.flags |= WPF_SETMINPOSITION;
  }
  return placement;
}

bool XMDIChildWnd::SetFramePlacement(const WINDOWPLACEMENT& placement) {
  const int command = int(placement.showCmd);
  // For an icon only the record is replaced; ShowFrame then takes the icon's place or the window's
  // rectangle from it.
  if (minimized_) {
    icon_placement_ = placement;
    ShowFrame(command);
    return true;
  }
  const bool system_icon = GetStyle() & WS_MINIMIZE && (command == SW_SHOW || command == SW_SHOWNA);
  if (!IsMinimizing(command) && !system_icon) return CWnd::SetWindowPlacement(placement);
  // The positions are set while the window is hidden, because TurnIntoIcon reads them back from
  // the system as the place to return to. ShowFrame then finds a hidden window and animates
  // nothing.
  WINDOWPLACEMENT hidden = placement;
  hidden.showCmd = SW_HIDE;
  if (!CWnd::SetWindowPlacement(hidden)) return false;
  ShowFrame(command);
  // TurnIntoIcon derives this flag from the present window, which isn't maximized while hidden
  // here, so the caller's wish is added afterwards.
  if (minimized_) icon_placement_.flags |= placement.flags & WPF_RESTORETOMAXIMIZED;
  return true;
}

void XMDIChildWnd::RememberIconPlace(POINT place) {
  if (minimized_) {
    // The move sends WM_MOVE, and WindowProc notes the new place.
    SetWindowPos(0, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    return;
  }
  WINDOWPLACEMENT placement = GetFramePlacement();
  placement.ptMinPosition = place;
  placement.flags |= WPF_SETMINPOSITION;
  // Keeps the window shown or hidden as it is; only the place for its next icon changes.
  placement.showCmd = GetStyle() & WS_VISIBLE ? SW_SHOWNA : SW_HIDE;
  SetFramePlacement(placement);
}

void XMDIChildWnd::FitIcon() {
  if (!minimized_) return;
  const SIZE box = GetIconBoxSize();
  // Starts from the chosen place and not the present one, so the icon returns once there is room.
  // If (300, 400) had to become (300, 250), the next call tries (300, 400) again.
  const POINT chosen = GetChosenIconPlace();
  RECT icon{chosen.x, chosen.y, chosen.x + box.cx, chosen.y + box.cy};
  FitRect(icon, true);
  SetWindowPos(0, icon.left, icon.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
  // Has to follow SetWindowPos, whose WM_MOVE resets the chosen place.
  if (POINT{icon.left, icon.top} != chosen) chosen_icon_place_ = chosen;
}

void XMDIChildWnd::FitPlacement(WINDOWPLACEMENT& placement) {
  const int command = int(placement.showCmd);
  const bool as_it_is = command == SW_SHOW || command == SW_SHOWNA;
  if (IsMinimizing(command) || (as_it_is && IsMinimized())) {
    // An icon without a place is left alone, and so is its flag: FindIconPlace will give it a
    // slot.
    if (icon_rect_fitted_ || !IsSet(placement.ptMinPosition)) return;
    const SIZE box = GetIconBoxSize();
    const POINT at = placement.ptMinPosition;
    RECT icon{at.x, at.y, at.x + box.cx, at.y + box.cy};
    FitRect(icon, true);
    placement.ptMinPosition = {icon.left, icon.top};
    icon_rect_fitted_ = true;
  } else if (command == SW_SHOWNORMAL || command == SW_SHOWNOACTIVATE ||
             (command == SW_RESTORE && !(placement.flags & WPF_RESTORETOMAXIMIZED)) || (as_it_is && !IsZoomed())) {
    // rectDefault leaves the position to the system, so there is nothing to fit yet.
    if (normal_rect_fitted_ || placement.rcNormalPosition == rectDefault) return;
    FitRect(placement.rcNormalPosition, false);
    normal_rect_fitted_ = true;
  }
}

void XMDIChildWnd::FitRect(RECT& rect, bool icon) const {
  if (icon) {
    // Icon and title are fitted as one rectangle, but only the icon's is moved; the title is
    // placed from it later.
    const RECT with_title = UnionRect(rect, title_.PlaceUnder({rect.left, rect.top}));
    const POINT offset = OffsetIntoClient(with_title);
    rect = OffsetRect(rect, offset.x, offset.y);
    return;
  }
  const POINT offset = OffsetIntoClient(rect);
  rect = OffsetRect(rect, offset.x, offset.y);
  const RECT screen = MonitorFromWindow(GetTopLevelWindow(m_hWnd ? m_hWnd : GetParent())).work;
  // Cuts the size as well, to the work area less one caption: 1920 by 1040 with a caption of 23
  // allows 1920 by 1017.
  rect = IntersectRect(rect, {0, 0, Width(screen), Height(screen) - GetSystemMetrics(SM_CYCAPTION)});
}

POINT XMDIChildWnd::OffsetIntoClient(const RECT& rect) const {
  const CMDIFrameWnd* frame = GetMDIFrame();
  // An iconic main frame has no useful client area to measure against, so nothing is moved.
  if (!frame || frame->IsIconic()) return {};
  const RECT client = ::GetClientRect(GetParent());
  // The far edge is tested first. In a client width of 800, 700 to 900 moves by -100 and -30 to 70
  // by 30. A window from 0 to 900 becomes -100 to 800, and FitRect then cuts it off at 0.
  const auto offset = [](int first, int last, int start, int end) {
    return end > last ? last - end : start < first ? first - start : 0;
  };
  return {offset(client.left, client.right, rect.left, rect.right),
          offset(client.top, client.bottom, rect.top, rect.bottom)};
}

// The icon keeps the place it has; a new one gets a free slot.
std::optional<POINT> XMDIChildWnd::FindIconPlace() const {
  const POINT place = GetFramePlacement().ptMinPosition;
  if (IsSet(place)) return place;
  const XMDIClientWnd* client = GetClient();
  // With no client window or no free slot the result is empty, and ShowFrame doesn't minimize.
  return client ? client->FindIconSlot(this) : std::nullopt;
}

// In the client window: where the caption flies to.
RECT XMDIChildWnd::AnimationTarget(int command, std::optional<POINT> icon) const {
  const SIZE box = GetIconBoxSize();
  if (icon) return {icon->x, icon->y, icon->x + box.cx, icon->y + box.cy};
  if (command == SW_SHOWMAXIMIZED) return ::GetClientRect(GetParent());
  RECT normal = GetFramePlacement().rcNormalPosition;
  // Fits a copy just as TurnIntoWindow will fit the real rectangle, so the caption flies to where
  // the window appears. The flag stays unset for that later step.
  if (!normal_rect_fitted_) FitRect(normal, false);
  return normal;
}

}  // namespace uikit
