// Menus: the bar under a window's caption, its popups, system menus, and popups at the mouse.
//
// A chosen command is posted to the menu's owner as WM_COMMAND (from a system menu as WM_SYSCOMMAND), so the menu may
// be gone before it is carried out. Before a popup opens its owner gets WM_INITMENUPOPUP (wParam: the popup, lParam:
// its position and whether it is a system menu) and may still fill it; WM_MENUSELECT tells it what is highlighted.
#pragma once

#include <string>
#include <string_view>

#include "platform/window/window.h"

enum : UINT {
  MF_STRING = 0,
  MF_GRAYED = 0x01,
  MF_DISABLED = 0x02,  // can't be chosen, but looks as if it could
  MF_CHECKED = 0x08,
  MF_POPUP = 0x10,
  MF_HILITE = 0x80,
  MF_OWNERDRAW = 0x100,
  MF_SEPARATOR = 0x800,
  MF_SYSMENU = 0x2000,      // in WM_MENUSELECT
  MF_MOUSESELECT = 0x8000,  // likewise
  MF_ENABLED = 0,
  MF_UNCHECKED = 0,
  MF_BYCOMMAND = 0,  // how an item is named: by its command, also in the popups below, or by its position from 0
  MF_BYPOSITION = 0x400,
};

HMENU CreateMenu();  // a bar
HMENU CreatePopupMenu();
bool DestroyMenu(HMENU menu);  // with the popups in it
bool IsMenu(HMENU menu);

// In the text "&" marks the letter to press; what follows a tab stands at the right, for the shortcut.
bool AppendMenu(HMENU menu, UINT flags, unsigned command = 0, std::string_view text = {});
bool AppendMenu(HMENU menu, UINT flags, HMENU popup, std::string_view text);
bool InsertMenu(HMENU menu, unsigned item, UINT flags, unsigned command = 0, std::string_view text = {});
bool ModifyMenu(HMENU menu, unsigned item, UINT flags, unsigned command, std::string_view text);
bool RemoveMenu(HMENU menu, unsigned item, UINT flags);  // a popup in it lives on

int GetMenuItemCount(HMENU menu);                  // -1: no menu
unsigned GetMenuItemID(HMENU menu, int position);  // 0: a separator; -1: a popup, or none
HMENU GetSubMenu(HMENU menu, int position);
std::string GetMenuString(HMENU menu, unsigned item, UINT flags);
UINT GetMenuState(HMENU menu, unsigned item, UINT flags);   // -1: no such item; for a popup also its count << 8
int EnableMenuItem(HMENU menu, unsigned item, UINT flags);  // MF_ENABLED, MF_GRAYED...; the previous state or -1
int CheckMenuItem(HMENU menu, unsigned item, UINT flags);   // MF_CHECKED or MF_UNCHECKED; likewise

// The window's own copy of the system menu, which may be changed; `revert` gives it the usual one back.
HMENU GetSystemMenu(HWND window, bool revert = false);

enum : UINT { TPM_LEFTALIGN = 0, TPM_RIGHTBUTTON = 2, TPM_CENTERALIGN = 4, TPM_RIGHTALIGN = 8 };
// Opens the popup and returns when it is closed; false if it couldn't open.
bool TrackPopupMenu(HMENU menu, UINT flags, POINT screen, HWND owner);
SIZE GetPopupMenuSize(HMENU menu, HWND owner);  // as it will open
void EndMenu();                                 // closes the calling thread's open menu without a choice

// An MDI child that fills its frame lends it its system menu, as the bar's first item, and its three buttons, at the
// bar's end. 0: none. The positions of the bar's own items in WM_INITMENUPOPUP then count from 1.
void SetMenuBarChild(HWND frame, HWND child);

// Called once when the program starts, by the class library or a test.
void RegisterMenus();
