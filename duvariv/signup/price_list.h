// The provider's prices, from the section [OLR] of its price list. They are texts, which the pages show as they are.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "duvariv/namespace.h"

namespace duvariv {

struct Price {
  bool operator==(const Price&) const = default;

  std::string without_vat, with_vat;
};

struct PriceList {
  const Price& Regular(bool annually) const { return annually ? annual : monthly; }
  const Price& First(bool annually) const { return annually ? first_year : first_month; }

  bool operator==(const PriceList&) const = default;

  bool is_online = true;       // otherwise the account is opened by telephone
  std::string trial_period;    // "30 day", before the words "trial period"
  std::string trial_duration;  // "30 days"
  bool is_free_to_join = false;
  Price monthly, annual, joining_fee;
  Price first_month, first_year;  // with the joining fee
};

// None when prices are missing or contradict each other.
std::optional<PriceList> ParsePriceList(std::string_view text);
std::optional<PriceList> ReadPriceList(const std::string& folder);

}  // namespace duvariv
