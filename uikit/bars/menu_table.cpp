/*
 * Builds menus from tables, leaving out the entries that don't belong to the wanted place.
 * BuildMenuFromStrings makes the bar with full popups or one-item placeholders, and
 * RestorePopupItem swaps a placeholder for its entries when the popup opens. Both need the same
 * tables in the same order, since the placeholder is an index into them.
 */
#include "uikit/bars/menu_table.h"

#include <algorithm>
#include <utility>

#include "platform/base/resources.h"

namespace uikit {

void AppendMenuGroups(HMENU menu, const MenuGroups& groups, Places place) {
  for (const std::vector<MenuEntry>& group : groups) {
    // The separator waits for the first matching entry, so a group without one leaves no stray
    // line.
    bool needs_separator = GetMenuItemCount(menu) > 0;
    for (const MenuEntry& entry : group) {
      if (!(entry.places & place)) continue;
      if (std::exchange(needs_separator, false)) AppendMenu(menu, MF_SEPARATOR);
      if (entry.popup) {
        HMENU popup = CreatePopupMenu();
        AppendMenuGroups(popup, entry.popup->groups, place);
        AppendMenu(menu, MF_STRING, popup, LoadString(entry.popup->title));
      } else {
        AppendMenu(menu, MF_STRING, entry.command, LoadString(entry.text));
      }
    }
  }
}

std::optional<BuiltMenu> BuildMenuFromStrings(std::span<const BarTable> tables, unsigned id) {
  const auto found = std::ranges::find(tables, id, &BarTable::id);
  if (!id || found == tables.end()) return {};
  BuiltMenu menu{.bar = CreateMenu()};
  for (const BarPopup& popup : found->popups) {
    HMENU handle = CreatePopupMenu();
    if (popup.at_once) {
      AppendMenuGroups(handle, popup.popup->groups, found->place);
      if (&popup - found->popups.data() + 2 == std::ptrdiff_t(found->popups.size())) menu.window_menu = handle;
    } else {
      AppendMenu(handle, MF_STRING, unsigned(found - tables.begin()) + 1);
    }
    if (!AppendMenu(menu.bar, MF_STRING, handle, LoadString(popup.popup->title))) {
      DestroyMenu(menu.bar);
      return {};
    }
  }
  return menu;
}

void RestorePopupItem(std::span<const BarTable> tables, HMENU popup, unsigned position) {
  const unsigned bar = GetMenuItemCount(popup) > 0 ? GetMenuItemID(popup, 0) : 0;
  // A popup that is empty or begins with a real command has been filled already and stays as it
  // is.
  if (!bar || bar > std::min<size_t>(tables.size(), kLastPlaceholder)) return;
  const BarTable& table = tables[bar - 1];
  if (position >= table.popups.size()) return;
  // The placeholder has to go first, or the first group would get a separator above it.
  RemoveMenu(popup, 0, MF_BYPOSITION);
  AppendMenuGroups(popup, table.popups[position].popup->groups, table.place);
}

}  // namespace uikit
