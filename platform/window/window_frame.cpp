// What surrounds a window's client area: border, caption with its buttons, menu bar, client edge and scroll bars.
//
// The desktop decorates a top-level window that has a caption; of such a window only the menu bar, the client edge and
// the scroll bars are drawn here.
#include "platform/window/window_frame.h"

#include <algorithm>

#include "platform/menus/menu_bar.h"
#include "platform/window/bevel.h"
#include "platform/window/caption_button.h"
#include "platform/window/system_commands.h"
#include "platform/window/window_tree.h"

namespace {

// Measures, draws and hit-tests a window's frame and carries out its commands. Measure alone
// decides where the parts lie, cutting them off from the outside in; drawing, hit-testing and the
// client area all build on it, so what is seen and what is clicked agree. Its rectangles count
// from the window's top left corner. A click goes from HitTest's part through Press, mostly as
// WM_SYSCOMMAND, to DefaultSysCommand. The menu bar may be null, in which case no room is kept for
// it.
MenuBar* menus = nullptr;

// The mask is two bits, border and dialog frame; one of them alone makes no caption.
bool HasCaption(DWORD style) { return (style & WS_CAPTION) == WS_CAPTION; }
// An overlapped window counts as decorated even without a caption, a popup only with one, a child
// never.
bool IsDecorated(DWORD style) { return !(style & WS_CHILD) && (!(style & WS_POPUP) || HasCaption(style)); }
// A zoomed child lends its frame to the main window.
bool HasOwnFrame(DWORD style) { return !IsDecorated(style) && !(style & WS_CHILD && style & WS_MAXIMIZE); }

int BorderOf(DWORD style, DWORD ex_style) {
  if (!HasOwnFrame(style)) return 0;
  if (style & WS_THICKFRAME) return GetSystemMetrics(SM_CXFRAME);
  if (style & WS_DLGFRAME || ex_style & WS_EX_DLGMODALFRAME) return GetSystemMetrics(SM_CXDLGFRAME);
  return style & WS_BORDER ? GetSystemMetrics(SM_CXBORDER) : 0;
}

int CaptionHeight(DWORD style, DWORD ex_style) {
  if (!HasOwnFrame(style) || !HasCaption(style)) return 0;
  // A tool window's caption is 16 high instead of 20.
  return GetSystemMetrics(SM_CYCAPTION) - (ex_style & WS_EX_TOOLWINDOW ? 4 : 0);
}

int EdgeOf(DWORD ex_style) { return ex_style & WS_EX_CLIENTEDGE ? 2 : ex_style & WS_EX_STATICEDGE ? 1 : 0; }

// Cuts a strip off the top and leaves the remainder in from. If less than the height is left, the
// strip takes just that; height 0 gives an empty strip and changes nothing.
RECT TakeTop(RECT& from, int height) {
  RECT taken = from;
  from.top = taken.bottom = std::min(from.bottom, from.top + height);
  return taken;
}

// For a child of 200 by 100 with caption and vertical scroll bar: border 3 leaves (3, 3, 197, 97),
// the caption takes 3 to 23, the bar (181, 23, 197, 97), and the client area is (3, 23, 181, 97).
FrameParts Measure(DWORD style, DWORD ex_style, int width, int height, int menu) {
  FrameParts parts;
  parts.border = BorderOf(style, ex_style);
  RECT rest = InflateRect({0, 0, width, height}, -parts.border, -parts.border);
  parts.caption = TakeTop(rest, CaptionHeight(style, ex_style));
  parts.menu = TakeTop(rest, menu);
  parts.edge = rest;
  rest = InflateRect(rest, -EdgeOf(ex_style), -EdgeOf(ex_style));
  const int bar_width = GetSystemMetrics(SM_CXVSCROLL), bar_height = GetSystemMetrics(SM_CYHSCROLL);
  // A bar that would leave no room for the client area is left out, though its style bit is set.
  const bool down = style & WS_VSCROLL && Width(rest) > bar_width;
  const bool across = style & WS_HSCROLL && Height(rest) > bar_height;
  RECT client = rest;
  if (down) client.right -= bar_width;
  if (across) client.bottom -= bar_height;
  // The client area has been cut on both sides by now, so each bar ends where the other begins and
  // the corner belongs to neither.
  if (down) parts.down = {client.right, client.top, rest.right, client.bottom};
  if (across) parts.across = {client.left, client.bottom, client.right, rest.bottom};
  if (down && across) parts.corner = {client.right, client.bottom, rest.right, rest.bottom};
  // A window smaller than its frame gets an empty client area, not one of negative size.
  client.right = std::max(client.right, client.left);
  client.bottom = std::max(client.bottom, client.top);
  parts.client = client;
  return parts;
}

// The caption's buttons, from the right: close, zoom, iconify; and the icon at its left.
constexpr int kButtons[] = {HTCLOSE, HTMAXBUTTON, HTMINBUTTON};
// Walks from the right edge and skips buttons that the style lacks, so these leave no gap. In a
// caption 20 high that ends at 197, close spans 177 to 195, zoom 157 to 175 and iconify 139 to
// 157; only close has a gap beside it.
RECT ButtonRect(const RECT& caption, DWORD style, int part) {
  const int size = Height(caption) - 4;
  if (part == HTSYSMENU) return {caption.left + 2, caption.top + 2, caption.left + 2 + size, caption.top + 2 + size};
  int right = caption.right - 2;
  for (int button : kButtons) {
    if (button == HTMAXBUTTON && !(style & WS_MAXIMIZEBOX)) continue;
    if (button == HTMINBUTTON && !(style & WS_MINIMIZEBOX)) continue;
    if (button == part) return {right - size - 2, caption.top + 2, right, caption.top + 2 + size};
    right -= size + 2 + (button == HTCLOSE ? 2 : 0);
  }
  // A button that isn't there gets an empty rectangle, which is neither drawn nor hit.
  return {right, caption.top, right, caption.bottom};
}

// What a caption's button does now.
int CommandOf(int part, DWORD style) {
  if (part == HTCLOSE) return SC_CLOSE;
  // The button that brought about a state also ends it: on a minimised window this one restores.
  if (part == HTMINBUTTON) return style & WS_MINIMIZE ? SC_RESTORE : SC_MINIMIZE;
  return style & WS_MAXIMIZE ? SC_RESTORE : SC_MAXIMIZE;
}

// What opens the system menu at the caption's left.
HICON IconOf(HWND window) {
  Tree tree;
  Window* w = tree[window];
  // Without an icon, HitTest finds no HTSYSMENU either, and that part of the caption drags the
  // window.
  if (!w || !w->Is(WS_SYSMENU) || w->ex_style & WS_EX_TOOLWINDOW) return nullptr;
  return w->icon ? w->icon : w->kind->icon;
}

void DrawCaption(HDC dc, HWND window, const RECT& caption) {
  std::string text;
  DWORD style;
  bool active;
  int pressed;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return;
    // Text and state are copied so that the drawing below can do without the Tree; IconOf takes
    // one of its own.
    text = w->text, style = w->style;
    active = w->frame_active, pressed = w->pressed_part;
  }
  const COLORREF back = GetSysColor(active ? COLOR_ACTIVECAPTION : COLOR_INACTIVECAPTION);
  FillSolidRect(dc, caption, back);
  RECT title = InflateRect(caption, -4, 0);
  if (style & WS_SYSMENU) {
    const RECT box = ButtonRect(caption, style, HTSYSMENU);
    if (HICON icon = IconOf(window)) {
      DrawIcon(dc, box.left, box.top, icon, Width(box), Height(box));
      title.left = box.right + 4;
    }
    for (int part : kButtons) {
      const RECT r = ButtonRect(caption, style, part);
      if (IsRectEmpty(r)) continue;
      DrawCaptionButton(dc, r, CommandOf(part, style), pressed == part);
      // The buttons come from right to left, so the title ends before the leftmost one drawn.
      title.right = r.left - 4;
    }
  }
  LOGFONT font;
  GetObject(GetStockObject(DEFAULT_GUI_FONT), &font);
  font.lfWeight = FW_BOLD;
  HFONT bold = CreateFontIndirect(font), before = SelectObject(dc, bold);
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, GetSysColor(active ? COLOR_CAPTIONTEXT : COLOR_INACTIVECAPTIONTEXT));
  DrawText(dc, text, &title, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
  // The bold font must be out of the device context before it is deleted.
  SelectObject(dc, before);
  DeleteObject(bold);
}

