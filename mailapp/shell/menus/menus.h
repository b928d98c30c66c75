// The menu bars of the mail program: one for the main window (50) and one for each kind of document window, under the
// number of its document template.
//
//   const auto menu = uikit::BuildMenuFromStrings(MenuBars(), 1002);
#pragma once

#include "uikit/bars/menu_table.h"

namespace mailapp {

std::span<const uikit::BarTable> MenuBars();

}  // namespace mailapp
