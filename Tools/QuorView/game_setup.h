// The page that shows and changes where a game's program lies, and the search for it.
#pragma once

#include <string_view>

#include "platform/window/window.h"

namespace quorview {

HWND CreateSetupPage(HWND parent);
void ShowGameSetup(HWND page, std::string_view game);

// The LocateCall for the plug-ins' Launch. It searches the disks while the windows stay responsive, and tells the user
// if the file isn't found. Call it on the windows' thread.
const char* LocateGame(const char* file_name);
bool SearchRuns();

}  // namespace quorview