void DrawBorder(HDC dc, const RECT& window, int border) {
  if (border == 1) return DrawFrame(dc, window, GetSysColor(COLOR_WINDOWFRAME));
  if (!border) return;
  DrawBevel(dc, window, Bevel::kRaised);
  // The bevel covers the outer two pixels and single lines fill the rest: two for a border of 4,
  // one for 3.
  for (RECT r = InflateRect(window, -2, -2); border > 2; border--, r = InflateRect(r, -1, -1))
    DrawFrame(dc, r, GetSysColor(COLOR_BTNFACE));
}

void DrawWholeFrame(HWND window) {
  const FrameParts parts = PartsOf(window);
  const RECT at = GetWindowRect(window);
  HDC dc = GetWindowDC(window);
  // Keeps the frame's drawing off what the window has painted in its client area.
  ExcludeClipRect(dc, parts.client);
  DrawBorder(dc, {0, 0, Width(at), Height(at)}, parts.border);
  if (!IsRectEmpty(parts.caption)) DrawCaption(dc, window, parts.caption);
  // The part is empty unless a menu bar is set, so menus can't be null here.
  if (!IsRectEmpty(parts.menu)) menus->Paint(window, dc, parts.menu);
  const int edge = EdgeOf(GetWindowExStyle(window));
  if (edge) DrawBevel(dc, parts.edge, edge == 1 ? Bevel::kThinSunken : Bevel::kSunken);
  for (int bar : {SB_HORZ, SB_VERT})
    if (!IsRectEmpty(bar == SB_VERT ? parts.down : parts.across)) BarOf(window, bar)->Paint(dc);
  FillSolidRect(dc, parts.corner, GetSysColor(COLOR_BTNFACE));
  ReleaseDC(window, dc);
}

