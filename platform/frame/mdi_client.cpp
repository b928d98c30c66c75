/*
 * Manages the document windows inside an MDI frame: which one is active, and how they are stacked,
 * listed and arranged. The state lives in the client window's user data from WM_NCCREATE to
 * WM_NCDESTROY, where the default procedures of the frame and the children look it up.
 * WM_MDIACTIVATE to the client only raises a child; the system's WM_CHILDACTIVATE then reaches
 * DefMdiChildProc, which calls Activate to change the state and notify both children. Handlers can
 * run in the middle of this, so Activate checks its handles again between steps.
 */
#include "platform/frame/mdi_client.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "platform/base/resources.h"
#include "platform/frame/strings.h"
#include "platform/window/system_commands.h"

namespace {

constexpr const char* kClass = "MDICLIENT";
constexpr UINT kStay = SWP_NOMOVE | SWP_NOSIZE;

// The state behind one client window; the window's user data.
class MdiClient {
 public:
  MdiClient(HWND window, HWND frame) : window_(window), frame_(frame), title_(GetWindowText(frame)) {}
  static MdiClient* Of(HWND client) {
    // Other windows may keep something else in their user data, so the class name is checked
    // before the cast.
    return GetClassName(client) == kClass ? static_cast<MdiClient*>(GetWindowUserData(client)) : nullptr;
  }

  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam);

  HWND Active() const { return active_; }
  void Activate(HWND child);
  void Removed(HWND child);  // it goes, or has gone
  void StateChanged();       // a child was zoomed or restored, or has another title
  void SetTitle(const std::string& title) {
    title_ = title;
    StateChanged();
  }
  void ListChildren(HMENU popup);
  // Counting is enough because Removed closes gaps: three children hold 0xFF00 to 0xFF02, so the
  // next gets 0xFF03.
  unsigned NextId() const { return kFirstMdiChild + unsigned(ChildrenById().size()); }

 private:
  bool IsMember(HWND child) const { return IsWindow(child) && GetWindowExStyle(child) & WS_EX_MDICHILD; }
  // This reads the child's own style bit, so it counts as shown even while the frame is hidden.
  bool IsShown(HWND child) const { return GetWindowStyle(child) & WS_VISIBLE; }
  std::vector<HWND> Children() const;  // front first
  std::vector<HWND> ChildrenById() const;
  void Next(HWND after, bool backwards);
  std::vector<HWND> ToArrange(UINT flags);
  void Cascade(UINT flags);
  void Tile(UINT flags);
  HMENU SetMenus(HMENU menu, HMENU window_menu);

  // joined_ is the zoomed child last given to the frame's menu bar, or 0; StateChanged compares
  // with it to act only on a change.
  HWND window_, frame_, active_ = 0, joined_ = 0;
  std::string title_;  // of the frame, without the child's
  HMENU window_menu_ = nullptr;
};

std::vector<HWND> MdiClient::Children() const {
  std::vector<HWND> children;
  for (HWND child = GetTopWindow(window_); child; child = GetWindow(child, GW_HWNDNEXT))
    if (IsMember(child)) children.push_back(child);
  return children;
}

std::vector<HWND> MdiClient::ChildrenById() const {
  std::vector<HWND> children = Children();
  std::ranges::sort(children, {}, GetDlgCtrlID);
  return children;
}

void MdiClient::Activate(HWND child) {
  if (child == active_) return StateChanged();
  // The new child is stored before the messages go out, so a handler that asks for the active
  // child already gets it.
  const HWND loser = std::exchange(active_, child);
  if (IsWindow(loser)) {
    SendMessage(loser, WM_NCACTIVATE, false);
    SendMessage(loser, WM_MDIACTIVATE, loser, child);
  }
  // The loser's handler may have activated yet another child; that inner call has then done the
  // rest.
  if (active_ != child) return;
  if (IsWindow(loser) && IsZoomed(loser) && IsWindow(child) && IsShown(child)) {
    // If the old child was maximized, the new one is too.
    if (!IsZoomed(child)) SendMessage(window_, WM_MDIMAXIMIZE, child);
    // The loser is restored without activation, or it could take the activation back.
    if (IsShown(loser)) ShowWindow(loser, SW_SHOWNOACTIVATE);
  }
  if (IsWindow(child) && active_ == child) {
    SetWindowPos(child, HWND_TOP, 0, 0, 0, 0, kStay | SWP_NOACTIVATE);
    SendMessage(child, WM_NCACTIVATE, GetActiveWindow() == GetTopLevelWindow(frame_));
    SendMessage(child, WM_MDIACTIVATE, loser, child);
    // The focus moves only from nowhere, the frame, the client or another child; in an edit box of
    // a control bar, for example, it stays.
    const HWND focus = GetFocus();
    const bool lost = !focus || focus == frame_ || focus == window_ || IsChild(window_, focus);
    if (IsShown(child) && lost && !IsChild(child, focus)) SetFocus(child);
  }
  StateChanged();
}

