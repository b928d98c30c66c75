/*
 * Turns dates typed without a year into real moments, and moments into the texts that the service
 * and the player read. The C library does the calendar and time zone work, with Moment converted
 * to and from its fields. NextMoment and DateRange::Next supply the missing year, and ShownTime
 * uses the same rule for times that the service sends without one.
 */
#include "games/lobby/board/proposal_dates.h"

#include <cstdio>
#include <ctime>

#include "core/base/format.h"
#include "games/client/dialogs/edit_numbers.h"
#include "games/client/objects/proposal.h"
#include "games/client/texts.h"
#include "games/client/ts_app.h"
#include "outside/languages/english/lobby.h"

namespace games {
namespace {

constexpr int kLastHour = 23, kLastMinute = 59, kCentury = 100, kFirstYear = 1900;

Moment FromFields(const std::tm& fields) {
  return {
      kFirstYear + fields.tm_year, {fields.tm_mon + 1, fields.tm_mday}, fields.tm_hour, fields.tm_min, fields.tm_sec};
}

std::tm ToFields(const Moment& moment) {
  std::tm fields{};
  fields.tm_year = moment.year - kFirstYear;
  fields.tm_mon = moment.date.month - 1;
  fields.tm_mday = moment.date.day;
  fields.tm_hour = moment.hour;
  fields.tm_min = moment.minute;
  fields.tm_sec = moment.second;
  // A negative value lets mktime find out from the date whether summer time applies.
  fields.tm_isdst = -1;
  return fields;
}

}  // namespace

Moment Moment::Local(std::int64_t seconds_since_1970) {
  const std::time_t time = seconds_since_1970;
  std::tm fields{};
  return FromFields(*localtime_r(&time, &fields));
}

Moment Moment::Utc(std::int64_t seconds_since_1970) {
  const std::time_t time = seconds_since_1970;
  std::tm fields{};
  return FromFields(*gmtime_r(&time, &fields));
}

std::int64_t Moment::Seconds() const {
  std::tm fields = ToFields(*this);
  return std::mktime(&fields);
}

bool Moment::IsValid() const {
  // The seconds aren't checked.
  return IsValidDate(year, date.month, date.day) && InRange(hour, 0, kLastHour) && InRange(minute, 0, kLastMinute);
}

std::string Moment::Text(bool in_utc) const {
  // Goes through the seconds since 1970 and calls itself once more, now with the UTC fields and no
  // further conversion.
  if (in_utc) return Utc(Seconds()).Text(false);
  return core::FormatStr("%1!02d!/%2!02d!/%3!02d! %4!02d!:%5!02d!:%6!02d!", date.day, date.month, year % kCentury, hour,
                         minute, second);
}

// The present minute counts as today's, since the form offers it.
std::optional<Moment> NextMoment(const Moment& now, MonthDay date, int hour, int minute) {
  // The last second of the minute is compared. At 12:30:20, a choice of 12:30 counts as 12:30:59
  // and stays in this year, while 12:29 moves to the next.
  Moment moment{now.year, date, hour, minute, kLastMinute};
  moment.year += moment < now;
  moment.second = 0;
  return moment.IsValid() ? std::optional(moment) : std::nullopt;
}

DateRange DateRange::Next(const Moment& now, MonthDay start, MonthDay end) {
  // The start alone decides the year. A start on the present day stays in this one.
  return {now.year + (start < now.date), start, end};
}

unsigned DateRange::Fault() const {
  // The order is checked first, so a reversed range gets this answer even if one of its days
  // doesn't exist.
  if (end < start) return text::kSearchWrongOrder;
  if (!Moment{year, start}.IsValid()) return text::kSearchBadStart;
  return Moment{year, end}.IsValid() ? 0u : text::kSearchBadEnd;
}

std::string DateRange::Key(bool in_utc) const {
  return Moment{year, start}.Text(in_utc) + "," + Moment{year, end, kLastHour, kLastMinute, kLastMinute}.Text(in_utc);
}

std::string DateRange::Shown(bool month_first) const {
  const auto shown = [=](MonthDay date) {
    return core::FormatStr(month_first ? "%2!02d!/%1!02d!" : "%1!02d!/%2!02d!", date.day, date.month);
  };
  return shown(start) + " - " + shown(end);
}

std::string ShownTime(const std::string& time, const CTSApp& app, std::int64_t now) {
  if (time == CTSProposal::kNow) return ClientText(text::kBoardNow);
  Moment shown;
  constexpr int kNumbers = 4;
  // All four numbers must be read. Otherwise the text goes back unchanged, even if some fields
  // have been filled by then.
  if (std::sscanf(time.c_str(), "%2d:%2d %2d/%2d", &shown.hour, &shown.minute, &shown.date.day, &shown.date.month) !=
      kNumbers)
    return time;
  if (app.state.utc_dates) {
    // The text has no year, which matters for summer time and on 29 February. It may have passed a moment ago.
    constexpr int kDay = 86400;
    // Looking from a day earlier keeps a time that has just passed in its own year. At 10:05,
    // 10:04 of the same day would otherwise move to next year.
    const Moment yesterday = Moment::Utc(now - kDay);
    shown.year = yesterday.year;
    std::tm fields = ToFields(NextMoment(yesterday, shown.date, shown.hour, shown.minute).value_or(shown));
    // timegm takes the fields as UTC, and Local then applies the offset in force on that day.
    shown = Moment::Local(timegm(&fields));
  }
  const bool month_first = app.settings.HasOption(kOptionMonthFirst);
  return core::FormatStr(month_first ? "%1!02d!:%2!02d! %4!02d!/%3!02d!" : "%1!02d!:%2!02d! %3!02d!/%4!02d!",
                         shown.hour, shown.minute, shown.date.day, shown.date.month);
}

}  // namespace games
