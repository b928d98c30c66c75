/*
 * Describes a time zone from nothing but a function that gives the offset at a moment. The next
 * two changes are found by probing and compared with those of the known rules; the first rule that
 * fits is named, otherwise only the next change is written out.
 */
#include "store/setup/system_zone.h"

#include <ctime>
#include <optional>

#include "core/base/clock.h"

namespace store {

namespace {

constexpr int kDay = 86400, kHour = 3600;

// The first change behind a time, within somewhat more than a year.
std::optional<ZoneChange> NextChange(TimeValue time, const std::function<int(TimeValue)>& offset_at) {
  const int before = offset_at(time);
  // Probes day by day, then halves the day until its ends are one second apart, so `after` is the
  // first second with the new offset.
  for (int day = 1; day <= 370; ++day) {
    TimeValue after = time + std::int64_t{day} * kDay;
    if (offset_at(after) == before) continue;
    TimeValue last = after - kDay;
    while (after.Difference(last) > 1) {
      const TimeValue middle = last + after.Difference(last) / 2;
      (offset_at(middle) == before ? last : after) = middle;
    }
    return ZoneChange{after, offset_at(after) - before};
  }
  return std::nullopt;
}

}  // namespace

std::string SystemZoneText(TimeValue now, const std::function<int(TimeValue)>& offset_at) {
  const int offset = offset_at(now);
  std::optional<ZoneChange> first = NextChange(now, offset_at);
  if (!first || std::abs(first->adjustment) != kHour) return FormatZoneOffset(offset) + ", none";
  std::optional<ZoneChange> second = NextChange(first->time, offset_at);
  // In summer, 7200 with a change of -3600 gives 3600; in winter the change is +3600 and the
  // offset stays.
  const int standard = offset + std::min(first->adjustment, 0);
  const std::string zone = FormatZoneOffset(standard);
  // The first two have the same days since 1996.
  const std::pair<ZoneRule, const char*> rules[] = {
      standard == 0 ? std::pair{ZoneRule::kUk, "uk"} : std::pair{ZoneRule::kEu, "eu"}, {ZoneRule::kUsa, "usa"}};
  for (auto [rule, name] : rules)
    if (NextZoneChange(now, rule, standard) == first &&
        (!second || NextZoneChange(first->time, rule, standard) == second))
      return zone + ", " + name;
  // Whoever reads this adds the summer time that is in force now.
  const TimeValue written = first->time - (offset - standard);
  return zone + ", other, " + (first->adjustment > 0 ? "+1" : "-1") + ", " + written.FormatRfc822(0);
}

std::string SystemZoneText() {
  return SystemZoneText(CurrentTime(), [](TimeValue time) {
    std::time_t seconds = time.Seconds();
    std::tm local{};
    // tm_gmtoff counts seconds east of UTC, summer time included.
    localtime_r(&seconds, &local);
    return static_cast<int>(local.tm_gmtoff);
  });
}

}  // namespace store
