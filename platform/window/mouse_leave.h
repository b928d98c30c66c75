// Tells windows that the mouse has gone from the whole top-level window, when none of them sees it move any more.
#pragma once

#include "platform/window/window.h"

constexpr UINT WM_MOUSELEAVE = 0x02A3;  // goes to the window that the mouse was over

namespace input {
void MouseLeft(HWND top);  // called by the display, on its own thread
}
