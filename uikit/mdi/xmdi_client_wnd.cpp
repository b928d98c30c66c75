/*
 * Runs the area where open document windows and the minimized ones lie as siblings in one z-order.
 * The handlers walk that order from the front, so it decides which child receives the menu
 * messages and which becomes active next. Minimized kit windows are icons only by the kit's own
 * state, not by the system's, so the MDI messages for opening, switching and arranging are
 * answered here and not left to the default client. Places for icons come from a grid computed
 * afresh from the client's size, while each child remembers its own place.
 */
#include "uikit/mdi/xmdi_client_wnd.h"

#include <algorithm>
#include <map>
#include <utility>

#include "core/base/busy_cursor.h"
#include "platform/menus/menu.h"
#include "platform/window/system_commands.h"
#include "uikit/kit_query.h"
#include "uikit/mdi/xmdi_child_wnd.h"

namespace uikit {

// The larger of the two metrics is taken on each axis, so a grid cell is at least as big as the
// icon in it.
SIZE GetIconSpacing() {
  return {std::max(GetSystemMetrics(SM_CXICONSPACING), GetSystemMetrics(SM_CXICON)),
          std::max(GetSystemMetrics(SM_CYICONSPACING), GetSystemMetrics(SM_CYICON))};
}

// A margin of two pixels goes around the icon if both axes have room for it. With icons of 32 and
// a spacing of 75 the box is 36 by 36; with a spacing of 34 it stays 32 by 32, since 36 would
// reach into the next cell.
SIZE GetIconBoxSize() {
  const SIZE icon{GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)}, spacing = GetIconSpacing();
  const bool roomy = icon.cx + 4 <= spacing.cx && icon.cy + 4 <= spacing.cy;
  return roomy ? SIZE{icon.cx + 4, icon.cy + 4} : icon;
}

const MessageMap& XMDIClientWnd::Messages() {
  static const MessageMap map{CWnd::Messages(),
                              {
                                  On(WM_SIZE, &XMDIClientWnd::OnSize),
                                  On(WM_SETFOCUS, &XMDIClientWnd::OnSetFocus),
                                  On(WM_SETCURSOR, &XMDIClientWnd::OnSetCursor),
                                  On(WM_CONTEXTMENU, &XMDIClientWnd::DoContextMenu),
                                  On(WM_MDIDESTROY, &XMDIClientWnd::OnMDIDestroy),
                                  On(WM_MDIRESTORE, &XMDIClientWnd::OnMDIRestore),
                                  On(WM_MDIMAXIMIZE, &XMDIClientWnd::OnMDIMaximize),
                                  On(WM_MDINEXT, &XMDIClientWnd::OnMDINext),
                                  On(WM_MDICASCADE, &XMDIClientWnd::OnMDICascade),
                                  On(WM_MDITILE, &XMDIClientWnd::OnMDITile),
                                  On(WM_MDIICONARRANGE, &XMDIClientWnd::OnMDIIconArrange),
                                  On(WM_INITMENUPOPUP, &XMDIClientWnd::OnInitMenuPopup),
                                  On(WM_MENUSELECT, &XMDIClientWnd::OnMenuSelect),
                              }};
  return map;
}

XMDIChildWnd* XMDIClientWnd::FirstKitChild() const {
  // Icon titles and foreign windows are siblings of the children too; the typed lookup gives null
  // for them and the walk goes on.
  for (HWND window = GetTopWindow(); window; window = ::GetWindow(window, GW_HWNDNEXT))
    if (auto* child = FromHandle<XMDIChildWnd>(window)) return child;
  return nullptr;
}

// The list is a snapshot, so callers may activate, raise or move children while they go through
// it.
std::vector<XMDIChildWnd*> XMDIClientWnd::KitChildren() const {
  std::vector<XMDIChildWnd*> children;
  for (XMDIChildWnd* child = FirstKitChild(); child; child = child->NextKitChild()) children.push_back(child);
  return children;
}

void XMDIClientWnd::OnSize(UINT, int, int) {
  Default();
  for (XMDIChildWnd* child : KitChildren()) child->FitIcon();
}

