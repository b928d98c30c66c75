// The program's clock: universal time from the system, and the local zone by the rule that the site has chosen.
#pragma once

#include <cstdint>
#include <functional>
#include <mutex>

#include "core/base/time_value.h"

namespace core {

// When the clocks change. The site's settings name them "none", "uk", "usa", "eu" and "other".
enum class ZoneRule { kNone = 0, kUk = 1, kUsa = 2, kEu = 3, kOther = 4, kKeep = 5 };

struct ZoneChange {
  TimeValue time;      // unset when none is known
  int adjustment = 0;  // 3600 when the clocks go forward, -3600 when they go back
  bool operator==(const ZoneChange&) const = default;
};

// The first change after a time under one of the fixed rules; the American one depends on the zone.
ZoneChange NextZoneChange(TimeValue time, ZoneRule rule, int standard_offset);

class ClockZone {
 public:
  // Begins with the system's own offset in half hours, and no rule.
  ClockZone();
  // Tests bring a clock of their own.
  ClockZone(std::function<std::int64_t()> system_seconds, int system_offset);

  TimeValue Now() const;
  int ZoneOffset() const { return OffsetAt(Now()); }
  int OffsetAt(TimeValue time) const;

  // For kOther, the one change that is set. kKeep sets the offset only.
  void SetZoneRule(int standard_offset, ZoneRule rule, ZoneChange other = {});
  ZoneChange NextChange(TimeValue time) const;

 private:
  std::function<std::int64_t()> system_seconds_;
  mutable std::mutex mutex_;  // guards what follows
  int standard_offset_;
  ZoneRule rule_ = ZoneRule::kNone;
  ZoneChange other_;
};

ClockZone& GetClock();

}  // namespace core