LRESULT HitTest(HWND window, POINT screen) {
  const RECT at = GetWindowRect(window);
  const POINT p{screen.x - at.left, screen.y - at.top};
  const FrameParts parts = PartsOf(window);
  const DWORD style = GetWindowStyle(window);
  if (PtInRect(parts.client, p)) return HTCLIENT;
  if (PtInRect(parts.menu, p)) return HTMENU;
  if (PtInRect(parts.down, p)) return HTVSCROLL;
  if (PtInRect(parts.across, p)) return HTHSCROLL;
  if (PtInRect(parts.caption, p)) {
    // The icon comes before the caption, which contains it and would otherwise claim the click.
    if (IconOf(window) && PtInRect(ButtonRect(parts.caption, style, HTSYSMENU), p)) return HTSYSMENU;
    if (style & WS_SYSMENU)
      for (int part : kButtons)
        if (PtInRect(ButtonRect(parts.caption, style, part), p)) return part;
    return HTCAPTION;
  }
  const RECT outside{0, 0, Width(at), Height(at)};
  if (!PtInRect(outside, p)) return HTNOWHERE;
  // A frame that can't be sized, and what lies inside the border but in no part, such as the
  // client edge, answers HTBORDER.
  if (PtInRect(InflateRect(outside, -parts.border, -parts.border), p) || !(style & WS_THICKFRAME)) return HTBORDER;
  // Corners reach 16 pixels along each side, far more than the border's width, to be easier to
  // grab. On a window of 200 by 100, (5, 1) gives HTTOPLEFT and (2, 50) gives HTLEFT.
  constexpr int kCorner = 16;
  const int across = p.x < kCorner ? -1 : p.x >= outside.right - kCorner ? 1 : 0;
  const int down = p.y < kCorner ? -1 : p.y >= outside.bottom - kCorner ? 1 : 0;
  constexpr int kParts[3][3] = {
      {HTTOPLEFT, HTTOP, HTTOPRIGHT}, {HTLEFT, HTBORDER, HTRIGHT}, {HTBOTTOMLEFT, HTBOTTOM, HTBOTTOMRIGHT}};
  return kParts[down + 1][across + 1];
}

