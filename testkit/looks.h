// Finds what a careful eye would find in dialogs and menus. Each fault is one line that names its place.
//
//   EXPECT_THAT(testkit::FaultsOfAllDialogs(), testing::IsEmpty());
#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/menus/menu.h"

namespace testkit {

using Faults = std::vector<std::string>;

// The dialog fits on a screen of 1280 x 720. Its visible controls lie inside it, apart from each other, and have room
// for their captions. Tab goes in reading order, and no two controls share a mnemonic.
Faults FaultsOfDialog(HWND dialog);
// Opens each dialog table of the program, without the code that would fill it. `left_out` is the number of a
// table that describes something other than a dialog.
Faults FaultsOfAllDialogs(unsigned left_out = 0);

// No two items of the menu, or of one of its popups, share a mnemonic.
Faults FaultsOfMenu(HMENU menu);

struct MenuCommand {
  unsigned command;
  std::string caption;
};
std::vector<MenuCommand> CommandsOf(HMENU menu);  // It includes those of the popups.

// The controls of the program's dialog tables that have the number of a command. A dialog that passes its messages on
// to the main window would carry that out, too. `button_rows` are the tables whose buttons are meant to.
Faults DialogControlsThatCommand(const std::vector<MenuCommand>& commands, std::span<const unsigned> button_rows);

}  // namespace testkit
