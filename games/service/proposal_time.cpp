/*
 * Turns the dates that clients write into moments, and moments back into text. Parse keeps the
 * form of the text beside the moment, since both the text shown later and the time of expiry
 * depend on it. The caller names UTC or the service's own time zone at each conversion, so one
 * stored moment can be read on either clock.
 */
#include "games/service/proposal_time.h"

#include <chrono>
#include <cstdio>
#include <ctime>

namespace games::service {
namespace {

constexpr int kCentury = 100, kLastYearOfCentury = 69, kTmBaseYear = 1900;
constexpr int kHours = 24, kMinutes = 60, kNoon = 12;
// How long a proposal stays on the board after its time.
constexpr ProposalTime::Moment kGrace = 6 * 3600;

std::tm TimeOn(Clock clock, ProposalTime::Moment moment) {
  const std::time_t time = moment;
  std::tm fields{};
  clock == Clock::kUtc ? gmtime_r(&time, &fields) : localtime_r(&time, &fields);
  return fields;
}

}  // namespace

std::optional<ProposalTime::Moment> ProposalTime::ParseDate(std::string_view text, Clock clock) {
  unsigned day, month, year, hour, minute, second;
  char more;
  constexpr int kFields = 6;
  // The seventh item matches only if something follows the seconds, so a count of six also proves
  // that the text ends there.
  if (std::sscanf(std::string(text).c_str(), "%2u/%2u/%2u %2u:%2u:%2u%c", &day, &month, &year, &hour, &minute, &second,
                  &more) != kFields ||
      year >= kCentury || hour >= kHours || minute >= kMinutes || second >= kMinutes)
    return std::nullopt;
  // 68 becomes 168, the year 2068, while 70 stays 1970.
  if (year <= kLastYearOfCentury) year += kCentury;
  // mktime and timegm would carry 30 February over into March.
  if (!(std::chrono::year(int(kTmBaseYear + year)) / int(month) / int(day)).ok()) return std::nullopt;
  std::tm fields{int(second), int(minute), int(hour), int(day), int(month) - 1, int(year)};
  fields.tm_isdst = -1;
  return clock == Clock::kUtc ? timegm(&fields) : std::mktime(&fields);
}

ProposalTime::Moment ProposalTime::EndOfDay(Moment moment) {
  std::tm local = TimeOn(Clock::kService, moment);
  local.tm_hour = kHours - 1;
  local.tm_min = local.tm_sec = kMinutes - 1;
  // Summer time may change before midnight, so mktime must work it out anew.
  local.tm_isdst = -1;
  return std::mktime(&local);
}

std::optional<ProposalTime> ProposalTime::Parse(std::string_view text, Clock clock, Moment now) {
  ProposalTime time;
  if (text == "NOW" || text.empty()) return time;
  const std::optional<Moment> moment = text == "TODAY" ? now : ParseDate(text, clock);
  if (!moment) return std::nullopt;
  time.form_ = text == "TODAY" ? Form::kToday : Form::kDate;
  time.moment_ = *moment;
  return time;
}

std::string ProposalTime::Text(Clock clock) const {
  if (form_ != Form::kDate) return is_now() ? "NOW" : "TODAY";
  const std::tm time = TimeOn(clock, moment_);
  // The hour after midnight is 00, since clients would show "12:30am" as 12:30.
  const int hour = time.tm_hour > kNoon ? time.tm_hour - kNoon : time.tm_hour;
  char text[64];
  std::snprintf(text, sizeof text, "%02d:%02d%s %02d/%02d", hour, time.tm_min, time.tm_hour >= kNoon ? "pm" : "am",
                time.tm_mday, time.tm_mon + 1);
  return text;
}

bool ProposalTime::HasExpired(Moment now) const {
  // A date of 19:30 lapses after 01:30 the next day.
  return !is_now() && now > (form_ == Form::kToday ? EndOfDay(moment_) : moment_ + kGrace);
}

}  // namespace games::service
