// Menus from tables. Whoever makes a menu destroys it.
#pragma once

#include <span>
#include <vector>

#include "platform/menus/menu.h"

namespace duvariv {

struct MenuItem {
  const char* caption = nullptr;  // null for a separator
  unsigned command = 0;
};
struct MenuPopup {
  const char* title;
  std::vector<MenuItem> items;
};

HMENU MakePopupMenu(std::span<const MenuItem> items);
HMENU MakeMenuBar(std::span<const MenuPopup> popups);

}  // namespace duvariv
