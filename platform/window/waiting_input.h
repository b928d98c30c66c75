// For what opens inside a window after the user has gone on to another.
#pragma once

#include "platform/base/types.h"

// Whether input is being served that had waited since before that. The window is then active, so that what opens can
// take the focus, but the user keeps the keyboard where he is. His next input there makes his window active again.
bool ActivateForWaitingInput(HWND top);
