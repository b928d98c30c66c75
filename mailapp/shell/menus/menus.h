// The menu bars of the mail program: one for the main window and one for each kind of document window, under the
// number of its WindowKind.
//
//   const auto menu = uikit::BuildMenuFromStrings(MenuBars(), kNewsStandWindow);
//
// A new item takes
//   - a command in mailapp/commands.h, whose number is a free one of this folder (scripts/pack/ranges.txt)
//   - in strings.txt, its caption, with the key behind \t, and under the command's number its prompt
//   - a line in the table of menus.cpp, which says in which windows it stands
//   - for the right mouse button, a line in context_menu.cpp
//   - for its key, a line in key_tables.cpp, with the same windows
//   - a line in the Messages() of whoever carries it out: TrayCommands (windows/trays) in lists of mail, DocRMail
//     (windows/readers) for an open message, DocWText (windows/writers) for one that is written, FrameOff everywhere
#pragma once

#include "uikit/bars/menu_table.h"

namespace mailapp {

std::span<const uikit::BarTable> MenuBars();

}  // namespace mailapp
