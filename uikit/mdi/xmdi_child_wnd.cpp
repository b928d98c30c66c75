/*
 * Switches a document window between its normal form and an icon that is the same window with
 * another style and size. ShowFrame is the hub: it settles the command, finds a place for the
 * icon, animates the caption, hides the frame and lets TurnIntoIcon or TurnIntoWindow change it.
 * The flag minimized_ tells which form is current, and WindowProc, painting and system commands
 * branch on it. While it is set, icon_placement_, the saved styles and hidden_windows_ hold what
 * the window needs to come back.
 */
#include "uikit/mdi/xmdi_child_wnd.h"

#include <algorithm>
#include <utility>

#include "core/app/window_messages.h"
#include "platform/base/resources.h"
#include "platform/window/system_commands.h"
#include "uikit/kit_query.h"
#include "uikit/mdi/caption_animation.h"
#include "uikit/mdi/strings.h"
#include "uikit/mdi/xmdi_client_wnd.h"

namespace uikit {

bool IsMinimizing(int command) {
  return command == SW_MINIMIZE || command == SW_SHOWMINIMIZED || command == SW_SHOWMINNOACTIVE;
}

const MessageMap& XMDIChildWnd::Messages() {
  static const MessageMap map{CMDIChildWnd::Messages(),
                              {
                                  On(WM_CREATE, &XMDIChildWnd::OnCreate),
                                  On(WM_DESTROY, &XMDIChildWnd::OnDestroy),
                                  On(WM_SYSCOMMAND, &XMDIChildWnd::OnSysCommand),
                                  On(WM_ERASEBKGND, &XMDIChildWnd::OnEraseBkgnd),
                                  On(WM_SETTEXT, &XMDIChildWnd::OnSetText),
                                  On(WM_CONTEXTMENU, &XMDIChildWnd::DoContextMenu),
                                  On(wm::kHoverQuery, &XMDIChildWnd::OnHoverQuery),
                                  On(wm::kClickQuery, &XMDIChildWnd::OnClickQuery),
                              }};
  return map;
}

XMDIClientWnd* XMDIChildWnd::GetClient() const { return FromHandle<XMDIClientWnd>(GetParent()); }

XMDIChildWnd* XMDIChildWnd::NextKitChild() const {
  for (HWND window = GetWindow(GW_HWNDNEXT); window; window = ::GetWindow(window, GW_HWNDNEXT))
    if (auto* child = FromHandle<XMDIChildWnd>(window)) return child;
  return nullptr;
}

// ---- Making and ending

int XMDIChildWnd::OnCreate(CREATESTRUCT& window) {
  if (CMDIChildWnd::OnCreate(window) == -1) return -1;
  const HMENU menu = GetSystemMenu(m_hWnd);  // already has the next window's key
  // WS_CAPTION consists of two bits, so the whole mask is compared: a window with only a border
  // doesn't pass. GetMenuState returns -1 for a missing item, which keeps the command from being
  // added twice.
  if ((window.style & (WS_CAPTION | WS_SYSMENU)) == (WS_CAPTION | WS_SYSMENU) &&
      GetMenuState(menu, SC_PREVWINDOW, MF_BYCOMMAND) == UINT(-1))
    AppendMenu(menu, MF_STRING, SC_PREVWINDOW, LoadString(text::kPreviousWindow));
  // A window created visible goes through ShowFrame too, so that one created with WS_MINIMIZE
  // becomes an icon of this kind.
  if (GetStyle() & WS_VISIBLE) ShowFrame(SW_SHOWNA);
  return 0;
}

void XMDIChildWnd::OnDestroy() {
  title_.DestroyWindow();
  CMDIChildWnd::OnDestroy();
}

// ---- Showing

bool XMDIChildWnd::ShowFrame(int command) {
  const DWORD style = GetStyle();
  const bool was_visible = style & WS_VISIBLE;
  // The system's own minimized state is replaced by this class's: the style bit goes, and a plain
  // show becomes the minimize command that activates or doesn't, as the caller asked.
  if (style & WS_MINIMIZE) {  // made so by the system
    SetWindowStyle(m_hWnd, style & ~DWORD{WS_MINIMIZE});
    if (command == SW_SHOW) command = SW_MINIMIZE;
    if (command == SW_SHOWNA) command = SW_SHOWMINNOACTIVE;
  }
  // An icon that was maximized before returns to that state. The flag is used up here, so a later
  // restore gives the normal size.
  if (command == SW_RESTORE && minimized_ && icon_placement_.flags & WPF_RESTORETOMAXIMIZED) {
    icon_placement_.flags &= ~UINT{WPF_RESTORETOMAXIMIZED};
    command = SW_SHOWMAXIMIZED;
  }
  // Set only on the way into the maximized state; a repeated command on a maximized window leaves
  // the earlier answer alone.
  if (command == SW_SHOWMAXIMIZED && !IsZoomed()) maximized_from_icon_ = minimized_;

  // Showing an icon keeps it an icon. EndIconDrag relies on this when it shows the hidden icon
  // again with SW_SHOW.
  const bool to_icon = IsMinimizing(command) || (minimized_ && (command == SW_SHOW || command == SW_SHOWNA));
  const std::optional<POINT> icon_place = to_icon ? FindIconPlace() : std::nullopt;
  if (to_icon && !icon_place) {  // nowhere to put it: the window stays as it is, but not out of sight
    if (!was_visible) CWnd::ShowWindow(SW_SHOWNOACTIVATE);
    return was_visible;
  }
  // Comes before the change of state, because AnimationTarget reads the normal position from
  // icon_placement_, which TurnIntoWindow empties.
  if (was_visible &&
      (IsMinimizing(command) || command == SW_SHOWNORMAL || command == SW_RESTORE || command == SW_SHOWMAXIMIZED))
    AnimateCaption(*this, [&] { return AnimationTarget(command, icon_place); });

  // The styles and child windows are exchanged while the frame is out of sight. SW_HIDE itself is
  // left to the branches below.
  if (was_visible && command != SW_HIDE) CWnd::ShowWindow(SW_HIDE);
  if (to_icon)
    TurnIntoIcon(command, *icon_place);
  else if (minimized_ && command != SW_HIDE)
    TurnIntoWindow(command);
  else
    CWnd::ShowWindow(command);
  if (command != SW_HIDE) RenewFocus();
  return was_visible;
}

void XMDIChildWnd::ActivateFrame(int command) {
  const bool was_visible = GetStyle() & WS_VISIBLE;
  const CMDIFrameWnd* frame = GetMDIFrame();
  bool zoomed = false;
  // Without a command, a window opens maximized if the active one is maximized, or if it is an
  // icon that was maximized before.
  if (command == -1 && ((frame && frame->MDIGetActive(&zoomed) && zoomed) ||
                        (minimized_ && icon_placement_.flags & WPF_RESTORETOMAXIMIZED)))
    command = SW_SHOWMAXIMIZED;
  if (!was_visible)
    ShowFrame(command == -1 ? int{SW_SHOW} : command);
  else if (minimized_)
    ShowFrame(command == -1 ? int{SW_RESTORE} : command);
  else if (command == SW_HIDE)
    ShowFrame(SW_HIDE);
  if (GetStyle() & WS_VISIBLE) {
    BringWindowToTop(m_hWnd);
    if (const HWND popup = GetLastActivePopup(m_hWnd); popup != m_hWnd) BringWindowToTop(popup);
  }
  VisibilityChanged(was_visible);
}

// The frame is hidden. Afterwards it has the size of an icon.
void XMDIChildWnd::TurnIntoIcon(int command, POINT place) {
  const bool was_minimized = minimized_;
  // An icon that is merely shown again skips this block; otherwise the icon's own size and style
  // would be saved as the window's.
  if (!was_minimized) {
    CWnd::GetWindowPlacement(&icon_placement_);
    icon_placement_.flags = IsZoomed() ? WPF_RESTORETOMAXIMIZED : 0;
    // The style bit is tested and not IsWindowVisible, which would be false for each child since
    // the frame is already hidden.
    for (HWND child = GetTopWindow(); child; child = ::GetWindow(child, GW_HWNDNEXT))
      if (GetWindowStyle(child) & WS_VISIBLE) hidden_windows_.push_back(child);
    for (HWND child : hidden_windows_) ::ShowWindow(child, SW_HIDE);
    constexpr DWORD kKept = WS_VISIBLE | WS_DISABLED;
    saved_style_ = SetWindowStyle(m_hWnd, (GetStyle() & kKept) | WS_CHILD | WS_CLIPSIBLINGS);
    saved_ex_style_ = SetWindowExStyle(m_hWnd, GetExStyle() & ~DWORD{WS_EX_TRANSPARENT});
    minimized_ = true;
    // Without a title window there is no icon: the frame turns back at once, with the styles and
    // children just saved.
    if (!title_.Create()) return TurnIntoWindow(SW_RESTORE);
  }
  icon_placement_.ptMinPosition = place;
  icon_placement_.flags |= WPF_SETMINPOSITION;

  const SIZE box = GetIconBoxSize();
  RECT icon{place.x, place.y, place.x + box.cx, place.y + box.cy};
  // Only the first icon is moved into view. If that shifts it, WM_MOVE writes the real place back
  // to icon_placement_.
  if (!std::exchange(icon_rect_fitted_, true)) FitRect(icon, true);
  WINDOWPLACEMENT shown = icon_placement_;
  // For the system the icon is an ordinary window, so its box goes in as the normal position. A
  // place of (10, 300) and a box of 70 by 60 give (10, 300, 80, 360).
  shown.rcNormalPosition = icon;
  shown.showCmd = command == SW_SHOWMINNOACTIVE || command == SW_SHOWNA ? SW_SHOWNOACTIVATE : SW_SHOWNORMAL;
  CWnd::SetWindowPlacement(shown);
  title_.Reposition();
  if (!was_minimized && command == SW_MINIMIZE) GetClient()->LeaveActiveChild();
}

void XMDIChildWnd::TurnIntoWindow(int command) {
  // Cleared first, so that the messages sent below get the normal handling and WM_MOVE no longer
  // changes the icon's place.
  minimized_ = false;
  title_.DestroyWindow();
  SetWindowStyle(m_hWnd, saved_style_ & ~DWORD{WS_VISIBLE});
  SetWindowExStyle(m_hWnd, saved_ex_style_);
  // A child may have been destroyed while the frame was an icon, hence IsWindow.
  for (HWND child : std::exchange(hidden_windows_, {}))
    if (IsWindow(child)) ::ShowWindow(child, SW_SHOWNA);
  chosen_icon_place_.reset();
  WINDOWPLACEMENT placement = std::exchange(icon_placement_, {});
  placement.showCmd = UINT(command);
  // A maximized window leaves the fitting for the first time that its normal rectangle is used.
  if (command != SW_SHOWMAXIMIZED && !std::exchange(normal_rect_fitted_, true))
    FitRect(placement.rcNormalPosition, false);
  CWnd::SetWindowPlacement(placement);
}

// The view takes the focus to where it belongs in the new state.
void XMDIChildWnd::RenewFocus() {
  CView* view = GetActiveView();
  // Only the topmost child may renew the focus; another one would take it from the window in use.
  if (!view || GetWindow(GW_HWNDFIRST) != m_hWnd) return;
  SetActiveView(nullptr);
  SetActiveView(view);
}

bool XMDIChildWnd::IsViewShown(HWND window) const {
  if (!minimized_ || !IsWindowVisible()) return ::IsWindowVisible(window);
  // Climbs from the window to the frame. The list is searched before the style, since a window in
  // it has been hidden and has lost WS_VISIBLE. A view with that bit inside a listed splitter
  // therefore counts as shown.
  for (; window && window != m_hWnd; window = ::GetParent(window)) {
    if (std::ranges::find(hidden_windows_, window) != hidden_windows_.end()) return true;
    if (!(GetWindowStyle(window) & WS_VISIBLE)) return false;
  }
  return false;
}

void XMDIChildWnd::ShowPart(HWND part, bool show) {
  auto* const frame = FromHandle<XMDIChildWnd>(::GetParent(part));
  if (!frame || !frame->minimized_) {
    ::ShowWindow(part, show ? SW_SHOWNA : SW_HIDE);
    return;
  }
  // Erasing first keeps a part from being listed twice when it is shown repeatedly.
  std::erase(frame->hidden_windows_, part);
  if (show) frame->hidden_windows_.push_back(part);
}

// ---- Messages

LRESULT XMDIChildWnd::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (!minimized_) return CMDIChildWnd::WindowProc(message, wparam, lparam);
  // The casts to short keep the sign: 0xFFFB is -5, as happens when a captured mouse is left of
  // the icon.
  const POINT at{short(LOWORD(lparam)), short(HIWORD(lparam))};
  switch (message) {
    // Each move of the icon ends up here, so its stored place follows. It also drops the chosen
    // place, which FitIcon has to set again afterwards.
    case WM_MOVE:
      chosen_icon_place_.reset();
      icon_placement_.ptMinPosition = at;
      icon_placement_.flags |= WPF_SETMINPOSITION;
      break;
    case WM_SIZE:
      wparam = SIZE_MINIMIZED;
      break;
    case WM_PAINT:
      PaintIcon();
      return 0;
    case WM_ENABLE:
    case WM_NCACTIVATE:
    case WM_WINDOWPOSCHANGED: {
      // The base class goes first, so that the title follows the icon's new position or state.
      const LRESULT result = CMDIChildWnd::WindowProc(message, wparam, lparam);
      title_.Reposition();
      return result;
    }
    case WM_LBUTTONDOWN:
    case WM_MOUSEMOVE:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
    case WM_CAPTURECHANGED:
      if (OnIconMouse(message, wparam, at)) return 0;
  }
  return CMDIChildWnd::WindowProc(message, wparam, lparam);
}

