// The rows of buttons under the main window's menu, one for each kind of document window.
//
//   buttons_.Create(*this, ButtonRows());
//   buttons_.Activate(kMailTrayButtons);
#pragma once

#include <span>

#include "mailapp/shell/frame/window_kind.h"

namespace mailapp {

enum ButtonRow : unsigned {
  kNewsStandButtons = 1280,
  kNewsReaderButtons = 1281,
  kNewsWriterButtons = 1282,
  kMailTrayButtons = 1283,  // The mail reader has these, too.
  kMailWriterButtons = 1284,
  kAddressBookButtons = 1285,
};
std::span<const unsigned> ButtonRows();  // all of them; the first one's height is the bar's
ButtonRow ButtonRowOf(WindowKind kind);

}  // namespace mailapp
