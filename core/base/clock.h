// The program's clock: universal time from the system, and the local zone by the rule that the site has chosen.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

#include "core/base/time_value.h"
#include "platform/base/types.h"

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

// The system's clock; tests bring one of their own.
class SystemClock {
 public:
  virtual ~SystemClock() = default;
  virtual std::int64_t Seconds();
  virtual bool SetSeconds(std::int64_t seconds);  // Returns false without the privilege.
  virtual DWORD Ticks();
  virtual int Offset();  // Returns the current offset of local time.
};

class ClockZone {
 public:
  // Begins with the system's own offset in half hours, and no rule.
  explicit ClockZone(SystemClock& system);

  TimeValue Now() const;
  int ZoneOffset() const { return OffsetAt(Now()); }
  int OffsetAt(TimeValue time) const;

  // `other` is the single change that kOther uses. kKeep sets the offset only.
  void SetZoneRule(int standard_offset, ZoneRule rule, ZoneChange other = {});
  ZoneChange NextChange(TimeValue time) const;

  // Sets the system's clock. Returns the adjustment in seconds, or nothing if the system refuses.
  std::optional<int> SetClock(TimeValue time);
  // Records that the clock was checked against a time server. This holds until someone else sets the clock.
  void SetReference();
  bool IsClockChecked();

 private:
  void Resync();

  SystemClock& system_;
  mutable std::mutex mutex_;  // guards what follows
  bool checked_ = false;
  std::int64_t reference_ = 0;  // the clock at the reference tick
  DWORD reference_tick_ = 0;
  int standard_offset_;
  ZoneRule rule_ = ZoneRule::kNone;
  ZoneChange other_;
};

ClockZone& GetClock();

}  // namespace core