void SetPressed(HWND window, int part) {
  {
    Tree tree;
    Window* w = tree[window];
    // Redraws only on a change, as this is called for each mouse move while the button is held.
    if (!w || std::exchange(w->pressed_part, part) == part) return;
  }
  DrawWholeFrame(window);
}

void PressButton(HWND window, int part) {
  SetPressed(window, part);
  // The button comes up while the mouse is off it and goes down again when it returns.
  const bool released =
      FollowMouse(window, [&](POINT p) { SetPressed(window, HitTest(window, p) == part ? part : 0); });
  bool chosen;
  {
    Tree tree;
    Window* w = tree[window];
    // Letting go elsewhere or losing the capture cancels the click. The window may be gone by now,
    // so it is looked up again.
    chosen = released && w && w->pressed_part == part;
  }
  // The button is drawn raised before the command is sent, since the command may close the window.
  SetPressed(window, 0);
  if (!chosen) return;
  SendMessage(window, WM_SYSCOMMAND, WPARAM(CommandOf(part, GetWindowStyle(window))));
}

void Press(HWND window, int part, POINT screen) {
  switch (part) {
    case HTCAPTION:
      // The nonzero low bits tell DefaultSysCommand that the mouse started this, not the system
      // menu.
      SendMessage(window, WM_SYSCOMMAND, SC_MOVE | HTCAPTION, MAKELPARAM(screen.x, screen.y));
      break;
    case HTCLOSE:
    case HTMINBUTTON:
    case HTMAXBUTTON:
      PressButton(window, part);
      break;
    case HTSYSMENU:
      SendMessage(window, WM_SYSCOMMAND, SC_MOUSEMENU | HTSYSMENU, MAKELPARAM(screen.x, screen.y));
      break;
    case HTMENU:
      if (menus) menus->Press(window, screen);
      break;
    case HTVSCROLL:
    case HTHSCROLL:
      PressScrollBar(window, part == HTVSCROLL ? SB_VERT : SB_HORZ, screen);
      break;
    case HTLEFT:
    case HTRIGHT:
    case HTTOP:
    case HTTOPLEFT:
    case HTTOPRIGHT:
    case HTBOTTOM:
    case HTBOTTOMLEFT:
    case HTBOTTOMRIGHT:
      // The low four bits carry the edge, counted from 1 because 0 means that none was chosen:
      // HTBOTTOMRIGHT gives 8, which DefaultSysCommand turns back into HTLEFT + 7.
      SendMessage(window, WM_SYSCOMMAND, WPARAM(SC_SIZE | (part - HTLEFT + 1)), MAKELPARAM(screen.x, screen.y));
      break;
  }
}

}  // namespace

// The pointer is only kept, not owned, so the bar must last until another one or null is set.
void SetMenuBar(MenuBar* bar) { menus = bar; }

FrameParts PartsOf(HWND window) {
  // The menu's height is asked for before the Tree is taken, as this calls into the menu bar.
  const int width = Width(GetWindowRect(window)), menu = MenuHeight(window, width);
  Tree tree;
  Window* w = tree[window];
  // A window that no longer exists has only empty parts.
  return w ? Measure(w->style, w->ex_style, Width(w->place), Height(w->place), menu) : FrameParts{};
}

int MenuHeight(HWND window, int width) {
  // A child has no menu bar, even if a menu is set for it.
  return menus && GetMenu(window) && !(GetWindowStyle(window) & WS_CHILD) ? menus->Height(window, width) : 0;
}

// Also places the scroll bars, so they follow each new size. The size is passed in and not read
// from the window; a bar without room gets an empty rectangle.
RECT ClientPart(const Window& w, int width, int height, int menu) {
  const FrameParts parts = Measure(w.style, w.ex_style, width, height, menu);
  for (int bar : {SB_HORZ, SB_VERT})
    if (w.bars[bar]) w.bars[bar]->Place(bar == SB_VERT ? parts.down : parts.across, bar == SB_VERT);
  return parts.client;
}