void MdiClient::Next(HWND after, bool backwards) {
  std::vector<HWND> children = Children();
  // The window to go on from stays in the list even if it is hidden or disabled, since it marks
  // the place.
  std::erase_if(children, [&](HWND child) { return child != after && (!IsShown(child) || !IsWindowEnabled(child)); });
  const auto found = std::ranges::find(children, after);
  if (children.size() < 2 || found == children.end()) return;
  // With A B C from front to back, going forward activates B and sends A to the bottom, giving B C
  // A, so repeating it visits all three. Going backwards from there takes the rearmost, A, and
  // gives A B C again.
  const HWND next = backwards                     ? children.back() == after ? *(found - 1) : children.back()
                                        : found + 1 == children.end() ? children.front()
                                                  : *(found + 1);
  SendMessage(window_, WM_MDIACTIVATE, next);
  if (!backwards) SetWindowPos(after, HWND_BOTTOM, 0, 0, 0, 0, kStay | SWP_NOACTIVATE);
}

// The window still exists here, so as the loser it can get its WM_MDIACTIVATE and hand on its
// zoomed state. A child closed with WM_MDIDESTROY comes here a second time at WM_DESTROY; if it is
// no longer active by then, only the ids are set again.
void MdiClient::Removed(HWND child) {
  if (active_ == child) {
    const std::vector<HWND> children = Children();
    const auto next = std::ranges::find_if(
        children, [&](HWND other) { return other != child && IsShown(other) && IsWindowEnabled(other); });
    if (next != children.end()) {
      SendMessage(window_, WM_MDIACTIVATE, *next);
    } else {
      Activate(0);
      SetFocus(frame_);
    }
  }
  // Ids stay without gaps, so the window menu shows 1, 2, 3.
  unsigned id = kFirstMdiChild;
  for (HWND other : ChildrenById())
    if (other != child) SetDlgCtrlID(other, id++);
}

