// One entry of the call log: a call, or the sum of several.
#pragma once

#include <cstdint>
#include <string>

#include "core/base/time_value.h"
#include "duvariv/namespace.h"

namespace duvariv {

// An entry of the carrier table, from 1 up, or one of these.
using CarrierId = std::int16_t;
inline constexpr CarrierId kFreeCarrier = 0, kNoCarrier = -1, kCarrierNotFound = -2, kUnknownCarrier = -3;

inline constexpr double kNoCost = -1.0;
inline constexpr std::uint16_t kAllSeats = 0xFFFF;  // of a subtotal
inline constexpr int kSecondsPerDay = 86400;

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

  bool selected = false;  // not stored

  bool IsCall() const { return kind == Kind::kCall; }
  bool IsStoredSummary() const { return kind == Kind::kSummary || kind == Kind::kImportedSummary; }
  bool HasCost() const { return cost >= 0; }
  bool HasFullCost() const { return HasCost() && state != State::kPartlyCostedSummary; }
  // As the clock showed them.
  TimeValue LocalStart() const { return start + start_zone; }
  TimeValue LocalPeriodStart() const { return period_start + period_start_zone; }

  bool operator==(const CallRecord&) const = default;
};

}  // namespace duvariv