bool XMDIChildWnd::OnEraseBkgnd(HDC dc) {
  if (!minimized_) return CMDIChildWnd::OnEraseBkgnd(dc);
  EraseIconBackground(dc);
  return true;
}

void XMDIChildWnd::EraseIconBackground(HDC dc) {
  RECT area;
  if (GetClipBox(dc, &area)) FillRect(dc, area, GetSysColorBrush(COLOR_APPWORKSPACE));
}

void XMDIChildWnd::PaintIcon() {
  // Needed even if there is no icon to draw: it validates the area, and without that WM_PAINT
  // would keep coming.
  CPaintDC dc(m_hWnd);
  const RECT area = GetClientRect();
  const int width = GetSystemMetrics(SM_CXICON), height = GetSystemMetrics(SM_CYICON);
  if (const auto icon = reinterpret_cast<HICON>(SendMessage(WM_GETICON)))
    DrawIcon(dc, (area.right - width) / 2, (area.bottom - height) / 2, icon, width, height);
}

LRESULT XMDIChildWnd::OnSetText(WPARAM, LPARAM) {
  // The new text has to be stored before the title is laid out for it.
  const LRESULT result = Default();
  if (minimized_) title_.Reposition();
  return result;
}

LRESULT XMDIChildWnd::DoContextMenu(HWND, POINT) { return Default(); }

