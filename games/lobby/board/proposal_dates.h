// The dates of proposals and of searches. The player gives no year: a day that has passed means next year's.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/clock.h"

namespace games {

class CTSApp;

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
  static Moment Utc(std::int64_t seconds_since_1970);
  std::int64_t Seconds() const;  // since 1970, with this as the player's local time
  bool IsValid() const;
  // As the service reads it: "24/12/99 18:30:00". A service that doesn't know UTC takes it for its own local time.
  std::string Text(bool in_utc) const;
};

// The next such moment, if that is a real one.
std::optional<Moment> NextMoment(const Moment& now, MonthDay date, int hour, int minute);

struct DateRange {
  int year = 0;
  MonthDay start, end;

  // The number of the text that says what is wrong with it, or 0.
  unsigned Fault() const;
  static DateRange Next(const Moment& now, MonthDay start, MonthDay end);
  std::string Key(bool in_utc) const;
  std::string Shown(bool month_first) const;
};

// A proposal's time, such as "18:30 24/12", on the player's clock and as they read dates. Other texts stay as they are.
std::string ShownTime(const std::string& time, const CTSApp& app, std::int64_t now = GetSystemSeconds());

}  // namespace games
