/*
 * Loads the choices for sorting, grouping and expiry from a profile store and writes them back.
 * Read replaces numbers outside the known choices with defaults and puts the billing dates in
 * order, so that code using the settings can rely on both.
 */
#include "duvariv/costs/ledger/cost_settings.h"

#include <algorithm>

#include "core/base/text.h"
#include "duvariv/costs/call_log.h"

namespace duvariv {
namespace {

constexpr std::string_view kDates = "DATES", kDate = "Date", kSort = "Sort", kReverse = "Reverse",
                           kSubtotalOpt = "SubtotalOpt", kExpireOpt = "ExpireOpt", kExpireCount = "ExpireCount";

template <class Choice>
Choice ReadChoice(const ProfileStore& settings, std::string_view key, Choice usual, Choice last) {
  const std::uint32_t number = settings.GetNumber(kCostSection, "", key, static_cast<std::uint32_t>(usual));
  // This checks the upper limit alone, so it suffices for choices numbered from 0 without a gap.
  return number <= static_cast<std::uint32_t>(last) ? static_cast<Choice>(number) : usual;
}

}  // namespace

CostSettings CostSettings::Read(const ProfileStore& settings) {
  CostSettings read{
      .sort = ReadChoice(settings, kSort, SortKey::kDate, std::ranges::max(kSortKeys)),
      .reverse = settings.GetBool(kCostSection, "", kReverse, false),
      .grouping = {.option = ReadChoice(settings, kSubtotalOpt, SubtotalOpt::kNone, SubtotalOpt::kBillingDates)},
      .expiry = {ReadChoice(settings, kExpireOpt, ExpireOpt::kNever, ExpireOpt::kKeepMonths),
                 std::min(settings.GetNumber(kCostSection, "", kExpireCount, 0), Expiry::kLargestCount)}};
  // SortKey has a gap: 7 passes the limit of 8 in ReadChoice but is no key, so it becomes kDate
  // here.
  if (std::ranges::find(kSortKeys, read.sort) == std::end(kSortKeys)) read.sort = SortKey::kDate;
  for (const std::string& value : settings.GetValues(kCostSection, kDates, kDate))
    if (const TimeValue date(ParseNumber(value, 0)); date.IsSet()) read.grouping.billing_dates.push_back(date);
  // CallPeriods does a binary search on these dates, which needs them in ascending order whatever
  // their order in the file.
  std::ranges::sort(read.grouping.billing_dates);
  return read;
}

void CostSettings::Write(ProfileStore& settings) const {
  settings.SetNumber(kCostSection, "", kSort, static_cast<std::uint32_t>(sort));
  settings.SetBool(kCostSection, "", kReverse, reverse);
  settings.SetNumber(kCostSection, "", kSubtotalOpt, static_cast<std::uint32_t>(grouping.option));
  settings.SetNumber(kCostSection, "", kExpireOpt, static_cast<std::uint32_t>(expiry.option));
  // While nothing expires, the stored count is left as it is.
  if (expiry.option != ExpireOpt::kNever) settings.SetNumber(kCostSection, "", kExpireCount, expiry.count);
  // The dates share one key and are added one by one, so the old ones have to go first, or dates
  // would pile up with each write and removed ones would stay.
  settings.RemoveSection(kCostSection, kDates);
  for (const TimeValue date : grouping.billing_dates) settings.AddNumber(kCostSection, kDates, kDate, date.Seconds());
}

}  // namespace duvariv
