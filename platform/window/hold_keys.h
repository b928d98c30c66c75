// For work that serves messages while the user may already be typing for the window that comes next.
#pragma once

#include "platform/base/types.h"

// While on, what is typed into the top-level window waits in the queue. It then goes to whichever window has the focus.
void HoldKeys(HWND top, bool on);
// The same for keys and clicks, which stay in their order. What the user does in the owner afterwards waits, too: a
// click may close the window, and the next one open it again. A box that opens over both takes its input as ever.
void HoldInput(HWND top, bool on);