// The reverse of Measure, except that scroll bars aren't counted and the menu is taken to be one
// row. A child with caption and client area (0, 0, 100, 50) gives (-3, -23, 103, 53).
RECT AdjustWindowRect(const RECT& client, DWORD style, bool menu, DWORD ex_style) {
  const int border = BorderOf(style, ex_style) + EdgeOf(ex_style);
  RECT window = InflateRect(client, border, border);
  window.top -= CaptionHeight(style, ex_style) + (menu ? GetSystemMetrics(SM_CYMENU) : 0);
  return window;
}

bool SetMenu(HWND window, HMENU menu) {
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return false;
    w->menu = menu;
  }
  constexpr UINT kStay = SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE;
  // Nothing moves, but the changed frame has the client area measured again, with or without the
  // menu's height.
  return SetWindowPos(window, 0, 0, 0, 0, 0, kStay | SWP_FRAMECHANGED);
}

// Setting the same menu again has its height measured anew and the frame updated.
void DrawMenuBar(HWND window) { SetMenu(window, GetMenu(window)); }

LRESULT DefaultFrame(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  const POINT screen{std::int16_t(LOWORD(std::uintptr_t(lparam))), std::int16_t(HIWORD(std::uintptr_t(lparam)))};
  switch (message) {
    case WM_NCCREATE:
      return true;
    case WM_NCPAINT:
      DrawWholeFrame(window);
      return 0;
    case WM_NCHITTEST:
      return HitTest(window, screen);
    case WM_NCACTIVATE: {
      {
        Tree tree;
        Window* w = tree[window];
        // The new state is stored before the style is looked at, so it is right even for a window
        // whose caption the desktop draws. Without a change there is nothing to draw.
        if (!w || std::exchange(w->frame_active, bool(wparam)) == bool(wparam) || IsDecorated(w->style)) return true;
      }
      if (HasCaption(GetWindowStyle(window))) DrawWholeFrame(window);
      return true;
    }
    case WM_NCLBUTTONDOWN:
      Press(window, int(wparam), screen);
      return 0;
    case WM_NCLBUTTONDBLCLK:
      // A double click zooms or restores by the caption and closes by the icon. On other parts it
      // counts as a second press, so quick clicks on a scroll bar aren't lost.
      if (wparam == HTCAPTION && GetWindowStyle(window) & WS_MAXIMIZEBOX)
        SendMessage(window, WM_SYSCOMMAND, IsZoomed(window) || IsIconic(window) ? SC_RESTORE : SC_MAXIMIZE);
      else if (wparam == HTSYSMENU)
        SendMessage(window, WM_SYSCOMMAND, SC_CLOSE);
      else if (wparam != HTCAPTION)
        Press(window, int(wparam), screen);
      return 0;
  }
  return 0;
}

LRESULT DefaultSysCommand(HWND window, WPARAM command, LPARAM lparam) {
  const int low = int(command & 0xF);
  switch (SystemCommandOf(command)) {
    case SC_CLOSE:
      SendMessage(window, WM_CLOSE);
      break;
    case SC_MINIMIZE:
      ShowWindow(window, SW_MINIMIZE);
      break;
    case SC_MAXIMIZE:
      ShowWindow(window, SW_SHOWMAXIMIZED);
      break;
    case SC_RESTORE:
      ShowWindow(window, SW_RESTORE);
      break;
    case SC_MOVE:
      if (!IsZoomed(window)) MoveOrSize(window, HTCAPTION, low);
      break;
    case SC_SIZE:
      // Without an edge, as from the system menu, part 0 lets the first arrow key choose one.
      if (!IsZoomed(window)) MoveOrSize(window, low ? HTLEFT + low - 1 : 0, low);
      break;
    case SC_KEYMENU:
      if (menus) menus->Key(GetTopLevelWindow(window), int(lparam));
      break;
    case SC_MOUSEMENU: {
      const RECT at = GetWindowRect(window);
      const FrameParts parts = PartsOf(window);
      // The menu opens below the caption's left end, in screen coordinates. If the desktop draws
      // the caption, that part has no height and the menu starts at the window's top left corner.
      if (menus) menus->SystemMenu(window, {at.left + parts.caption.left, at.top + parts.caption.bottom});
      break;
    }
  }
  return 0;
}

void CancelMenus() {
  if (menus) menus->Cancel();
}

void LeaveMenuBar() {
  if (menus) menus->Leave();
}