void MdiClient::StateChanged() {
  const HWND zoomed = IsWindow(active_) && IsZoomed(active_) && IsShown(active_) ? active_ : 0;
  // The menu bar and the edge change only when another child, or none, is joined; the title below
  // can change on any call.
  if (std::exchange(joined_, zoomed) != zoomed) {
    SetMenuBarChild(frame_, zoomed);
    // One edge is enough.
    const DWORD style = GetWindowExStyle(window_);
    SetWindowExStyle(window_, zoomed ? style & ~DWORD{WS_EX_CLIENTEDGE} : style | WS_EX_CLIENTEDGE);
    SetWindowPos(window_, 0, 0, 0, 0, 0, kStay | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
  }
  const std::string child = zoomed ? GetWindowText(zoomed) : std::string();
  const std::string title = child.empty() ? title_ : title_ + " - [" + child + "]";
  // This goes straight to DefWindowProc: through the frame's own procedure the text would reach
  // SetTitle, which would keep "Reader - [Inbox]" as the frame's name and call this again.
  if (GetWindowText(frame_) != title) DefWindowProc(frame_, WM_SETTEXT, 0, LPARAM(title.c_str()));
}

// ---- The window menu

HMENU MdiClient::SetMenus(HMENU menu, HMENU window_menu) {
  const HMENU before = GetMenu(frame_);
  // A null argument leaves that menu as it is, so CreateMdiClient can set the popup alone.
  if (window_menu) window_menu_ = window_menu;
  if (menu && menu != before) SetMenu(frame_, menu);
  return before;
}

void MdiClient::ListChildren(HMENU popup) {
  if (!window_menu_ || popup != window_menu_) return;
  // The entries of the last opening are taken off from the bottom. A separator has id 0 and goes
  // only if entries followed it, so one of the program's own at the end stays.
  bool listed = false;
  const auto last = [&] { return GetMenuItemID(popup, GetMenuItemCount(popup) - 1); };
  for (; last() >= kFirstMdiChild && last() <= kMoreMdiChildren; listed = true)
    RemoveMenu(popup, unsigned(GetMenuItemCount(popup) - 1), MF_BYPOSITION);
  if (listed && !last()) RemoveMenu(popup, unsigned(GetMenuItemCount(popup) - 1), MF_BYPOSITION);
  std::vector<HWND> children = ChildrenById();
  constexpr size_t kListed = kMoreMdiChildren - kFirstMdiChild;
  const auto active = std::ranges::find(children, active_);
  // Nine children fit in the list. If the twelfth, 0xFF0B, is active, it swaps ids with the ninth,
  // 0xFF08, and the children are sorted anew. The swap remains after the menu closes.
  if (active - children.begin() >= std::ptrdiff_t(kListed) && active != children.end()) {
    const unsigned id = GetDlgCtrlID(active_);  // the active one is always in the list
    SetDlgCtrlID(active_, GetDlgCtrlID(children[kListed - 1]));
    SetDlgCtrlID(children[kListed - 1], id);
    children = ChildrenById();
  }
  if (!children.empty() && GetMenuItemCount(popup)) AppendMenu(popup, MF_SEPARATOR);
  for (size_t i = 0; i < std::min(children.size(), kListed); i++) {
    std::string title;
    // A doubled & shows as one, while a single one would mark an access key: R&D becomes R&&D.
    for (char c : GetWindowText(children[i])) title += c == '&' ? std::string("&&") : std::string(1, c);
    AppendMenu(popup, children[i] == active_ ? MF_CHECKED : MF_STRING, GetDlgCtrlID(children[i]),
               "&" + std::to_string(i + 1) + " " + title);
  }
  if (children.size() > kListed) AppendMenu(popup, MF_STRING, kMoreMdiChildren, LoadString(text::kMoreWindows));
}

// ---- Arranging

std::vector<HWND> MdiClient::ToArrange(UINT flags) {
  if (IsWindow(active_) && IsZoomed(active_)) ShowWindow(active_, SW_RESTORE);
  std::vector<HWND> children = Children();
  std::erase_if(children, [&](HWND child) {
    return !IsShown(child) || IsIconic(child) || (flags & MDITILE_SKIPDISABLED && !IsWindowEnabled(child));
  });
  return children;
}

void MdiClient::Cascade(UINT flags) {
  std::vector<HWND> children = ToArrange(flags);
  const RECT area = GetClientRect(window_);
  const int step = GetSystemMetrics(SM_CYCAPTION) + GetSystemMetrics(SM_CYFRAME);
  // The windows are two thirds high, so the offsets stay within the other third: a height of 600
  // and a step of 25 give 8 rows, the last at 175 and ending at 575. The minimum of 1 keeps the
  // remainder below from dividing by zero.
  const int rows = std::max(Height(area) / 3 / step, 1);  // until it starts again at the corner
  std::vector<WINDOWPOS> moves;
  int number = 0;
  // The rearmost window is placed first, so a nearer one lies further down and right and leaves
  // the caption behind it in view.
  for (auto child = children.rbegin(); child != children.rend(); ++child, ++number) {
    const int at = number % rows * step;
    moves.push_back({*child, 0, at, at, Width(area) * 2 / 3, Height(area) * 2 / 3, SWP_NOZORDER | SWP_NOACTIVATE});
  }
  SetWindowPositions(moves);
}

void MdiClient::Tile(UINT flags) {
  const std::vector<HWND> children = ToArrange(flags);
  const int count = int(children.size());
  if (!count) return;
  const RECT area = GetClientRect(window_);
  // Tiles in a grid that is as square as possible: columns, or rows with MDITILE_HORIZONTAL. The last ones may hold one
  // more.
  const bool in_rows = flags & MDITILE_HORIZONTAL;
  // For 7 windows the root gives 2, so there are 3 groups of 2 with 1 left over; larger is 3 - 1 =
  // 2, and group 2, the last, gets 3 windows.
  const int in_group = int(std::sqrt(count)), groups = count / in_group, larger = groups - (count - groups * in_group);
  std::vector<WINDOWPOS> moves;
  int index = 0;
  for (int group = 0; group < groups; group++) {
    const int members = in_group + (group >= larger);
    for (int i = 0; i < members; i++, index++) {
      const int across = in_rows ? Height(area) : Width(area), along = in_rows ? Width(area) : Height(area);
      // Each end is computed like the next start, so rounding leaves no gaps: a width of 100 in 3
      // groups splits at 33 and 66.
      const int a = across * group / groups, a_end = across * (group + 1) / groups;
      const int b = along * i / members, b_end = along * (i + 1) / members;
      const RECT place = in_rows ? RECT{b, a, b_end, a_end} : RECT{a, b, a_end, b_end};
      moves.push_back({children[size_t(index)], 0, place.left, place.top, Width(place), Height(place),
                       SWP_NOZORDER | SWP_NOACTIVATE});
    }
  }
  SetWindowPositions(moves);
}

LRESULT MdiClient::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  const HWND child = HWND(wparam);
  switch (message) {
    case WM_MDIACTIVATE:
      // Without SWP_NOACTIVATE this makes the system send WM_CHILDACTIVATE, and Activate runs from
      // there.
      if (IsMember(child) && child != active_) SetWindowPos(child, HWND_TOP, 0, 0, 0, 0, kStay);
      return 0;
    case WM_MDIDESTROY:
      if (!IsMember(child)) return 0;
      Removed(child);
      DestroyWindow(child);
      return 0;
    case WM_MDIMAXIMIZE:
      if (IsMember(child)) ShowWindow(child, SW_SHOWMAXIMIZED);
      return 0;
    case WM_MDIRESTORE:
      if (IsMember(child)) ShowWindow(child, SW_SHOWNORMAL);
      return 0;
    case WM_MDINEXT:
      Next(child ? child : active_, lparam);
      return 0;
    case WM_MDICASCADE:
      Cascade(UINT(wparam));
      return true;
    case WM_MDITILE:
      Tile(UINT(wparam));
      return true;
    case WM_MDIICONARRANGE:
      return 0;
    case WM_MDIGETACTIVE:
      if (lparam) *reinterpret_cast<bool*>(lparam) = IsWindow(active_) && IsZoomed(active_);
      return active_;
    case WM_MDISETMENU:
      return LRESULT(SetMenus(reinterpret_cast<HMENU>(wparam), reinterpret_cast<HMENU>(lparam)));
    case WM_MDIREFRESHMENU:
      StateChanged();
      return LRESULT(GetMenu(frame_));
    case WM_SETFOCUS:
      if (IsWindow(active_) && IsShown(active_)) SetFocus(active_);
      return 0;
    case WM_SIZE:
      for (HWND zoomed : Children())
        if (IsZoomed(zoomed)) MoveWindow(zoomed, GetClientRect(window_));
      break;
  }
  return DefWindowProc(window_, message, wparam, lparam);
}

