// The dates of proposals and of searches. The player gives no year: a day that has passed means next year's.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>

namespace games {

struct MonthDay {
  int month = 0, day = 0;
  auto operator<=>(const MonthDay&) const = default;
};

struct Moment {
  int year = 0;
  MonthDay date;
  int hour = 0, minute = 0, second = 0;
  auto operator<=>(const Moment&) const = default;

  static Moment Local(std::int64_t seconds_since_1970);
  bool IsValid() const;
  std::string Text() const;  // as the service reads it: "24/12/99 18:30:00"
};

// The next such moment, if that is a real one.
std::optional<Moment> NextMoment(const Moment& now, MonthDay date, int hour, int minute);

struct DateRange {
  int year = 0;
  MonthDay start, end;

  // The number of the text that says what is wrong with it, or 0.
  unsigned Fault() const;
  static DateRange Next(const Moment& now, MonthDay start, MonthDay end);
  std::string Key() const;
  std::string Shown(bool month_first) const;
};

// "18:30 24/12" as the player reads dates. Other texts stay as they are.
std::string ShownTime(const std::string& time, bool month_first);

}  // namespace games
