// The data behind the calls of menu.h. Internal to platform/menus.
#pragma once

#include <string>
#include <vector>

#include "platform/menus/menu.h"

struct MenuItem {
  UINT flags = 0;
  unsigned command = 0;
  HMENU popup = nullptr;
  std::string text;
  SIZE drawn_by_owner;  // the size from WM_MEASUREITEM

  bool IsSeparator() const { return flags & MF_SEPARATOR; }
  bool CanBeChosen() const { return !(flags & (MF_SEPARATOR | MF_GRAYED | MF_DISABLED)); }
};

struct MenuObject {
  std::vector<MenuItem> items;
  HWND system_menu_of = 0;
};
