// The window in a frame's middle that holds document windows: which is active, their order, cascading and tiling, the
// list of them in the window menu, and how a zoomed one joins the frame.
//
// It is driven by messages (WM_MDIACTIVATE, WM_MDINEXT...), so that a program can subclass it. Its children have ids
// from 0xFF00 in the order in which they were made.
#pragma once

#include "platform/menus/menu.h"

constexpr unsigned kFirstMdiChild = 0xFF00, kMoreMdiChildren = 0xFF09;
enum : UINT { MDITILE_VERTICAL = 0, MDITILE_HORIZONTAL = 1, MDITILE_SKIPDISABLED = 2 };  // WM_MDITILE, WM_MDICASCADE

// Messages to the client: WM_MDIACTIVATE (the child), WM_MDIDESTROY (the child), WM_MDIMAXIMIZE, WM_MDIRESTORE,
// WM_MDINEXT (after this child, 0: the active one; lParam: backwards), WM_MDITILE and WM_MDICASCADE (MDITILE_...),
// WM_MDIGETACTIVE (lParam: bool* for whether it is zoomed, or 0), WM_MDISETMENU (the frame's menu, the popup in it that
// lists the children; returns the previous menu), WM_MDIREFRESHMENU.
//
// A child gets WM_MDIACTIVATE with the window that loses the activation and the one that gains it: the loser first.
HWND CreateMdiClient(HWND frame, unsigned id, HMENU window_menu);
unsigned NextMdiChildId(HWND client);

// The default window procedures of the frame and the children.
LRESULT DefFrameProc(HWND frame, HWND client, UINT message, WPARAM wparam, LPARAM lparam, const WNDPROC& rest);
LRESULT DefMdiChildProc(HWND child, UINT message, WPARAM wparam, LPARAM lparam, const WNDPROC& rest);

// Ctrl+F4 closes the active child, Ctrl+F6 and Ctrl+Tab go to the next.
bool TranslateMdiKey(HWND client, const MSG& message);
