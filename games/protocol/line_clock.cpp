/*
 * Reads the divisor from the environment at each call; unset, unreadable or too small gives 1, so
 * Pause never divides by zero.
 */
#include "games/protocol/line_clock.h"

#include <algorithm>
#include <cstdlib>

namespace games {

int PauseDivisor() {
  constexpr int kMost = 1000;
  const char* text = std::getenv(kPauseDivisorVariable);
  return text ? std::clamp(std::atoi(text), 1, kMost) : 1;
}

}  // namespace games
