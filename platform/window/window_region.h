// Gives a window a shape other than its rectangle. What lies outside is neither drawn nor hit by the mouse.
#pragma once

#include <optional>

#include "platform/draw/region.h"

// The region is counted from the window's top left corner; none gives the rectangle back.
bool SetWindowRgn(HWND window, std::optional<Region> region);
