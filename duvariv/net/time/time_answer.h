// What a time server's answer (RFC 868) means for the clock.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/clock.h"

namespace duvariv {

// Returns nothing unless the datagram has exactly four bytes.
std::optional<core::TimeValue> DecodeTimeAnswer(std::string_view datagram);

struct TimeVerdict {
  bool is_final = true;  // false when the answer took too long to say much
  std::vector<std::string> log;
  unsigned alert = 0;  // a text for the user, if the zone or the clock needs a look
};

// Compares the clock with the server's time, and sets it if that is wanted. It is never moved by more than 80 minutes.
TimeVerdict CheckClock(core::ClockZone& clock, core::TimeValue server, std::uint32_t round_trip_ms, bool set_clock);

}  // namespace duvariv
