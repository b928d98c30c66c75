// The way to LARKMOOR.
#pragma once

#include "platform/base/types.h"

namespace duvariv {

// Brings it to the front if it runs; else starts it for the signed-on user, whom it asks for the password itself.
void StartMailProgram(HWND owner);

}  // namespace duvariv
