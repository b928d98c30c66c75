// For keys and clicks that waited while the user went on to another window.
#pragma once

#include "platform/base/types.h"

// Whether one that was meant for this window is being served. The window is then active, so that what it opens can
// take the focus, but the user keeps the keyboard where he is. His next input there makes his window active again.
bool ActivateForWaitingInput(HWND top);

// Whether a key still waits that the user typed in this window.
bool HasWaitingKeys(HWND top);
