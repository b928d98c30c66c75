// What the mouse does to a minimized document window: a click opens its menu, a double click the window, and it can be
// dragged to another place. While it is dragged the mouse carries its picture.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/menus/menu.h"
#include "platform/window/pictures.h"
#include "uikit/kit_query.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_client_wnd.h"

namespace uikit {

namespace {

// All icons share this state, since there is only one mouse.
struct {
  XMDIChildWnd* pressed = nullptr;  // the icon that has the capture
  POINT pressed_at;
  bool dragging = false;
  bool keyboard_move = false;  // since the menu's Move, until the next click
  DWORD menu_closed = 0;       // when and where a press closed an icon's menu
  POINT menu_closed_at{-1, -1};
} mouse;

// An icon's menu swallows the press that closes it, so that the second press of a double click would open the menu
// again.
bool IsSecondSinceMenu() {
  const POINT now = GetCursorPos(), first = std::exchange(mouse.menu_closed_at, {-1, -1});
  return int(GetMessageTime() - mouse.menu_closed) <= int(GetDoubleClickTime()) &&
         std::abs(now.x - first.x) <= GetSystemMetrics(SM_CXDOUBLECLK) / 2 &&
         std::abs(now.y - first.y) <= GetSystemMetrics(SM_CYDOUBLECLK) / 2;
}

}  // namespace

bool XMDIChildWnd::IsKeyboardMove() { return mouse.keyboard_move; }

bool XMDIChildWnd::OnIconMouse(UINT message, WPARAM keys, POINT at) {
  switch (message) {
    case WM_LBUTTONDOWN:
      if (IsSecondSinceMenu()) return OnIconMouse(WM_LBUTTONDBLCLK, keys, at);
      mouse.pressed = this;
      if (!mouse.keyboard_move) mouse.pressed_at = at;
      if (GetCapture() != m_hWnd) SetCapture();
      return true;
    case WM_MOUSEMOVE:
      return FollowIcon(keys, at);
    case WM_LBUTTONUP:
      LetIconGo(at);
      return true;
    case WM_LBUTTONDBLCLK:
      mouse.menu_closed_at = {-1, -1};
      SendMessage(WM_SYSCOMMAND, SC_RESTORE);
      return true;
    case WM_CAPTURECHANGED:
      if (mouse.pressed != this) return false;
      mouse.pressed = nullptr;  // something else came up
      mouse.keyboard_move = false;
      EndIconDrag();
  }
  return false;
}

bool XMDIChildWnd::FollowIcon(WPARAM keys, POINT at) {
  if (mouse.pressed != this) return false;
  if (mouse.dragging) {
    const RECT client = MapWindowRect(GetParent(), 0, ::GetClientRect(GetParent()));
    const POINT screen = GetCursorPos();
    const POINT inside{std::clamp(screen.x, client.left, client.right - 1),
                       std::clamp(screen.y, client.top, client.bottom - 1)};
    if (inside != screen) SetCursorPos(inside);
    return true;
  }
  if (!(keys & MK_LBUTTON) && !mouse.keyboard_move) return false;
  if (std::abs(at.x - mouse.pressed_at.x) > GetSystemMetrics(SM_CXDOUBLECLK) / 2 ||
      std::abs(at.y - mouse.pressed_at.y) > GetSystemMetrics(SM_CYDOUBLECLK) / 2)
    StartIconDrag();
  return true;
}

void XMDIChildWnd::StartIconDrag() {
  mouse.pressed = nullptr;  // hiding it takes the capture away
  ShowFrame(SW_HIDE);
  mouse.pressed = this;
  mouse.dragging = true;
  SetCapture();
  SetCursor(CreateDragCursor());
}

void XMDIChildWnd::EndIconDrag() {
  if (!std::exchange(mouse.dragging, false)) return;
  SetCursor(LoadCursor(IDC_ARROW));
  ShowFrame(SW_SHOW);
  UpdateWindow();
}

void XMDIChildWnd::LetIconGo(POINT at) {
  const bool was_pressed = std::exchange(mouse.pressed, nullptr) == this;
  const bool moved_by_key = std::exchange(mouse.keyboard_move, false);
  if (GetCapture() == m_hWnd) ReleaseCapture();
  if (!was_pressed) return;
  if (mouse.dragging) {
    const POINT middle = MapWindowPoint(m_hWnd, GetParent(), at);
    const SIZE box = GetIconBoxSize();
    const int left = middle.x - box.cx / 2, top = middle.y - box.cy / 2;
    RECT icon{left, top, left + box.cx, top + box.cy};
    FitRect(icon, true);  // its title stays in sight
    MoveWindow(icon);
    ForgetStoredIconPosition();
    EndIconDrag();
  } else if (mouse_options.single_click && std::exchange(click_armed_, false)) {
    SendMessage(WM_SYSCOMMAND, SC_RESTORE);
  } else if (!moved_by_key) {
    const POINT screen = ClientToScreen(at);
    SendMessage(WM_SYSCOMMAND, SC_MOUSEMENU, MAKELPARAM(screen.x, screen.y));
  }
}

// The icon follows the mouse without a button, or the arrow keys; a click or Enter lets it go, Escape takes it back.
void XMDIChildWnd::StartKeyboardMove() {
  constexpr int kStep = 8;
  const HWND window = m_hWnd;
  const RECT area = GetClientRect();
  mouse.keyboard_move = true;
  mouse.pressed = this;
  mouse.pressed_at = {area.right / 2, area.bottom / 2};
  SetCursorPos(ClientToScreen(mouse.pressed_at));
  SetCapture();
  SetCursor(LoadCursor(IDC_SIZEALL));
  const auto tell = [&](UINT message, int dx, int dy) {
    const POINT screen = GetCursorPos(), to{screen.x + dx, screen.y + dy}, at = ::ScreenToClient(window, to);
    if (dx || dy) SetCursorPos(to);
    ::SendMessage(window, message, 0, MAKELPARAM(at.x, at.y));
  };
  PumpMessagesUntil([&] { return !mouse.keyboard_move || !IsWindow(window); },
                    [&](const MSG& message) {
                      if (message.message != WM_KEYDOWN) return false;
                      const auto down = [&](int key) { return message.wParam == WPARAM(key); };
                      if (down(VK_ESCAPE))
                        ReleaseCapture();
                      else if (down(VK_RETURN))
                        tell(WM_LBUTTONUP, 0, 0);
                      else if (const int dx = down(VK_RIGHT) - down(VK_LEFT), dy = down(VK_DOWN) - down(VK_UP);
                               dx || dy)
                        tell(WM_MOUSEMOVE, dx * kStep, dy * kStep);
                      return true;
                    });
}

// ---- The icon's menu

// The window's own menu, as it suits an icon.
void XMDIChildWnd::TrackIconMenu() {
  const HMENU system = GetSystemMenu(m_hWnd), menu = CreatePopupMenu();
  for (int i = 0; i < GetMenuItemCount(system); i++) {
    const unsigned command = GetMenuItemID(system, i);
    UINT flags = GetMenuState(system, unsigned(i), MF_BYPOSITION);
    if (command == SC_SIZE || command == SC_MINIMIZE || command == SC_CLOSE) flags |= MF_GRAYED;
    if (command == SC_MAXIMIZE || command == SC_RESTORE || command == SC_MOVE) flags &= ~UINT{MF_GRAYED | MF_DISABLED};
    AppendMenu(menu, flags, command, GetMenuString(system, unsigned(i), MF_BYPOSITION));
  }
  const RECT icon = GetWindowRect();
  const SIZE size = GetPopupMenuSize(menu, GetParent());
  const int left = std::min(icon.left, MonitorFromRect(icon).area.right - size.cx);
  const int top = icon.top >= size.cy ? icon.top - size.cy : title_.GetWindowRect().bottom;
  TrackPopupMenu(menu, TPM_LEFTALIGN, {left, top}, GetParent());
  DestroyMenu(menu);
  if (GetKeyState(VK_LBUTTON) < 0) {
    mouse.menu_closed = GetMessageTime();
    mouse.menu_closed_at = GetCursorPos();
  }
}

HCURSOR XMDIChildWnd::CreateDragCursor() {
  const auto icon = reinterpret_cast<HICON>(SendMessage(WM_QUERYDRAGICON));
  return CreateIconCursor(icon ? icon : LoadIcon(picture::kApplicationIcon));
}

}  // namespace uikit
