/*
 * Turns one section of a tariff into a TariffDay and tells whether it covers a date and which band
 * holds at a given second. ParseBands leaves the bands sorted and without overlap, each ending
 * where the next begins, and BandAt depends on that. Numbers out of range in the lists of days are
 * skipped in silence.
 */
#include "duvariv/costs/tariff_day.h"

#include <algorithm>

#include "core/base/text.h"
#include "duvariv/costs/call_record.h"

namespace duvariv {
namespace {

constexpr double kHundredths = 100, kHundredthsPerMinute = 60 * kHundredths;

// A comma at the end adds no item, since nothing is left to cut: "10/3," gives one.
std::vector<std::string> SplitAtCommas(std::string text) {
  std::vector<std::string> items;
  while (!text.empty()) items.emplace_back(Trim(CutToken(text, ',')));
  return items;
}

std::vector<TariffBand> ParseBands(const ProfileStore& tariff, std::string_view sub) {
  const std::string usual_function = tariff.GetString(kTariffDataSection, sub, "CostFunction");
  std::vector<TariffBand> bands;
  for (std::string line : tariff.GetValues(kTariffDataSection, sub, "Band")) {
    const std::uint32_t start = ParseNumber(CutToken(line, ';'));
    const auto rate = static_cast<std::int32_t>(ParseNumber(CutToken(line, ';')));
    // A start past midnight is cut to the length of the day, which leaves the band empty. A rate
    // of 150 becomes 0.025 units a second.
    bands.push_back({.start = static_cast<int>(std::min<std::uint32_t>(start, kSecondsPerDay)),
                     .rate = rate / kHundredthsPerMinute,
                     .function = CostExpression(Trim(line).empty() ? usual_function : line)});
  }
  // Ends come from the next band, so the sort comes first. Of two bands with the same start, the
  // later one in the file wins: the earlier ends where it starts and matches no second.
  std::ranges::stable_sort(bands, {}, &TariffBand::start);
  for (std::size_t i = 0; i < bands.size(); ++i)
    bands[i].end = i + 1 < bands.size() ? bands[i + 1].start : kSecondsPerDay;
  return bands;
}

}  // namespace

std::optional<TariffDay> TariffDay::Parse(const ProfileStore& tariff, std::string_view sub) {
  constexpr std::uint32_t kLongestMonth = 31, kMonths = 12;
  const auto value = [&](std::string_view key) { return tariff.GetString(kTariffDataSection, sub, key); };
  TariffDay day{.connection_charge = tariff.GetNumber(kTariffDataSection, sub, "ConCharge", 0) / kHundredths,
                .minimum_charge = tariff.GetNumber(kTariffDataSection, sub, "MinCharge", 0) / kHundredths,
                .final_function = CostExpression(value("FinalFunction")),
                .bands = ParseBands(tariff, sub)};
  if (day.bands.empty()) return std::nullopt;
  // Weekdays count from 1; a 0 wraps round to a huge index and fails the test.
  for (const std::string& item : SplitAtCommas(value("Days")))
    if (const std::uint32_t index = ParseNumber(item) - 1; index < day.weekdays.size()) day.weekdays.set(index);
  for (std::string item : SplitAtCommas(value("Also"))) {
    const std::uint32_t of_month = ParseNumber(CutToken(item, '/')), month = ParseNumber(item);
    // Checked before they are built, as chrono's months and days hold small numbers. An impossible
    // date such as 31/2 is kept, but equals no real one.
    if (of_month <= kLongestMonth && month <= kMonths)
      day.also.push_back(std::chrono::month(month) / std::chrono::day(of_month));
  }
  for (const std::string& item : SplitAtCommas(value("Moveable")))
    if (const std::optional<MoveableDay> found = FindMoveableDay(item)) day.moveable.push_back(*found);
  return day;
}

bool TariffDay::HasWeekday(std::chrono::sys_days date) const {
  return weekdays[std::chrono::weekday(date).iso_encoding() - 1];
}

bool TariffDay::HasDate(std::chrono::sys_days date) const {
  if (also.empty() && moveable.empty()) return false;
  const std::chrono::year_month_day fields(date);
  return std::ranges::count(also, fields.month() / fields.day()) ||
         std::ranges::any_of(moveable, [&](MoveableDay day) { return DateOf(day, fields.year()) == date; });
}

const TariffBand* TariffDay::BandAt(int second) const {
  for (const TariffBand& band : bands)
    if (band.start <= second && second < band.end) return &band;
  return nullptr;
}

}  // namespace duvariv
