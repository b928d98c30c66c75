// Keeps a top-level window above those of all other programs, or no longer.
#pragma once

#include "platform/base/types.h"

void SetTopmost(HWND window, bool on);
