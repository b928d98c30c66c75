// What happens to a message that a window doesn't handle itself.
#include <algorithm>

#include "platform/window/key_flags.h"
#include "platform/window/window_tree.h"

namespace {

// Gives the standard answer to a message that a window passes on. DefWindowProc sorts by message:
// frame and system commands go to the frame's functions, text, icon, erasing and colours to
// helpers here, and the rest to DefaultInput, which returns 0 for what it doesn't know. Help,
// context menus and mouse activation climb from child to parent until a window handles them or a
// top-level one is reached. The helpers copy what they need while they have a Tree and send, draw
// or call the display after it is gone.
POINT PointOf(LPARAM lparam) {
  return {std::int16_t(LOWORD(std::uintptr_t(lparam))), std::int16_t(HIWORD(std::uintptr_t(lparam)))};
}

bool IsChildStyle(HWND window) { return GetWindowStyle(window) & WS_CHILD; }

LRESULT SetText(HWND window, const char* text) {
  bool top;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return false;
    w->text = text ? text : "";
    // The display learns the title only of a top-level window that has been shown before; until
    // then the text is just stored.
    top = w->IsTop() && w->shown_before;
  }
  if (top) Display().SetTitle(window, text ? text : "");
  // WS_CAPTION is two bits, so both must be compared. Such a child draws its own caption, which
  // now has to show the new text.
  if (IsChildStyle(window) && (GetWindowStyle(window) & WS_CAPTION) == WS_CAPTION)
    RedrawWindow(window, nullptr, RDW_FRAME);
  return true;
}

LRESULT GetText(HWND window, std::size_t size, char* out) {
  Tree tree;
  Window* w = tree[window];
  if (!w || !size) return 0;
  // The size counts the final null: with size 5, "Window" gives "Wind" and returns 4. Size 0 has
  // returned above, so the subtraction can't wrap.
  const std::size_t count = std::min(size - 1, w->text.size());
  w->text.copy(out, count);
  out[count] = 0;
  return LRESULT(count);
}

LRESULT TextLength(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w ? LRESULT(w->text.size()) : 0;
}

LRESULT Erase(HWND window, HDC dc) {
  HBRUSH brush;
  {
    Tree tree;
    Window* w = tree[window];
    brush = w ? w->kind->background : nullptr;
  }
  // False tells the sender that the background was not erased.
  if (!brush) return false;
  RECT area;
  if (GetClipBox(dc, &area)) FillRect(dc, area, brush);
  return true;
}

LRESULT SetRedraw(HWND window, bool on) {
  Layout layout(window);
  if (!layout.window) return 0;
  layout.window->no_redraw = !on;
  layout.window->queue->WantPaint();
  return 0;
}

LRESULT GetIcon(HWND window) {
  Tree tree;
  Window* w = tree[window];
  // A window without an icon of its own shows that of its class.
  return !w ? 0 : LRESULT(w->icon ? w->icon : w->kind->icon);
}

LRESULT SetIcon(HWND window, HICON icon) {
  HICON before;
  bool top;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return 0;
    // What is returned is the window's own earlier icon, so it is 0 if only the class had one.
    before = std::exchange(w->icon, icon);
    top = w->IsTop() && w->shown_before;
  }
  // The display shows the icon of a top-level window; in other windows it is part of the caption
  // drawn with the frame.
  if (top)
    Display().SetIcon(window, icon);
  else
    RedrawWindow(window, nullptr, RDW_FRAME);
  return LRESULT(before);
}

// Background and text of controls, unless the parent chose them.
LRESULT ControlColors(HDC dc, bool field) {
  // The colours set in the device context match the brush returned, so text drawn on the filled
  // background doesn't stand out in boxes.
  SetTextColor(dc, GetSysColor(field ? COLOR_WINDOWTEXT : COLOR_BTNTEXT));
  SetBkColor(dc, GetSysColor(field ? COLOR_WINDOW : COLOR_BTNFACE));
  return LRESULT(GetSysColorBrush(field ? COLOR_WINDOW : COLOR_BTNFACE));
}

// Alt and F10 open the menu when they come up alone.
thread_local bool is_menu_key_alone = false;

