// For keys that wait.
#pragma once

#include "platform/base/types.h"

// Whether a key still waits that the user typed in this window.
bool HasWaitingKeys(HWND top);