LRESULT ClientProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_NCCREATE) SetWindowUserData(window, new MdiClient(window, GetParent(window)));
  auto* client = static_cast<MdiClient*>(GetWindowUserData(window));
  if (!client) return DefWindowProc(window, message, wparam, lparam);
  const LRESULT result = client->Handle(message, wparam, lparam);
  // WM_NCDESTROY is the window's last message, so the state can go once Handle is done with it.
  if (message == WM_NCDESTROY) {
    SetWindowUserData(window, nullptr);
    delete client;
  }
  return result;
}

}  // namespace

HWND CreateMdiClient(HWND frame, unsigned id, HMENU window_menu) {
  RegisterClass({.name = kClass,
                 .procedure = ClientProc,
                 .cursor = LoadCursor(IDC_ARROW),
                 .background = GetSysColorBrush(COLOR_APPWORKSPACE)});
  const HWND client = CreateWindowEx({.class_name = kClass,
                                      .style = WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | WS_CLIPSIBLINGS,
                                      .ex_style = WS_EX_CLIENTEDGE,
                                      .parent = frame,
                                      .id = id});
  if (client && window_menu) SendMessage(client, WM_MDISETMENU, 0, LPARAM(window_menu));
  return client;
}

unsigned NextMdiChildId(HWND client) {
  const MdiClient* state = MdiClient::Of(client);
  return state ? state->NextId() : kFirstMdiChild;
}

