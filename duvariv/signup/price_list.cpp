#include "duvariv/signup/price_list.h"

#include "core/file/profile_store.h"
#include "core/file/xfile.h"
#include "duvariv/signup/sign_up_files.h"

namespace duvariv {
namespace {

constexpr std::string_view kSection = "OLR";

bool IsGiven(const Price& price) { return !price.without_vat.empty() && !price.with_vat.empty(); }

bool DiffersInBoth(const Price& a, const Price& b) {
  return a.without_vat != b.without_vat && a.with_vat != b.with_vat;
}

void FillGaps(Price& price, const Price& from) {
  if (price.without_vat.empty()) price.without_vat = from.without_vat;
  if (price.with_vat.empty()) price.with_vat = from.with_vat;
}

bool IsValid(const PriceList& list) {
  if (list.trial_period.empty() || list.trial_duration.empty() || !IsGiven(list.monthly) || !IsGiven(list.annual))
    return false;
  if (list.is_free_to_join)
    return list.first_month == list.monthly && list.first_year == list.annual && list.joining_fee == Price();
  return DiffersInBoth(list.first_month, list.monthly) && DiffersInBoth(list.first_year, list.annual) &&
         IsGiven(list.joining_fee);
}

}  // namespace

std::optional<PriceList> ParsePriceList(std::string_view text) {
  ProfileStore file;
  file.Parse(text);
  const auto price = [&](const std::string& name) {
    return Price{file.GetString(kSection, "", "Ex" + name), file.GetString(kSection, "", "In" + name)};
  };
  PriceList list{.is_online = file.GetBool(kSection, "", "Olr", true),
                 .trial_period = file.GetString(kSection, "", "TrialPeriod"),
                 .trial_duration = file.GetString(kSection, "", "TrialPeriods"),
                 .is_free_to_join = file.GetBool(kSection, "", "JoinFree", false),
                 .monthly = price("Monthly"),
                 .annual = price("Annual"),
                 .joining_fee = price("Join"),
                 .first_month = price("FirstMonth"),
                 .first_year = price("FirstYear")};
  if (list.is_free_to_join) {
    FillGaps(list.first_month, list.monthly);
    FillGaps(list.first_year, list.annual);
  }
  return IsValid(list) ? std::optional(list) : std::nullopt;
}

std::optional<PriceList> ReadPriceList(const std::string& folder) {
  // It may have come from a disc that can't be written.
  XFile stored;
  DWORD error = 0;
  if (!stored.Open(folder + std::string(kPriceListFile.name), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING,
                   FILE_ATTRIBUTE_NORMAL, &error))
    return std::nullopt;
  return ParsePriceList(stored.ReadAll().value_or(""));
}

}  // namespace duvariv
