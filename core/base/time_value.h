// A point in time, as records, keys and windows keep it: 4 bytes, seconds since 1970 in universal time.
//
// The range is 1970 to 2099. All bits set mean "no time", which sorts last and formats as "". Zones are seconds east of
// universal time.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace core {

constexpr int kLocalZone = -1;  // the zone in force here at that time

struct DateFields {
  int year = 0, month = 0, day = 0;  // 1999, 1-12, 1-31
  int hour = 0, minute = 0, second = 0;
  int weekday = 0;  // 0 is Monday
};

class TimeValue {
 public:
  constexpr TimeValue() = default;
  constexpr explicit TimeValue(std::uint32_t seconds) : seconds_(seconds) {}

  // No time when a field is out of range. The seconds 60 and 61 count as 59.
  static TimeValue FromFields(int year, int month, int day, int hour, int minute, int second);
  static TimeValue FromSystemSeconds(std::int64_t seconds);  // as files and the system clock have it
  static TimeValue FromFileTime(std::uint64_t ticks);        // of 100 ns since 1601, as some mailers send it
  // The compiler's date and time, taken as United Kingdom time.
  static TimeValue FromBuildStamp(std::string_view date, std::string_view time);

  constexpr std::uint32_t Seconds() const { return seconds_; }
  constexpr bool IsSet() const { return seconds_ != 0xFFFFFFFF; }
  constexpr auto operator<=>(const TimeValue&) const = default;
  std::int64_t Difference(TimeValue other) const { return std::int64_t(seconds_) - other.seconds_; }
  // Adds seconds. An unset time stays unset, and the result is clamped to the range.
  TimeValue operator+(std::int64_t seconds) const;
  TimeValue operator-(std::int64_t seconds) const { return *this + -seconds; }

  std::optional<DateFields> Split() const { return ToLocalFields(0); }
  std::optional<DateFields> ToLocalFields(int zone = kLocalZone) const;

  // By a template with the inserts %1 year, %2 month, %3 day, %4 hour, %5 minute, %6 second, %7 number of the weekday,
  // %8 its name, %9 name of the month, %10 zone, %11 year in the century.
  std::string Format(std::string_view format, int zone = kLocalZone) const;
  std::string FormatRfc822(int zone = kLocalZone) const;                   // Thu, 4 Mar 1999 11:36:56 +0000
  std::string FormatLong(int zone = kLocalZone) const;                     // Thu, 4 Mar 1999 11:36:56
  std::string FormatDate(bool with_weekday, int zone = kLocalZone) const;  // Thu, 4 Mar 1999
  std::string FormatTime(int zone = kLocalZone) const;                     // 11:36:56
  std::string FormatMboxDate(int zone = kLocalZone) const;                 // Thu Mar  4 11:36:56 1999

 private:
  std::uint32_t seconds_ = 0xFFFFFFFF;
};

TimeValue CurrentTime();

inline constexpr std::string_view kMonthNames[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                                   "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
inline constexpr std::string_view kWeekdayNames[] = {"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"};

std::string FormatZoneOffset(int zone);  // +0130
int LocalZoneOffset();                   // now
// Zones as records and headers keep them, in a signed byte; at most 14 hours.
int ZoneOffsetToHalfHours(int zone);
int ZoneHalfHoursToOffset(std::int8_t half_hours);

}  // namespace core
