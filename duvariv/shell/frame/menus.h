// The menus, keys and buttons of the program's windows. Whoever asks for a menu destroys it.
#pragma once

#include "platform/menus/accelerators.h"
#include "platform/menus/menu.h"

namespace duvariv {

HMENU MakeMainMenuBar();
HMENU WindowMenuOf(HMENU main_bar);
// Lists the open sessions and tools.
void FillWindowMenu(HMENU menu);
const Accelerators& MainKeys();
unsigned MainButtons();  // the number of their table

// The menu bar of a window that shows a text.
HMENU MakeTextMenuBar();
HMENU MakeTextPopup();
const Accelerators& TextKeys();

// The menu bar of a telnet window, which leaves the Control keys to the remote machine.
HMENU MakeTelnetMenuBar();
HMENU MakeTelnetPopup();
const Accelerators& TelnetKeys();

}  // namespace duvariv