// Each system key that goes down sets or clears the flag, and a system key that comes up opens the
// menu only if it is still set. Alt, then F, then both up: F clears the flag, so Alt's release
// does nothing.
LRESULT SystemKey(HWND window, UINT message, WPARAM key, LPARAM lparam) {
  if (message == WM_SYSKEYDOWN) {
    // The command is posted, so the window closes only after this key message has been dealt with.
    if (key == VK_F4 && GetKeyState(VK_MENU) < 0) PostMessage(GetTopLevelWindow(window), WM_SYSCOMMAND, SC_CLOSE);
    if (key == VK_F10 && GetKeyState(VK_SHIFT) < 0) {
      // Otherwise the release of F10 could open the menu bar as well.
      is_menu_key_alone = false;
      SendMessage(window, WM_CONTEXTMENU, window, -1);
      return 0;
    }
    const UINT flags = HIWORD(lparam);
    // A repeated key clears the flag, so holding Alt down for long doesn't open the menu. F10
    // together with Alt doesn't count either.
    is_menu_key_alone = (key == VK_MENU || (key == VK_F10 && !(flags & KF_ALTDOWN))) && !(flags & KF_REPEAT);
  } else if (message == WM_SYSCHAR) {
    if (key != VK_RETURN) SendMessage(GetTopLevelWindow(window), WM_SYSCOMMAND, SC_KEYMENU, LPARAM(key));
  } else if (std::exchange(is_menu_key_alone, false) && (key == VK_MENU || key == VK_F10)) {
    SendMessage(GetTopLevelWindow(window), WM_SYSCOMMAND, SC_KEYMENU);
  }
  return 0;
}

// The mouse and the keyboard.
LRESULT DefaultInput(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_SETCURSOR:
      return DefaultCursor(window, HWND(wparam), lparam);
    case WM_MOUSEACTIVATE:
      return IsChildStyle(window) ? SendMessage(GetParent(window), message, wparam, lparam) : LRESULT(MA_ACTIVATE);
    case WM_RBUTTONUP: {
      // The button message has client coordinates, but WM_CONTEXTMENU carries screen coordinates.
      const POINT at = ClientToScreen(window, PointOf(lparam));
      SendMessage(window, WM_CONTEXTMENU, window, MAKELPARAM(at.x, at.y));
      return 0;
    }
    case WM_KEYDOWN:
      if (wparam == VK_F1) SendMessage(window, WM_HELP);
      return 0;
    case WM_KEYUP:
      // A position of -1 says that the menu was asked for by keyboard.
      if (wparam == VK_APPS) SendMessage(window, WM_CONTEXTMENU, window, -1);
      return 0;
    case WM_HELP:
    case WM_CONTEXTMENU:
      // The parameters stay the same on the way up, so a parent still learns which window was
      // meant.
      return IsChildStyle(window) ? SendMessage(GetParent(window), message, wparam, lparam) : 0;
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
    case WM_SYSCHAR:
      return SystemKey(window, message, wparam, lparam);
    case WM_CANCELMODE:
      CancelMenus();
      if (GetCapture() == window) ReleaseCapture();
      return 0;
  }
  return 0;
}

}  // namespace

void MenuKeyUsed() {
  // Without this, letting go of the Alt key that served another purpose would open the menu.
  is_menu_key_alone = false;
  LeaveMenuBar();
}

LRESULT DefWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_NCCREATE:
    case WM_NCPAINT:
    case WM_NCHITTEST:
    case WM_NCACTIVATE:
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONDBLCLK:
      return DefaultFrame(window, message, wparam, lparam);
    case WM_SYSCOMMAND:
      return DefaultSysCommand(window, wparam, lparam);
    case WM_CLOSE:
      DestroyWindow(window);
      return 0;
    case WM_QUERYOPEN:
    case WM_QUERYENDSESSION:
      return true;

    case WM_SETTEXT:
      return SetText(window, reinterpret_cast<const char*>(lparam));
    case WM_GETTEXT:
      return GetText(window, wparam, reinterpret_cast<char*>(lparam));
    case WM_GETTEXTLENGTH:
      return TextLength(window);
    case WM_GETICON:
    case WM_QUERYDRAGICON:
      return GetIcon(window);
    case WM_SETICON:
      return SetIcon(window, reinterpret_cast<HICON>(lparam));

    case WM_WINDOWPOSCHANGED:
      PositionChanged(window, *reinterpret_cast<const WINDOWPOS*>(lparam));
      return 0;
    case WM_PAINT: {
      PAINTSTRUCT paint;
      // The empty paint marks the area as painted; without it WM_PAINT would keep coming.
      BeginPaint(window, &paint);
      EndPaint(window, paint);
      return 0;
    }
    case WM_ERASEBKGND:
    case WM_ICONERASEBKGND:
      return Erase(window, reinterpret_cast<HDC>(wparam));
    case WM_SETREDRAW:
      return SetRedraw(window, wparam);
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
      return ControlColors(reinterpret_cast<HDC>(wparam), true);
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC:
      return ControlColors(reinterpret_cast<HDC>(wparam), false);
  }
  return DefaultInput(window, message, wparam, lparam);
}
