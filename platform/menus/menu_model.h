// Menus as the calls of menu.h keep them. Internal to platform/window.
#pragma once

#include <string>
#include <vector>

#include "platform/menus/menu.h"

struct MenuItem {
  UINT flags = 0;
  unsigned command = 0;
  HMENU popup = nullptr;
  std::string text;
  SIZE drawn_by_owner;  // what WM_MEASUREITEM answered

  bool IsSeparator() const { return flags & MF_SEPARATOR; }
  bool CanBeChosen() const { return !(flags & (MF_SEPARATOR | MF_GRAYED | MF_DISABLED)); }
};

struct MenuObject {
  std::vector<MenuItem> items;
  HWND system_menu_of = 0;
};
