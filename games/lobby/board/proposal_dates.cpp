#include "games/lobby/board/proposal_dates.h"

#include <ctime>

#include "core/base/format.h"
#include "games/client/dialogs/edit_numbers.h"
#include "games/client/objects/proposal.h"
#include "games/client/texts.h"
#include "outside/languages/english/lobby.h"

namespace games {
namespace {

constexpr int kLastHour = 23, kLastMinute = 59, kCentury = 100, kFirstYear = 1900;

}  // namespace

Moment Moment::Local(std::int64_t seconds_since_1970) {
  const std::time_t time = seconds_since_1970;
  std::tm local{};
  localtime_r(&time, &local);
  return {kFirstYear + local.tm_year, {local.tm_mon + 1, local.tm_mday}, local.tm_hour, local.tm_min, local.tm_sec};
}

bool Moment::IsValid() const {
  return IsValidDate(year, date.month, date.day) && InRange(hour, 0, kLastHour) && InRange(minute, 0, kLastMinute);
}

std::string Moment::Text() const {
  return core::FormatStr("%1!02d!/%2!02d!/%3!02d! %4!02d!:%5!02d!:%6!02d!", date.day, date.month, year % kCentury, hour,
                         minute, second);
}

// The present minute counts as today's, since the form offers it.
std::optional<Moment> NextMoment(const Moment& now, MonthDay date, int hour, int minute) {
  Moment moment{now.year, date, hour, minute, kLastMinute};
  moment.year += moment < now;
  moment.second = 0;
  return moment.IsValid() ? std::optional(moment) : std::nullopt;
}

DateRange DateRange::Next(const Moment& now, MonthDay start, MonthDay end) {
  return {now.year + (start < now.date), start, end};
}

unsigned DateRange::Fault() const {
  if (end < start) return text::kSearchWrongOrder;
  if (!Moment{year, start}.IsValid()) return text::kSearchBadStart;
  return Moment{year, end}.IsValid() ? 0u : text::kSearchBadEnd;
}

std::string DateRange::Key() const {
  return Moment{year, start}.Text() + "," + Moment{year, end, kLastHour, kLastMinute, kLastMinute}.Text();
}

std::string DateRange::Shown(bool month_first) const {
  const auto shown = [=](MonthDay date) {
    return core::FormatStr(month_first ? "%2!02d!/%1!02d!" : "%1!02d!/%2!02d!", date.day, date.month);
  };
  return shown(start) + " - " + shown(end);
}

std::string ShownTime(const std::string& time, bool month_first) {
  constexpr std::string_view kForm = "hh:mm DD/MM";
  constexpr std::size_t kDay = kForm.find("DD"), kMonth = kForm.find("MM");
  if (time == CTSProposal::kNow) return ClientText(text::kBoardNow);
  if (!month_first || time.size() != kForm.size()) return time;
  return time.substr(0, kDay) + time.substr(kMonth) + "/" + time.substr(kDay, 2);
}

}  // namespace games
