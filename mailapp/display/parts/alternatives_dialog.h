// Lets the user choose between the alternatives of a message when they don't fit on buttons.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/base/types.h"

namespace mailapp {

// Returns nothing if the user cancels.
std::optional<std::size_t> ChooseAlternative(HWND owner, const std::vector<std::string>& names, std::size_t current);

}  // namespace mailapp
