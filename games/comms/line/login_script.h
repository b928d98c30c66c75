// The dialogue with a terminal server that follows a modem's connection.
#pragma once

#include <chrono>

#include "games/comms/stack/line_settings.h"

namespace games {

// How long each prompt is waited for.
inline constexpr std::chrono::seconds kPromptTimeout{30};

// Waits for each prompt of the login script and sends its reply. Stops as soon as one of the two functions fails.
[[nodiscard]] bool RunLoginScript(const LineSettings& settings, auto await, auto write) {
  for (std::size_t step = 0; step < settings.expected.size(); ++step) {
    if (settings.expected[step].empty()) continue;
    if (!await(settings.expected[step])) return false;
    if (step < settings.replies.size() && !settings.replies[step].empty() && !write(settings.replies[step] + "\r"))
      return false;
  }
  return true;
}

}  // namespace games
