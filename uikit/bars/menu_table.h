// Menu bars that are built from tables. A popup is described once, in groups with a separator between them, and each of
// its items says in which bars it stands.
//
//   constexpr Places kReader = 1, kWriter = 2;
//   const PopupTable kFile{text::kMenuFile, {{{text::kMenuPrint, ID_FILE_PRINT}},
//                                            {{text::kMenuInsertFile, kInsertFile, kWriter}}}};
//   const BarTable kBars[] = {{1006, kReader, {{&kFile}}}, {1007, kWriter, {{&kFile}}}};
//
// Most popups are filled when they first open. Until then they hold one item, whose command says where its bar stands
// in the table, counted from 1.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/menus/menu.h"
#include "uikit/namespace.h"

namespace uikit {

using Places = std::uint64_t;  // one bit for each bar, or for each place with a menu of its own
constexpr Places kEverywhere = ~Places{0};

struct PopupTable;
struct MenuEntry {
  unsigned text = 0;  // the number of its text
  unsigned command = 0;
  Places places = kEverywhere;
  const PopupTable* popup = nullptr;  // gives the title, too
};
using MenuGroups = std::vector<std::vector<MenuEntry>>;
struct PopupTable {
  unsigned title = 0;
  MenuGroups groups;
};
struct BarPopup {
  const PopupTable* popup = nullptr;
  bool at_once = false;  // filled when the bar is built
};
struct BarTable {
  unsigned id = 0;
  Places place = 0;
  std::vector<BarPopup> popups;
};
constexpr unsigned kLastPlaceholder = 38;  // no command has a number up to this one

// Appends the entries for that place. Separators stand between the groups that have any.
void AppendMenuGroups(HMENU menu, const MenuGroups& groups, Places place);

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
