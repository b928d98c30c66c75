// Notes for a developer who runs the program under a debugger.
#pragma once

#include <string_view>

// Writes to standard error while a debugger is attached, and does nothing otherwise.
void OutputDebugString(std::string_view text);
