#include "core/base/time_value.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>

#include "core/base/clock.h"
#include "core/base/format.h"
#include "core/base/text.h"

namespace core {
namespace {

constexpr int kHalfHour = 1800, kHour = 3600;
constexpr std::int64_t kFileTicksPerSecond = 10'000'000, kSecondsFrom1601To1970 = 11'644'473'600;
constexpr std::int64_t kLastSecond = 4102444799;  // of 2099
constexpr int kWidestZone = 14 * 3600;
constexpr std::string_view kDate = "%3!lu! %9 %1!04lu!";
constexpr std::string_view kTime = "%4!02lu!:%5!02lu!:%6!02lu!";

}  // namespace

TimeValue TimeValue::FromFields(int year, int month, int day, int hour, int minute, int second) {
  using namespace std::chrono;
  if (year < 1970 || year > 2099 || month < 1 || month > 12 || day < 1 || day > 31 || hour < 0 || hour > 23 ||
      minute < 0 || minute > 59 || second < 0 || second > 61)
    return {};
  year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
  if (!date.ok()) return {};
  seconds time = sys_days(date).time_since_epoch() + hours(hour) + minutes(minute) + seconds(std::min(second, 59));
  return TimeValue(std::uint32_t(time.count()));
}

TimeValue TimeValue::FromSystemSeconds(std::int64_t seconds) {
  return seconds >= 0 && seconds <= kLastSecond ? TimeValue(std::uint32_t(seconds)) : TimeValue();
}

TimeValue TimeValue::FromFileTime(std::uint64_t ticks) {
  return FromSystemSeconds(std::int64_t(ticks / kFileTicksPerSecond) - kSecondsFrom1601To1970);
}

TimeValue TimeValue::FromBuildStamp(std::string_view date, std::string_view time) {
  if (date.size() < 11 || time.size() < 8) return {};
  auto month = std::ranges::find(kMonthNames, date.substr(0, 3));
  TimeValue local = FromFields(int(ParseNumber(date.substr(7))), int(month - std::begin(kMonthNames)) + 1,
                               int(ParseNumber(date.substr(4, 2))), int(ParseNumber(time)),
                               int(ParseNumber(time.substr(3))), int(ParseNumber(time.substr(6))));
  bool summer = NextZoneChange(local, ZoneRule::kUk, 0).adjustment < 0;
  return summer ? local - kHour : local;
}

TimeValue TimeValue::operator+(std::int64_t seconds) const {
  if (!IsSet()) return {};
  return TimeValue(std::uint32_t(std::clamp<std::int64_t>(seconds_ + seconds, 0, kLastSecond)));
}

std::optional<DateFields> TimeValue::ToLocalFields(int zone) const {
  using namespace std::chrono;
  if (!IsSet()) return std::nullopt;
  if (zone == kLocalZone) zone = GetClock().OffsetAt(*this);
  sys_seconds time{seconds(std::int64_t(seconds_) + zone)};
  sys_days midnight = floor<days>(time);
  year_month_day date(midnight);
  hh_mm_ss clock(time - midnight);
  return DateFields{int(date.year()),
                    int(unsigned(date.month())),
                    int(unsigned(date.day())),
                    int(clock.hours().count()),
                    int(clock.minutes().count()),
                    int(clock.seconds().count()),
                    int(weekday(midnight).iso_encoding()) - 1};
}

std::string TimeValue::Format(std::string_view format, int zone) const {
  if (zone == kLocalZone && IsSet()) zone = GetClock().OffsetAt(*this);
  std::optional<DateFields> fields = ToLocalFields(zone);
  if (!fields) return {};
  return FormatStr(format, fields->year, fields->month, fields->day, fields->hour, fields->minute, fields->second,
                   fields->weekday, kWeekdayNames[fields->weekday], kMonthNames[fields->month - 1],
                   FormatZoneOffset(zone), fields->year % 100);
}

std::string TimeValue::FormatRfc822(int zone) const {
  return Format("%8, " + std::string(kDate) + " " + std::string(kTime) + " %10", zone);
}

std::string TimeValue::FormatLong(int zone) const {
  return Format("%8, " + std::string(kDate) + " " + std::string(kTime), zone);
}

std::string TimeValue::FormatDate(bool with_weekday, int zone) const {
  return Format((with_weekday ? "%8, " : "") + std::string(kDate), zone);
}

std::string TimeValue::FormatTime(int zone) const { return Format(kTime, zone); }

std::string TimeValue::FormatMboxDate(int zone) const {
  return Format("%8 %9%3!3lu! " + std::string(kTime) + " %1!lu!", zone);
}

TimeValue CurrentTime() { return GetClock().Now(); }

std::string FormatZoneOffset(int zone) {
  if (zone == kLocalZone) zone = LocalZoneOffset();
  int minutes = std::abs(zone) / 60;
  return FormatStr("%1!c!%2!02ld!%3!02ld!", zone < 0 ? '-' : '+', minutes / 60, minutes % 60);
}

int LocalZoneOffset() { return GetClock().ZoneOffset(); }

int ZoneOffsetToHalfHours(int zone) { return std::clamp(zone, -kWidestZone, kWidestZone) / kHalfHour; }

int ZoneHalfHoursToOffset(std::int8_t half_hours) {
  return std::clamp(half_hours * kHalfHour, -kWidestZone, kWidestZone);
}

}  // namespace core
