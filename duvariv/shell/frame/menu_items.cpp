/*
 * Builds menus from tables: MakeMenuBar attaches a popup from MakePopupMenu for each table entry,
 * so destroying the bar destroys its popups as well.
 */
#include "duvariv/shell/frame/menu_items.h"

namespace duvariv {

HMENU MakePopupMenu(std::span<const MenuItem> items) {
  const HMENU popup = CreatePopupMenu();
  for (const MenuItem& item : items)
    AppendMenu(popup, item.caption ? MF_STRING : MF_SEPARATOR, item.command, item.caption ? item.caption : "");
  return popup;
}

HMENU MakeMenuBar(std::span<const MenuPopup> popups) {
  const HMENU bar = CreateMenu();
  for (const MenuPopup& popup : popups) AppendMenu(bar, MF_STRING, MakePopupMenu(popup.items), popup.title);
  return bar;
}

}  // namespace duvariv
