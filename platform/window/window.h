// Windows and their messages.
//
// Each thread that makes windows has a message queue. A window's procedure runs on the thread that made the window.
// All calls may come from any thread.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "platform/base/types.h"
#include "platform/draw/gdi.h"
#include "platform/window/messages.h"

struct MenuObject;
using HMENU = MenuObject*;
struct CursorObject;
using HCURSOR = const CursorObject*;

// A plain function, or one with state, such as an object that stands in for the window.
using WNDPROC = std::function<LRESULT(HWND, UINT, WPARAM, LPARAM)>;

// ---- Classes, making and ending

enum : DWORD { CS_VREDRAW = 1, CS_HREDRAW = 2, CS_DBLCLKS = 8 };
struct WNDCLASS {
  std::string name;  // "Button", "Edit", "Static" and the like are the system's
  DWORD style = 0;
  WNDPROC procedure;
  HICON icon = nullptr;
  HCURSOR cursor = nullptr;
  HBRUSH background = nullptr;
};
bool RegisterClass(const WNDCLASS& window_class);

enum : DWORD {
  WS_POPUP = 0x80000000,
  WS_CHILD = 0x40000000,
  WS_MINIMIZE = 0x20000000,
  WS_VISIBLE = 0x10000000,
  WS_DISABLED = 0x08000000,
  WS_CLIPSIBLINGS = 0x04000000,
  WS_CLIPCHILDREN = 0x02000000,
  WS_MAXIMIZE = 0x01000000,
  WS_CAPTION = 0x00C00000,
  WS_BORDER = 0x00800000,
  WS_DLGFRAME = 0x00400000,
  WS_VSCROLL = 0x00200000,
  WS_HSCROLL = 0x00100000,
  WS_SYSMENU = 0x00080000,
  WS_THICKFRAME = 0x00040000,
  WS_GROUP = 0x00020000,
  WS_TABSTOP = 0x00010000,
  WS_MINIMIZEBOX = 0x00020000,
  WS_MAXIMIZEBOX = 0x00010000,
  WS_OVERLAPPED = 0,
  WS_OVERLAPPEDWINDOW = WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX,
  WS_EX_DLGMODALFRAME = 0x01,
  WS_EX_NOPARENTNOTIFY = 0x04,
  WS_EX_TOPMOST = 0x08,
  WS_EX_ACCEPTFILES = 0x10,
  WS_EX_TRANSPARENT = 0x20,
  WS_EX_MDICHILD = 0x40,
  WS_EX_TOOLWINDOW = 0x80,
  WS_EX_CLIENTEDGE = 0x200,
  WS_EX_STATICEDGE = 0x20000,
  WS_EX_NOACTIVATE = 0x08000000,  // as a WS_POPUP with WS_EX_TOPMOST and no caption: a menu, drop-down list or tip
};
struct CREATESTRUCT {  // lParam of WM_NCCREATE and WM_CREATE
  std::string class_name, name;
  DWORD style = 0, ex_style = 0;
  int x = 0, y = 0, cx = 0, cy = 0;
  HWND parent = 0;  // the owner, for a window without WS_CHILD
  HMENU menu = nullptr;
  unsigned id = 0;  // of a child
  void* parameter = nullptr;
};
constexpr int CW_USEDEFAULT = int(0x80000000);
HWND CreateWindowEx(const CREATESTRUCT& window);
// Called once with the next window that the calling thread makes, before its first message; null takes it back.
void OnNextWindow(std::function<void(HWND)> made);
bool DestroyWindow(HWND window);
bool IsWindow(HWND window);  // also one of another program

// ---- Queues and messages

struct MSG {
  HWND hwnd = 0;
  UINT message = 0;
  WPARAM wParam = 0;
  LPARAM lParam = 0;
  DWORD time = 0;
  POINT pt;
};
enum : UINT { PM_NOREMOVE = 0, PM_REMOVE = 1 };
bool GetMessage(MSG* message, HWND window = 0, UINT first = 0, UINT last = 0);  // false for WM_QUIT
bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove);
bool TranslateMessage(const MSG& message);  // makes the WM_CHAR of a key
LRESULT DispatchMessage(const MSG& message);
LRESULT SendMessage(HWND window, UINT message, WPARAM wparam = 0, LPARAM lparam = 0);
bool PostMessage(HWND window, UINT message, WPARAM wparam = 0, LPARAM lparam = 0);  // window 0: the own thread
constexpr HWND HWND_BROADCAST = 0xFFFF;  // all top-level windows of the session, for registered messages
bool PostThreadMessage(DWORD thread, UINT message, WPARAM wparam = 0, LPARAM lparam = 0);
DWORD GetCurrentThreadId();
DWORD GetWindowThreadId(HWND window);
void PostQuitMessage(int code);
DWORD GetMessageTime();
POINT GetMessagePos();
UINT RegisterWindowMessage(std::string_view name);  // the same number in every program
LRESULT DefWindowProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
LRESULT CallWindowProc(const WNDPROC& procedure, HWND window, UINT message, WPARAM wparam, LPARAM lparam);
WNDPROC SetWindowProc(HWND window, WNDPROC procedure);  // Returns the previous procedure.
// The loop of everything modal: serves the thread's messages until the condition holds; false if WM_QUIT came, which
// is posted again. Messages without a window wait for the outer loop. `translate` sees each queued message first and
// returns whether it dealt with it. Wake the thread with PostThreadMessage(id, WM_NULL) when another thread made the
// condition true.
bool PumpMessagesUntil(const std::function<bool()>& done, const std::function<bool(const MSG&)>& translate = nullptr);

