/*
 * Reads a tariff file into periods sorted by their start, and prices calls by them. TariffCost
 * follows a call from its start in pieces, each within one band of one type of day; BandCost
 * prices a piece, and WithCharges completes the sum. If a piece cannot be priced, the whole call
 * has no cost. Faults become alerts in the caller's list, and do not stop the reading of further
 * sections.
 */
#include "duvariv/costs/tariff.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ranges>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/costs/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

TimeValue ParseDate(const std::string& text) {
  int day = 0, month = 0, year = 0;
  // The day comes first, so 03/04/2001 is 3 April. The width of five keeps long digit strings from
  // overflowing an int.
  if (std::sscanf(text.c_str(), "%5d/%5d/%5d", &day, &month, &year) != 3) return {};
  return TimeValue::FromFields(year, month, day, 0, 0, 0);
}

std::chrono::sys_days DateAt(std::int64_t local_seconds) {
  return std::chrono::sys_days(std::chrono::days(local_seconds / kSecondsPerDay));
}

// What the type of day on which a call began adds to the cost of its bands.
double WithCharges(const TariffDay& day, double total, std::int32_t duration) {
  if (!day.final_function.empty())
    total = day.final_function.Evaluate({.c = total, .e = static_cast<double>(duration)}).value_or(kNoCost);
  // This comes before the charges, as a connection charge of 10 would turn a faulty total of -5
  // into a plausible 5.
  if (total < 0 || !std::isfinite(total)) return kNoCost;
  // The connection charge counts towards the minimum: a total of 3 with a charge of 5 and a
  // minimum of 10 costs 10.
  return std::max(total + day.connection_charge, day.minimum_charge);
}

}  // namespace

const TariffDay* TariffPeriod::DayAt(std::chrono::sys_days date) const {
  for (const TariffDay& day : days)
    if (day.HasDate(date)) return &day;
  for (const TariffDay& day : days)
    if (day.HasWeekday(date)) return &day;
  return nullptr;
}

// ---- Reading

Tariff::Tariff(const ProfileStore& file, std::string file_name, std::vector<Alert>& reports)
    : file_name_(std::move(file_name)) {
  for (const ProfileStore::SectionName& section : file.SectionNames())
    if (EqualsNoCase(section.name, kTariffDataSection)) AddSection(file, section.sub, reports);
  // The weekdays of a period may be spread over several sections, so they can be checked only once
  // the sections have been read.
  for (const TariffPeriod& period : periods_) CheckWeekdays(period, reports);
}

void Tariff::AddSection(const ProfileStore& file, const std::string& sub, std::vector<Alert>& reports) {
  const std::string date = file.GetString(kTariffDataSection, sub, "validFrom");
  const TimeValue valid_from = ParseDate(date);
  // A section without a readable date is passed over without a report.
  if (!valid_from.IsSet()) return;
  std::optional<TariffDay> day = TariffDay::Parse(file, sub);
  if (!day) return reports.push_back(Report(date, text::kNoPriceBands));
  // Sections with the same date share a period. A new period goes in at its sorted place, which
  // PeriodAt depends on.
  auto period = std::ranges::lower_bound(periods_, valid_from, {}, &TariffPeriod::valid_from);
  if (period == periods_.end() || period->valid_from != valid_from)
    period = periods_.insert(period, {.valid_from = valid_from});
  // DayAt takes the first match, so where two sections claim the same day, the later one in the
  // file wins.
  period->days.insert(period->days.begin(), std::move(*day));
}

void Tariff::CheckWeekdays(const TariffPeriod& period, std::vector<Alert>& reports) const {
  TariffDay::Weekdays claimed, claimed_twice;
  for (const TariffDay& day : period.days) {
    // This must precede the next line, or each day would clash with itself.
    claimed_twice |= claimed & day.weekdays;
    claimed |= day.weekdays;
  }
  const std::string date = period.valid_from.FormatDate(true, 0);
  if (claimed_twice.any()) reports.push_back(Report(date, text::kWeekdayTwice));
  if (!claimed.all()) reports.push_back(Report(date, text::kWeekdayMissing));
}

Alert Tariff::Report(std::string_view valid_from, unsigned message) const {
  return {.title = LoadString(text::kTariffErrorTitle),
          .lines = {FormatRes(text::kTariffFile, file_name_), FormatRes(text::kTariffSection, valid_from),
                    LoadString(message)}};
}

// ---- Costing

TariffPeriod* Tariff::PeriodAt(std::int64_t local_seconds) {
  for (TariffPeriod& period : periods_ | std::views::reverse)
    if (period.valid_from.Seconds() <= local_seconds) return &period;
  return nullptr;
}

double Tariff::TariffCost(const CallRecord& call, std::vector<Alert>& reports) {
  if (empty() || !call.start.IsSet()) return kNoCost;
  if (call.state == CallRecord::State::kNoCharge) return 0;
  // In 64 bits, so that neither the zone nor the duration can overflow the sum.
  const std::int64_t start = std::int64_t{call.start.Seconds()} + call.start_zone, end = start + call.duration;
  TariffPeriod* period = PeriodAt(start);
  const TariffDay* const first_day = period ? period->DayAt(DateAt(start)) : nullptr;
  if (!first_day) return kNoCost;

  const TariffDay* day = first_day;
  double total = 0;
  for (std::int64_t at = start; at < end;) {
    // A call stays with its type of day for as long as that applies, even on a holiday.
    const std::chrono::sys_days date = DateAt(at);
    // Moves `period` on and tells whether it changed. It cannot become null, as the start had a
    // period and `at` does not go back. After a change, the day has to be looked up again, because
    // `day` still belongs to the old period.
    const bool is_new_period = std::exchange(period, PeriodAt(at)) != PeriodAt(at);
    if (is_new_period || !(day->HasWeekday(date) || day->HasDate(date))) day = period->DayAt(date);
    const int second = static_cast<int>(at % kSecondsPerDay);
    const TariffBand* band = day ? day->BandAt(second) : nullptr;
    if (!band) return kNoCost;
    // A piece ends with its band or with the call. If a band ends at 64800, a call of 120 seconds
    // from 17:59:00 has two pieces of 60 seconds. The loop needs bands that end after the second
    // asked for, or it would not advance.
    const std::int64_t until = std::min(end, at - second + band->end);
    // The function gets the cost so far and the piece's limits in seconds from the start of the
    // call: in that example, s and e are 0 and 60, then 60 and 120.
    const std::optional<double> cost = BandCost(
        *period, *band,
        {.c = total, .s = static_cast<double>(at - start), .e = static_cast<double>(until - start), .t = band->rate},
        reports);
    if (!cost) return kNoCost;
    total += *cost;
    at = until;
  }
  // The charges are those of the day on which the call began. A call of no duration skips the loop
  // and comes here with a total of 0.
  return WithCharges(*first_day, total, call.duration);
}

std::optional<double> Tariff::BandCost(TariffPeriod& period, const TariffBand& band,
                                       const CostExpression::Variables& variables, std::vector<Alert>& reports) const {
  CostExpression::Error error;
  const std::optional<double> cost = band.function.Evaluate(variables, &error);
  // The flag is set only on failure, so a period reports its first error and later ones just leave
  // calls without a cost.
  if (cost || std::exchange(period.has_reported, true)) return cost;
  reports.push_back(Report(period.valid_from.FormatDate(true, 0), error.message));
  if (!error.excerpt.empty()) reports.back().lines.push_back(error.excerpt);
  return std::nullopt;
}

}  // namespace duvariv