// ---- Focus, mouse and the icons' menu

void XMDIClientWnd::OnSetFocus(HWND) {
  // Only the topmost window counts. If it is an icon or hidden, the client keeps the focus, so
  // that a hidden view gets no keys.
  auto* top = FromHandle<XMDIChildWnd>(GetTopWindow());
  if (top && !top->IsMinimized() && top->IsWindowVisible()) top->SetFocus();
}

bool XMDIClientWnd::OnSetCursor(HWND under, UINT hit, UINT message) {
  const auto* child = FromHandle<XMDIChildWnd>(under);
  const bool icon = (child && child->IsMinimized()) || FromHandle<XMDIIconTitle>(under);
  // The hand promises that one click opens the icon, so it needs the single click option, and it
  // stays away while the keyboard moves a window.
  if (!icon || !mouse_options.single_click || XMDIChildWnd::IsKeyboardMove())
    return CWnd::OnSetCursor(under, hit, message);
  SetCursor(LoadCursor(IDC_HAND));
  return true;
}

LRESULT XMDIClientWnd::DoContextMenu(HWND, POINT) { return Default(); }

void XMDIClientWnd::OnInitMenuPopup(HMENU menu, UINT position, bool) {
  // The high word is set to true, so the child takes the popup for its window menu, whatever the
  // flag was that came in.
  if (XMDIChildWnd* child = FirstKitChild())
    child->SendMessage(WM_INITMENUPOPUP, WPARAM(menu), MAKELPARAM(int(position), true));
}

void XMDIClientWnd::OnMenuSelect(UINT item, UINT flags, HMENU menu) {
  // MF_SYSMENU is added for the same reason. Item 0xF120 with no flags is sent on as 0x2000F120.
  if (XMDIChildWnd* child = FirstKitChild())
    child->SendMessage(WM_MENUSELECT, WPARAM(item | (flags | MF_SYSMENU) << 16), LPARAM(menu));
}

// What was chosen in an icon's menu.
bool XMDIClientWnd::OnWmCommand(WPARAM wparam, LPARAM lparam) {
  // All bits of kFirstSystemCommand must be set; other commands take the usual way. A system
  // command counts as handled even when there is no kit child to receive it.
  if ((wparam & kFirstSystemCommand) != kFirstSystemCommand) return CWnd::OnWmCommand(wparam, lparam);
  if (XMDIChildWnd* child = FirstKitChild()) child->SendMessage(WM_SYSCOMMAND, wparam, lparam);
  return true;
}

// ---- Which one is active

LRESULT XMDIClientWnd::OnMDIDestroy(WPARAM wparam, LPARAM) {
  const auto* child = FromHandle<XMDIChildWnd>(HWND(wparam));
  // Activation has to move on before Default() destroys the window, while its place in the z-order
  // is still known. The last kit child has no successor and is left to the default.
  if (child && GetTopWindow() == child->m_hWnd && child->NextKitChild()) LeaveActiveChild();
  return Default();
}

