/*
 * Computes the offset of local time and notices when the system's clock is moved. NextZoneChange
 * finds the next change under a fixed rule, and ClockZone derives the offset from its direction,
 * or from the single change of kOther. SetReference, SetClock and IsClockChecked share a pair of
 * clock and tick readings that Resync renews.
 */
#include "core/base/clock.h"

#include <cmath>
#include <cstdlib>
#include <ctime>

#include "platform/base/clock.h"

namespace core {
namespace {

constexpr int kHalfHour = 1800, kHour = 3600, kDay = 86400;

// A Sunday of that month at that hour, universal time: the first on or after the given day.
TimeValue SundayFrom(int year, int month, int day, int hour) {
  TimeValue time = TimeValue::FromFields(year, month, day, hour, 0, 0);
  std::optional<DateFields> fields = time.Split();
  // Weekday 6 is Sunday. Monday, 25 March 2024, has weekday 0, so 6 days are added, which gives
  // the 31st. In a month of 31 days, starting at the 25th finds the last Sunday.
  return fields ? time + (6 - fields->weekday) * kDay : time;
}

ZoneChange SpringChange(int year, ZoneRule rule) {
  if (rule != ZoneRule::kUsa) return {SundayFrom(year, 3, 25, 1), kHour};
  return {year < 2007 ? SundayFrom(year, 4, 1, 2) : SundayFrom(year, 3, 8, 2), kHour};
}

ZoneChange AutumnChange(int year, ZoneRule rule) {
  if (rule != ZoneRule::kUsa) {
    if (year > 1995) return {SundayFrom(year, 10, 25, 1), -kHour};
    return {rule == ZoneRule::kEu ? SundayFrom(year, 9, 24, 1) : SundayFrom(year, 10, 22, 1), -kHour};
  }
  // At 02:00 summer time, which is 01:00 standard time.
  return {year < 2007 ? SundayFrom(year, 10, 25, 1) : SundayFrom(year, 11, 1, 1), -kHour};
}

}  // namespace

ZoneChange NextZoneChange(TimeValue time, ZoneRule rule, int standard_offset) {
  if (rule != ZoneRule::kUk && rule != ZoneRule::kUsa && rule != ZoneRule::kEu) return {};
  // The European clocks change everywhere at once, the American ones by their own time.
  int zone = rule == ZoneRule::kUsa ? standard_offset : 0;
  std::optional<DateFields> fields = time.ToLocalFields(zone);
  if (!fields || (fields->year < 1995 && rule != ZoneRule::kUsa)) return {};
  // The three are in order of time; the next year's spring is needed once the autumn change has
  // passed.
  for (ZoneChange change :
       {SpringChange(fields->year, rule), AutumnChange(fields->year, rule), SpringChange(fields->year + 1, rule)}) {
    // This turns zone time into universal time: with an offset of -18000, 02:00 becomes 07:00.
    change.time = change.time - zone;
    if (time < change.time) return change;
  }
  return {};
}

std::int64_t SystemClock::Seconds() { return GetSystemSeconds(); }
bool SystemClock::SetSeconds(std::int64_t seconds) { return SetSystemSeconds(seconds); }
DWORD SystemClock::Ticks() { return GetTickCount(); }

int SystemClock::Offset() {
  std::time_t now = std::time_t(Seconds());
  std::tm local{};
  localtime_r(&now, &local);
  // The local fields are read as if they were universal, so the difference is the offset: 14:00
  // shown at 12:00 gives 7200.
  TimeValue shown = TimeValue::FromFields(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour,
                                          local.tm_min, local.tm_sec);
  return int(shown.Difference(TimeValue::FromSystemSeconds(now)));
}

// Dividing as double lets 7199 round to 7200, where whole numbers would give 5400. Summer time in
// force at this moment is included.
ClockZone::ClockZone(SystemClock& system)
    : system_(system), standard_offset_(int(std::lround(system.Offset() / double{kHalfHour})) * kHalfHour) {}

TimeValue ClockZone::Now() const { return TimeValue::FromSystemSeconds(system_.Seconds()); }

int ClockZone::OffsetAt(TimeValue time) const {
  std::lock_guard guard(mutex_);
  // A next change of -3600 means that summer time is on, so a standard offset of 3600 gives 7200.
  // Before a change forward, or with none known, it stays 3600.
  if (rule_ != ZoneRule::kOther)
    return standard_offset_ - std::min(NextZoneChange(time, rule_, standard_offset_).adjustment, 0);
  int before = standard_offset_ - std::min(other_.adjustment, 0);
  return time < other_.time ? before : before + other_.adjustment;
}

void ClockZone::SetZoneRule(int standard_offset, ZoneRule rule, ZoneChange other) {
  TimeValue now = Now();
  std::lock_guard guard(mutex_);
  if (rule != ZoneRule::kKeep) {
    rule_ = rule;
    // A change in the past says nothing about the current offset.
    other_ = now < other.time ? other : ZoneChange{};
  }
  standard_offset_ = standard_offset;
}

ZoneChange ClockZone::NextChange(TimeValue time) const {
  std::lock_guard guard(mutex_);
  if (rule_ == ZoneRule::kOther) return time < other_.time ? other_ : ZoneChange{};
  return NextZoneChange(time, rule_, standard_offset_);
}

std::optional<int> ClockZone::SetClock(TimeValue time) {
  std::lock_guard guard(mutex_);
  std::int64_t change = time.Seconds() - system_.Seconds();
  if (!time.IsSet() || !system_.SetSeconds(time.Seconds())) return std::nullopt;
  // Without this, IsClockChecked would take the program's own change for someone else's.
  Resync();
  return int(change);
}

void ClockZone::SetReference() {
  std::lock_guard guard(mutex_);
  checked_ = true;
  Resync();
}

bool ClockZone::IsClockChecked() {
  constexpr int kTolerance = 5;  // seconds; the system may correct its clock in small steps
  std::lock_guard guard(mutex_);
  // From a reference of 1000, 60000 ms later, 1060 is expected: 1064 passes, while 1070 clears
  // checked_ until the next SetReference.
  std::int64_t expected = reference_ + (system_.Ticks() - reference_tick_) / 1000;
  if (std::abs(system_.Seconds() - expected) > kTolerance) checked_ = false;
  // Starting anew at each call keeps small corrections from adding up to more than the tolerance.
  Resync();
  return checked_;
}

// Callers hold mutex_, which is not recursive, so this must not lock it again.
void ClockZone::Resync() {
  reference_ = system_.Seconds();
  reference_tick_ = system_.Ticks();
}

ClockZone& GetClock() {
  static auto& clock = *new ClockZone(*new SystemClock);  // Never destroyed, since threads may use it during exit.
  return clock;
}

}  // namespace core
