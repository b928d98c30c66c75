// The rules for a number that the service can call back.
#pragma once

#include <string>
#include <string_view>

#include "games/client/settings/ts_registry.h"

namespace games {

// The message about a number that is too short or has another area code; "" for a good or an empty one.
std::string CallBackNumberFault(const CTSRegistry& settings, std::string_view number);

}  // namespace games
