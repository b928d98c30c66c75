// The menu bars of the mail program: one for the main window and one for each kind of document window, under the
// number of its WindowKind.
//
//   const auto menu = uikit::BuildMenuFromStrings(MenuBars(), kNewsStandWindow);
#pragma once

#include "uikit/bars/menu_table.h"

namespace mailapp {

std::span<const uikit::BarTable> MenuBars();

}  // namespace mailapp