LRESULT DefFrameProc(HWND frame, HWND client, UINT message, WPARAM wparam, LPARAM lparam, const WNDPROC& rest) {
  MdiClient* state = client ? MdiClient::Of(client) : nullptr;
  if (!state) return CallWindowProc(rest, frame, message, wparam, lparam);
  switch (message) {
    case WM_SYSCOMMAND:
      // Alt with the hyphen opens the active child's menu.
      if (SystemCommandOf(wparam) == SC_KEYMENU && lparam == '-' && IsWindow(state->Active()) &&
          !IsZoomed(state->Active())) {
        SendMessage(state->Active(), WM_SYSCOMMAND, SC_MOUSEMENU);
        return 0;
      }
      break;
    case WM_COMMAND:
      // lParam is 0 for menus and accelerators, but not for controls. Ids from 0xFF00 end here
      // even if no child has them, so the program's own menu commands must stay below.
      if (const unsigned id = LOWORD(wparam); !lparam && id >= kFirstMdiChild) {
        if (const HWND child = GetDlgItem(client, id)) SendMessage(client, WM_MDIACTIVATE, child);
        return 0;
      }
      break;
    case WM_SETTEXT:
      // SetTitle writes the window text itself, with a zoomed child's name added, so the message
      // must not go on to the next procedure.
      state->SetTitle(reinterpret_cast<const char*>(lparam));
      return true;
    case WM_SETFOCUS:
      SetFocus(client);
      return 0;
    case WM_NCACTIVATE:
      if (IsWindow(state->Active())) SendMessage(state->Active(), WM_NCACTIVATE, wparam);
      break;
    case WM_INITMENUPOPUP:
      state->ListChildren(reinterpret_cast<HMENU>(wparam));
      break;
  }
  return CallWindowProc(rest, frame, message, wparam, lparam);
}

LRESULT DefMdiChildProc(HWND child, UINT message, WPARAM wparam, LPARAM lparam, const WNDPROC& rest) {
  const HWND client = GetParent(child);
  MdiClient* state = MdiClient::Of(client);
  if (!state) return CallWindowProc(rest, child, message, wparam, lparam);
  switch (message) {
    case WM_CHILDACTIVATE:
      state->Activate(child);
      return 0;
    case WM_CLOSE:
      // Closing through the client lets the next child take over before this window is destroyed.
      SendMessage(client, WM_MDIDESTROY, child);
      return 0;
    case WM_SYSCOMMAND:
      switch (SystemCommandOf(wparam)) {
        case SC_NEXTWINDOW:
        case SC_PREVWINDOW:
          SendMessage(client, WM_MDINEXT, child, SystemCommandOf(wparam) == SC_PREVWINDOW);
          return 0;
        case SC_MOVE:
        case SC_SIZE:
          if (IsZoomed(child)) return 0;
      }
      break;
    case WM_MOUSEACTIVATE: {
      // The next procedure answers first, since the window can refuse the activation by its
      // answer.
      const LRESULT answer = CallWindowProc(rest, child, message, wparam, lparam);
      if (answer != MA_NOACTIVATE && answer != MA_NOACTIVATEANDEAT) SendMessage(client, WM_MDIACTIVATE, child);
      return answer;
    }
    case WM_SIZE:
    case WM_SETTEXT: {
      // The default handling comes first, so StateChanged reads the new state and text.
      const LRESULT answer = CallWindowProc(rest, child, message, wparam, lparam);
      if (state->Active() == child) state->StateChanged();
      return answer;
    }
    case WM_DESTROY:
      // This also catches a child that was destroyed without WM_MDIDESTROY.
      state->Removed(child);
      break;
  }
  return CallWindowProc(rest, child, message, wparam, lparam);
}

bool TranslateMdiKey(HWND client, const MSG& message) {
  if (message.message != WM_KEYDOWN || GetKeyState(VK_CONTROL) >= 0 || GetKeyState(VK_MENU) < 0) return false;
  const HWND active = HWND(SendMessage(client, WM_MDIGETACTIVE));
  if (!active) return false;
  const bool back = GetKeyState(VK_SHIFT) < 0;
  if (message.wParam == VK_F4 && !back) {
    // Ctrl+F4 counts as handled even if the child has no system menu and stays open.
    if (GetWindowStyle(active) & WS_SYSMENU) SendMessage(active, WM_SYSCOMMAND, SC_CLOSE);
    return true;
  }
  if (message.wParam != VK_F6 && message.wParam != VK_TAB) return false;
  // The command goes through the child's own procedure, which can act on it before DefMdiChildProc
  // turns it into WM_MDINEXT.
  SendMessage(active, WM_SYSCOMMAND, back ? SC_PREVWINDOW : SC_NEXTWINDOW);
  return true;
}
