// The dialog in which the user says which program fetches URLs, and when.
#pragma once

#include "platform/base/types.h"

namespace mailapp {

// On OK the user's settings are changed and saved.
void ShowOfflineBrowsingDialog(HWND owner);

}  // namespace mailapp
