// The page that shows and changes where a game's program lies, and the search for it.
#pragma once

#include <string_view>

#include "platform/window/window.h"

namespace quorview {

HWND CreateSetupPage(HWND parent);
void ShowGameSetup(HWND page, std::string_view game);

// What the plug-ins' Launch calls (LocateCall): searches the disks while the windows go on, and tells the user when the
// file isn't there. On the windows' thread.
const char* LocateGame(const char* file_name);
bool SearchRuns();

}  // namespace quorview
