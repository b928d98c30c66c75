#include "uikit/bars/menu_table.h"

#include <algorithm>

#include "platform/base/resources.h"

namespace uikit {
namespace {

// Returns the next item's flags as the codes change them, or nothing if the item is left out.
std::optional<UINT> ApplyItemCode(std::string_view& codes, UINT flags) {
  if (codes.empty() || codes[0] == '*') return flags;
  const char code = codes[0];
  if (code == '|') return {};
  codes.remove_prefix(1);
  switch (code) {
    case ' ':
      return {};
    case '-':
      return flags | MF_GRAYED;
    case '_':
      return flags | MF_DISABLED;
    case '/':
      return flags | MF_CHECKED;
    case '<':
      return flags | MF_GRAYED | MF_CHECKED;
    case '>':
      return flags | MF_DISABLED | MF_CHECKED;
    case '0':
      return flags & ~UINT{MF_GRAYED | MF_DISABLED | MF_CHECKED};
  }
  return flags;
}

void FillPopup(HMENU menu, const PopupTable& table, std::string_view& codes) {
  for (const MenuEntry& entry : table.entries) {
    if (codes.starts_with('|')) return;
    const auto flags = ApplyItemCode(codes, entry.checked ? MF_CHECKED : 0u);
    if (!flags) continue;
    if (entry.popup) {
      HMENU popup = CreatePopupMenu();
      FillPopup(popup, *entry.popup, codes);
      AppendMenu(menu, *flags, popup, LoadString(entry.popup->title));
    } else if (!entry.text && !entry.command) {
      AppendMenu(menu, MF_SEPARATOR);
    } else {
      AppendMenu(menu, *flags, entry.command, LoadString(entry.text));
    }
  }
}

void FillPopup(HMENU menu, const BarPopup& popup) {
  std::string_view codes = popup.codes;
  FillPopup(menu, *popup.popup, codes);
}

}  // namespace

std::optional<BuiltMenu> BuildMenuFromStrings(std::span<const BarTable> tables, unsigned id) {
  const auto found = std::ranges::find(tables, id, &BarTable::id);
  if (!id || found == tables.end()) return {};
  BuiltMenu menu{.bar = CreateMenu()};
  for (const BarPopup& popup : found->popups) {
    HMENU handle = CreatePopupMenu();
    if (popup.at_once) {
      FillPopup(handle, popup);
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
  if (!bar || bar > std::min<size_t>(tables.size(), kLastPlaceholder)) return;
  const BarTable& table = tables[bar - 1];
  if (position >= table.popups.size()) return;
  RemoveMenu(popup, 0, MF_BYPOSITION);
  FillPopup(popup, table.popups[position]);
}

}  // namespace uikit
