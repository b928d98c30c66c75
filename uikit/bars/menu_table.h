// Menu bars that are built from tables. A popup is described once; each bar names its popups, and says by a text of
// codes which of their items it has, one character for an item, in the order of the table. A popup within a popup is
// one item, and its own items follow it.
//
//   ' ' leaves the item out     '-' greyed              '/' checked             '0' none of these
//   '=' takes it as it is       '_' can't be chosen     '<' greyed, checked     '>' checked, can't be chosen
//   '|' ends the popup          '*' takes all that follow as they are; so does the end of the codes
//
// Most popups are filled when they first open. Until then they hold one item, whose command says where its bar stands
// in the table, counted from 1.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/menus/menu.h"
#include "uikit/names.h"

namespace uikit {

struct PopupTable;
struct MenuEntry {
  unsigned text = 0;  // the number of its text; 0 and no command make a separator
  unsigned command = 0;
  bool checked = false;
  const PopupTable* popup = nullptr;  // gives the title, too
};
struct PopupTable {
  unsigned title = 0;
  std::vector<MenuEntry> entries;
};
struct BarPopup {
  const PopupTable* popup = nullptr;
  std::string_view codes;
  bool at_once = false;  // filled when the bar is built
};
struct BarTable {
  unsigned id = 0;
  std::vector<BarPopup> popups;
};
constexpr unsigned kLastPlaceholder = 38;  // no command has a number up to this one

struct BuiltMenu {
  HMENU bar = nullptr;
  // the last popup but one, which lists the document windows; null unless it was filled at once
  HMENU window_menu = nullptr;
};
std::optional<BuiltMenu> BuildMenuFromStrings(std::span<const BarTable> tables, unsigned id);

// For WM_INITMENUPOPUP. The position counts in the bar's own popups: one less than the message's while a document
// window fills the frame.
void RestorePopupItem(std::span<const BarTable> tables, HMENU popup, unsigned position);

}  // namespace uikit
