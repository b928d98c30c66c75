// The wheel for windows that draw their own scroll bar. Windows with WS_VSCROLL get WM_VSCROLL instead.
#pragma once

#include "platform/base/types.h"

// Goes to the window under the mouse, then to its parents, until one returns true. lParam: lines, downwards positive.
constexpr UINT WM_MOUSEWHEEL = 0x020A;
