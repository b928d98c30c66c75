// Long files are posted as several messages whose subjects count them: "plan.zip [2/5]", "plan part 2 of 5".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "message/namespace.h"

namespace message {

struct PartCounter {
  std::string key;  // the same for all parts: "plan.zip [5]"
  std::uint16_t number = 0, total = 0;
};

// Returns the last counter in the subject. A date such as "12/31/1999" is not a counter.
std::optional<PartCounter> ParsePartCounter(std::string_view subject);

}  // namespace message