void SetTimer(HWND window, unsigned id, unsigned milliseconds);
unsigned SetThreadTimer(unsigned milliseconds, std::function<void()> callback);
bool KillTimer(HWND window, unsigned id);  // window 0: a thread's timer

// ---- Place, order and state

enum : UINT {
  SWP_NOSIZE = 0x01,
  SWP_NOMOVE = 0x02,
  SWP_NOZORDER = 0x04,
  SWP_NOREDRAW = 0x08,
  SWP_NOACTIVATE = 0x10,
  SWP_FRAMECHANGED = 0x20,
  SWP_SHOWWINDOW = 0x40,
  SWP_HIDEWINDOW = 0x80,
};
constexpr HWND HWND_TOP = 0, HWND_BOTTOM = 1;
struct WINDOWPOS {  // lParam of WM_WINDOWPOSCHANGING and WM_WINDOWPOSCHANGED
  HWND hwnd = 0, hwndInsertAfter = 0;
  int x = 0, y = 0, cx = 0, cy = 0;
  UINT flags = 0;
};
bool SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);
bool MoveWindow(HWND window, const RECT& place, bool repaint = true);
bool SetWindowPositions(std::span<const WINDOWPOS> windows);  // many at once, for fewer repaints

enum {
  SW_HIDE = 0,
  SW_SHOWNORMAL = 1,
  SW_SHOWMINIMIZED = 2,
  SW_SHOWMAXIMIZED = 3,
  SW_SHOWNOACTIVATE = 4,
  SW_SHOW = 5,
  SW_MINIMIZE = 6,
  SW_SHOWMINNOACTIVE = 7,
  SW_SHOWNA = 8,
  SW_RESTORE = 9,
};
bool ShowWindow(HWND window, int command);  // whether it was visible
enum { WPF_SETMINPOSITION = 1, WPF_RESTORETOMAXIMIZED = 2 };
struct WINDOWPLACEMENT {
  UINT length = 44, flags = 0, showCmd = 0;
  POINT ptMinPosition{-1, -1}, ptMaxPosition{-1, -1};
  RECT rcNormalPosition;
};
bool GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement);
bool SetWindowPlacement(HWND window, const WINDOWPLACEMENT& placement);

RECT GetWindowRect(HWND window);  // on the screen
RECT GetClientRect(HWND window);
POINT ClientToScreen(HWND window, POINT point);
POINT ScreenToClient(HWND window, POINT point);
POINT MapWindowPoint(HWND from, HWND to, POINT point);  // 0: the screen
RECT MapWindowRect(HWND from, HWND to, const RECT& rect);
RECT AdjustWindowRect(const RECT& client, DWORD style, bool menu, DWORD ex_style = 0);

bool IsWindowVisible(HWND window);  // with all its ancestors
bool IsWindowEnabled(HWND window);
bool IsIconic(HWND window);
bool IsZoomed(HWND window);
bool EnableWindow(HWND window, bool on);  // whether it was disabled

std::string GetWindowText(HWND window);
int GetWindowTextLength(HWND window);
void SetWindowText(HWND window, std::string_view text);
std::string GetClassName(HWND window);
DWORD GetWindowStyle(HWND window);
DWORD SetWindowStyle(HWND window, DWORD style);  // sends nothing; the next positioning uses it
DWORD GetWindowExStyle(HWND window);
DWORD SetWindowExStyle(HWND window, DWORD style);
HMENU GetMenu(HWND window);
bool SetMenu(HWND window, HMENU menu);  // the bar under the caption; a window doesn't own its menu
void DrawMenuBar(HWND window);
unsigned GetDlgCtrlID(HWND window);
void SetDlgCtrlID(HWND window, unsigned id);
void* GetWindowUserData(HWND window);
void SetWindowUserData(HWND window, void* data);
void SetClassIcon(HWND window, HICON icon);  // for every window of the class
void SetClassCursor(HWND window, HCURSOR cursor);

// ---- The tree

enum { GW_HWNDFIRST = 0, GW_HWNDLAST = 1, GW_HWNDNEXT = 2, GW_HWNDPREV = 3, GW_OWNER = 4, GW_CHILD = 5 };
HWND GetWindow(HWND window, int which);
HWND GetTopWindow(HWND window);
HWND GetParent(HWND window);  // of a top-level window: its owner
HWND GetTopLevelWindow(HWND window);
bool IsChild(HWND ancestor, HWND window);
HWND GetDlgItem(HWND window, unsigned id);
HWND WindowFromPoint(POINT screen);
HWND GetDesktopWindow();

// ---- Activation, focus, mouse and keys