// An open window is preferred to an icon, even if the icon lies further in front. If none is open,
// or the active window is maximized, OnMDINext chooses instead, because it also accepts icons and
// hands on the maximized state.
void XMDIClientWnd::LeaveActiveChild() {
  const auto* frame = FromHandle<CMDIFrameWnd>(GetParent());
  bool zoomed = false;
  CMDIChildWnd* active = frame ? frame->MDIGetActive(&zoomed) : nullptr;
  const std::vector<XMDIChildWnd*> children = KitChildren();
  const auto open = std::ranges::find_if(children, [&](const XMDIChildWnd* child) {
    // The style bit tells the child's own visibility, whereas IsWindowVisible would also depend on
    // its parents.
    return child != active && !child->IsMinimized() && child->GetStyle() & WS_VISIBLE;
  });
  if (!active || zoomed || open == children.end()) {
    OnMDINext(0, 0);
    return;
  }
  (*open)->SetWindowPos(HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
  // The old window sinks after the other one has been raised and activated, and must not take the
  // activation back.
  active->SetWindowPos(HWND_BOTTOM, 0, 0, 0, 0, SWP_NOACTIVATE | SWP_NOMOVE | SWP_NOSIZE);
}

LRESULT XMDIClientWnd::OpenChild(HWND window, int command) {
  auto* child = FromHandle<XMDIChildWnd>(window);
  // IsIconic is false for a minimized kit window, so the kit's own state is asked first. Either
  // kind of icon may refuse WM_QUERYOPEN and then stays as it is.
  const bool is_icon = child ? child->IsMinimized() : ::IsIconic(window);
  if (is_icon && !::SendMessage(window, WM_QUERYOPEN)) return 0;
  if (child)
    child->ShowFrame(command);
  else
    ::ShowWindow(window, command);
  return 0;
}

LRESULT XMDIClientWnd::OnMDIRestore(WPARAM child, LPARAM) { return OpenChild(HWND(child), SW_RESTORE); }
LRESULT XMDIClientWnd::OnMDIMaximize(WPARAM child, LPARAM) { return OpenChild(HWND(child), SW_SHOWMAXIMIZED); }

// The search starts from the active child; the window named in the message is ignored. With A
// active in front of B and C, forwards takes B and sends A to the bottom, giving B, C, A, so that
// repeated calls go round. Backwards takes C, the last visible one, giving C, A, B. Hidden
// children are passed over.
LRESULT XMDIClientWnd::OnMDINext(WPARAM, LPARAM backwards) {
  const auto* frame = FromHandle<CMDIFrameWnd>(GetParent());
  bool zoomed = false;
  CMDIChildWnd* active = frame ? frame->MDIGetActive(&zoomed) : nullptr;
  if (!active) return 0;
  XMDIChildWnd* next = nullptr;
  bool below = false;
  for (XMDIChildWnd* child : KitChildren()) {
    if (child == active)
      below = true;
    else if ((below || backwards) && child->GetStyle() & WS_VISIBLE && (backwards || !next))
      next = child;
  }
  if (!next) return 0;
  // The next window takes over the maximized state, also when it was an icon.
  if (zoomed) {
    next->ShowFrame(SW_HIDE);
    next->ShowFrame(SW_SHOWMAXIMIZED);
  } else {
    next->SetWindowPos(HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
  }
  if (!backwards) active->SetWindowPos(HWND_BOTTOM, 0, 0, 0, 0, SWP_NOACTIVATE | SWP_NOMOVE | SWP_NOSIZE);
  // The window that gave up the maximized place returns to an icon if it was opened from one,
  // otherwise to its normal size. Both commands leave the activation with the next window.
  if (auto* before = dynamic_cast<XMDIChildWnd*>(active); before && zoomed)
    before->ShowFrame(before->CameMaximizedFromIcon() ? SW_SHOWMINNOACTIVE : SW_SHOWNOACTIVATE);
  return 0;
}

// ---- Arranging

// The client leaves disabled windows where they are.
LRESULT XMDIClientWnd::ArrangeWindows(UINT message, WPARAM flags) {
  // To the default client a kit icon looks like an open window that it should tile. Icons are
  // therefore disabled for the duration of the call, and MDITILE_SKIPDISABLED makes the client
  // pass over them. EnableWindow tells whether a window was disabled before; such an icon isn't
  // listed and so stays disabled afterwards.
  std::vector<XMDIChildWnd*> icons;
  std::map<XMDIChildWnd*, POINT> icon_places;
  for (XMDIChildWnd* child : KitChildren()) {
    if (!child->IsMinimized())
      icon_places[child] = child->GetFramePlacement().ptMinPosition;
    else if (!child->EnableWindow(false))
      icons.push_back(child);
  }
  const LRESULT result = DefWindowProc(message, flags | MDITILE_SKIPDISABLED, 0);
  for (XMDIChildWnd* icon : icons) icon->EnableWindow(true);
  // The icon places of open windows were set aside before the call and are put back, so arranging
  // doesn't change where they minimize to.
  for (const auto& [child, place] : icon_places) child->RememberIconPlace(place);
  return result;
}

LRESULT XMDIClientWnd::OnMDICascade(WPARAM, LPARAM) { return ArrangeWindows(WM_MDICASCADE, 0); }
LRESULT XMDIClientWnd::OnMDITile(WPARAM flags, LPARAM) { return ArrangeWindows(WM_MDITILE, flags); }

IconGrid XMDIClientWnd::GetIconGrid() const {
  const RECT client = GetClientRect();
  SIZE area{client.right, client.bottom};
  // The client's edge, which is gone while a window is zoomed, comes back.
  if (std::ranges::any_of(KitChildren(), &XMDIChildWnd::IsZoomed)) {
    // With edges of 2 pixels, a borderless client of 800 by 600 counts as 796 by 596, so the grid
    // is the same as after the window is restored.
    area.cx -= 2 * GetSystemMetrics(SM_CXEDGE);
    area.cy -= 2 * GetSystemMetrics(SM_CYEDGE);
  }
  return {area, GetIconSpacing(), GetIconBoxSize()};
}

// Open windows count as well: the place they remember is kept free for their return. Each other
// child blocks two rectangles, its box and the title below it. A box of 36 at (0, 0) takes (0, 0,
// 36, 36).
std::optional<POINT> XMDIClientWnd::FindIconSlot(const XMDIChildWnd* child) const {
  const SIZE box = GetIconBoxSize();
  std::vector<POINT> places;
  std::vector<RECT> taken;
  for (const XMDIChildWnd* other : KitChildren()) {
    const POINT place = other->GetFramePlacement().ptMinPosition;
    // (-1, -1) stands for a window that has no icon place yet.
    if (other == child || place == POINT{-1, -1}) continue;
    places.push_back(place);
    taken.push_back({place.x, place.y, place.x + box.cx, place.y + box.cy});
    taken.push_back(other->GetIconTitle().PlaceUnder(place));
  }
  const auto cell_taken = [&](const RECT& cell) {
    // Rectangles that merely touch have an empty intersection and don't block each other.
    return std::ranges::any_of(taken, [&](const RECT& r) { return !IsRectEmpty(IntersectRect(cell, r)); });
  };
  const auto spot_taken = [&](POINT place) { return std::ranges::find(places, place) != places.end(); };
  return GetIconGrid().FreeSlot(cell_taken, spot_taken);
}

// Packs the icons; open windows will get a new place when they are minimized.
LRESULT XMDIClientWnd::OnMDIIconArrange(WPARAM, LPARAM) {
  const IconGrid grid = GetIconGrid();
  // Both lists share their indices, so the order computed from the places also selects the icons.
  std::vector<XMDIChildWnd*> icons;
  std::vector<POINT> places;
  for (XMDIChildWnd* child : KitChildren()) {
    if (!child->IsMinimized()) {
      child->RememberIconPlace({-1, -1});
      continue;
    }
    icons.push_back(child);
    places.push_back(child->GetFramePlacement().ptMinPosition);
  }
  int slot = 0;
  // For the order 2, 0, 1 the third icon gets slot 0, the first slot 1 and the second slot 2. An
  // icon for which the grid has no slot left stays where it is.
  for (int i : grid.PackingOrder(places))
    if (const auto place = grid.Slot(slot++)) icons[size_t(i)]->RememberIconPlace(*place);
  return 0;
}

void XMDIClientWnd::ArrangeIconTitles() {
  BusyCursor busy;
  const IconGrid grid = GetIconGrid();
  // Without room for a single icon there is nothing to line up to, and the old places are kept.
  if (!grid.Slot(0)) return;
  std::vector<XMDIChildWnd*> children = KitChildren();
  // Windows without a place are dropped before the places are collected, so that child i and place
  // i belong together below.
  std::erase_if(children, [](XMDIChildWnd* child) {
    return child->GetFramePlacement().ptMinPosition == POINT{-1, -1};  // never minimized
  });
  std::vector<POINT> places;
  for (const XMDIChildWnd* child : children) places.push_back(child->GetFramePlacement().ptMinPosition);
  places = grid.LinedUp(places);
  for (size_t i = 0; i < children.size(); i++) children[i]->RememberIconPlace(places[i]);
}

}  // namespace uikit
