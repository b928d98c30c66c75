// One entry of the call log: a call, or the sum of several.
#pragma once

#include <cstdint>
#include <string>

#include "core/base/time_value.h"
#include "duvariv/names.h"

namespace duvariv {

// An entry of the carrier table, from 1 up, or one of these.
using CarrierId = std::int16_t;
inline constexpr CarrierId kFreeCarrier = 0, kNoCarrier = -1, kCarrierNotFound = -2, kUnknownCarrier = -3;

inline constexpr double kNoCost = -1.0;

struct CallRecord {
  enum class Kind : std::uint8_t {
    kCall,
    kSummary,  // made by summarising or expiry
    kImportedSummary,
    kShownSummary,  // this kind and the next are never stored
    kSubtotal,
  };
  enum class State : std::uint8_t {
    kDialled,
    kConnected,  // in the log: the program stopped during the call
    kCompleted,
    kNoCharge,
    kCostedSummary,
    kPartlyCostedSummary,
    kClosed,  // no call
  };

  TimeValue start;  // of a summary: the last moment that it covers
  int start_zone = LocalZoneOffset();
  TimeValue period_start;  // of a summary only
  int period_start_zone = 0;
  std::int32_t duration = 0;  // the seconds that are charged
  double cost = kNoCost;      // in minor currency units
  std::uint16_t seat = 0;
  CarrierId carrier = kUnknownCarrier;
  Kind kind = Kind::kCall;
  State state = State::kClosed;
  std::string number, connection;

  // These are not stored.
  bool selected = false;
  int merged_count = 0, uncosted_count = 0;

  bool operator==(const CallRecord&) const = default;
};

}  // namespace duvariv
