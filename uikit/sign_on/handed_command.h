// A second start of a program hands its command, such as "mailto:ann@example.com", to the copy that runs already. The
// text lies in shared memory, whose number a registered message brings to all programs.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace uikit {

UINT KickerMessage();  // its wParam is that number

// Returns false when nobody has taken the command within a few seconds.
[[nodiscard]] bool HandCommandOver(std::string_view command);
// Returns "" when there is none under that number, or when it is meant for another program.
std::string TakeHandedCommand(DWORD number, const std::function<bool(std::string_view)>& is_ours);

}  // namespace uikit
