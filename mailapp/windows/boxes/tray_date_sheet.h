// Asks how a tray writes the dates in its columns "Sent" and "Arrived".
#pragma once

#include "platform/base/types.h"
#include "uikit/settings/date_display.h"

namespace mailapp {

// Returns false, and changes nothing, after Cancel.
bool RunTrayDateSheet(HWND owner, uikit::DateDisplay& sent, uikit::DateDisplay& arrived);

}  // namespace mailapp