void XMDIChildWnd::OnSysCommand(UINT command, LPARAM lparam) {
  const UINT what = SystemCommandOf(command);
  // Only an icon is asked; if it answers 0 it stays closed, and Maximize opens its menu instead.
  const bool may_open = !minimized_ || SendMessage(WM_QUERYOPEN);
  switch (what) {
    case SC_MINIMIZE:
      ShowFrame(SW_MINIMIZE);
      return;
    case SC_RESTORE:
      if (may_open) ShowFrame(SW_RESTORE);
      return;
    case SC_MAXIMIZE:
      if (may_open)
        ShowFrame(SW_SHOWMAXIMIZED);
      else
        TrackIconMenu();
      return;
  }
  if (!minimized_)
    CMDIChildWnd::OnSysCommand(command, lparam);
  else if (what == SC_MOVE)
    StartKeyboardMove();
  else if (what == SC_MOUSEMENU || what == SC_KEYMENU)
    TrackIconMenu();
  else if (what != SC_SIZE)
    CMDIChildWnd::OnSysCommand(command, lparam);
}

LRESULT XMDIChildWnd::OnHoverQuery(WPARAM passed_on, LPARAM lparam) {
  KitQuery& query = *reinterpret_cast<KitQuery*>(lparam);
  if (!IsKeyboardMove()) {
    if (query.select)
      ::SendMessage(GetParent(), WM_MDIACTIVATE, m_hWnd);
    else if (!passed_on && title_.m_hWnd)
      title_.SendMessage(wm::kHoverQuery, true, lparam);
  }
  query.area = GetClientRect();
  return kTakesPart;
}

LRESULT XMDIChildWnd::OnClickQuery(WPARAM, LPARAM lparam) {
  // Lets the release of the button open the window when a single click is enough. It isn't armed
  // during a keyboard move, where the click only puts the icon down.
  if (!IsKeyboardMove()) click_armed_ = true;
  reinterpret_cast<KitQuery*>(lparam)->area = GetClientRect();
  return kTakesPart;
}

}  // namespace uikit
