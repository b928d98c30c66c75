// Time on the games link.
#pragma once

#include <chrono>

namespace games {

using LineClock = std::chrono::steady_clock;
using Seconds = std::chrono::duration<double>;

// The environment variable by which tests shorten the protocol's pauses: 20 makes them a twentieth. Time-outs, after
// which the peer counts as lost, keep their length. Both ends of a line should agree on it.
constexpr const char* kPauseDivisorVariable = "TESSARIL_PAUSE_DIVISOR";
int PauseDivisor();

// The real length of a pause in a handshake, or between two repetitions.
inline LineClock::duration Pause(Seconds nominal) {
  return std::chrono::duration_cast<LineClock::duration>(nominal / PauseDivisor());
}

}  // namespace games