HWND GetActiveWindow();
HWND SetActiveWindow(HWND window);
bool SetForegroundWindow(HWND window);  // also while the user is in another program
bool BringWindowToTop(HWND window);
HWND GetLastActivePopup(HWND window);
HWND GetFocus();
HWND SetFocus(HWND window);
HWND GetCapture();
HWND SetCapture(HWND window);
bool ReleaseCapture();
int GetKeyState(int key);       // negative: down when the current message was made; lowest bit: the lock is on
int GetAsyncKeyState(int key);  // negative: down now
POINT GetCursorPos();
void SetCursorPos(POINT screen);
unsigned GetDoubleClickTime();

enum {
  IDC_ARROW = 32512,
  IDC_IBEAM = 32513,
  IDC_WAIT = 32514,
  IDC_CROSS = 32515,
  IDC_SIZENWSE = 32642,
  IDC_SIZENESW = 32643,
  IDC_SIZEWE = 32644,
  IDC_SIZENS = 32645,
  IDC_SIZEALL = 32646,
  IDC_NO = 32648,
  IDC_HAND = 32649
};
HCURSOR LoadCursor(unsigned number);
HCURSOR CreateIconCursor(HICON icon);  // The hot spot is its centre. The same icon gives the same cursor.
HCURSOR SetCursor(HCURSOR cursor);

// ---- Painting

struct PAINTSTRUCT {
  HDC hdc = nullptr;
  bool fErase = false;  // the background is still to be erased
  RECT rcPaint;
};
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
void EndPaint(HWND window, const PAINTSTRUCT& paint);
HDC GetDC(HWND window);  // 0: the screen, for measuring
HDC GetWindowDC(HWND window);
void ReleaseDC(HWND window, HDC dc);
void InvalidateRect(HWND window, const RECT* area, bool erase = true);
bool GetUpdateRect(HWND window, RECT* out);
void UpdateWindow(HWND window);
enum : UINT { RDW_INVALIDATE = 1, RDW_ERASE = 4, RDW_ALLCHILDREN = 0x80, RDW_UPDATENOW = 0x100, RDW_FRAME = 0x400 };
void RedrawWindow(HWND window, const RECT* area, UINT flags);
void ScrollWindow(HWND window, int dx, int dy, const RECT* clip = nullptr);

struct SCROLLINFO {
  int nMin = 0, nMax = 0;
  unsigned nPage = 0;
  int nPos = 0, nTrackPos = 0;
};
enum { SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2, SB_BOTH = 3 };
int SetScrollPos(HWND window, int bar, int position, bool redraw = true);
int GetScrollPos(HWND window, int bar);
void SetScrollRange(HWND window, int bar, int minimum, int maximum, bool redraw = true);
bool GetScrollInfo(HWND window, int bar, SCROLLINFO* info);
void SetScrollInfo(HWND window, int bar, const SCROLLINFO& info, bool redraw = true);
void ShowScrollBar(HWND window, int bar, bool show);

bool CreateCaret(HWND window, HBITMAP shape, int width, int height);  // shape null: solid; GrayCaret(): grey
HBITMAP GrayCaret();
bool DestroyCaret();
bool ShowCaret(HWND window);
bool HideCaret(HWND window);
bool SetCaretPos(int x, int y);

enum {
  SM_CXSCREEN = 0,
  SM_CYSCREEN = 1,
  SM_CXVSCROLL = 2,
  SM_CYHSCROLL = 3,
  SM_CYCAPTION = 4,
  SM_CXBORDER = 5,
  SM_CYBORDER = 6,
  SM_CXDLGFRAME = 7,
  SM_CYDLGFRAME = 8,
  SM_CXICON = 11,
  SM_CYICON = 12,
  SM_CXCURSOR = 13,
  SM_CYCURSOR = 14,
  SM_CYMENU = 15,
  SM_CXFULLSCREEN = 16,  // room for a zoomed window's client area
  SM_CYFULLSCREEN = 17,
  SM_CXSIZE = 30,  // of a caption's button
  SM_CXFRAME = 32,
  SM_CYFRAME = 33,
  SM_CXDOUBLECLK = 36,
  SM_CYDOUBLECLK = 37,
  SM_CXSMICON = 49,
  SM_CYSMICON = 50,
  SM_CXICONSPACING = 38,
  SM_CYICONSPACING = 39,
  SM_CXEDGE = 45,
  SM_CYEDGE = 46,
  SM_CXMENUCHECK = 71,
  SM_CYMENUCHECK = 72,
};
int GetSystemMetrics(int which);
bool AnimatesWindows();      // whether the user wants to see windows shrink and grow
void SetAnimation(bool on);  // The display calls it with the desktop's setting.
RECT GetWorkArea();          // the primary monitor without the desktop's own bars
struct Monitor {
  RECT area, work;
};
Monitor MonitorFromPoint(POINT screen);  // the nearest one
Monitor MonitorFromRect(const RECT& place);
Monitor MonitorFromWindow(HWND window);  // the primary one for no window
// Before a top-level window is first shown: it stays in front of another, which may be another thread's and remains
// enabled.
void KeepAbove(HWND window, HWND other);
void MessageBeep();
