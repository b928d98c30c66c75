// One DATA section of a tariff file: the prices of one type of day. tariffs/SAMPLE.CST shows the keys.
#pragma once

#include <bitset>
#include <chrono>
#include <optional>
#include <string_view>
#include <vector>

#include "core/file/profile_store.h"
#include "duvariv/costs/cost_expression.h"
#include "duvariv/costs/moveable_days.h"
#include "duvariv/namespace.h"

namespace duvariv {

inline constexpr std::string_view kTariffDataSection = "DATA";

struct TariffBand {
  int start = 0, end = 0;  // seconds of the local day
  double rate = 0;         // minor currency units per second
  CostExpression function;
};

struct TariffDay {
  using Weekdays = std::bitset<7>;  // Monday first

  // Returns none for a section without a band.
  static std::optional<TariffDay> Parse(const ProfileStore& tariff, std::string_view sub);

  bool HasWeekday(std::chrono::sys_days date) const;
  bool HasDate(std::chrono::sys_days date) const;  // under Also or Moveable
  const TariffBand* BandAt(int second) const;      // null before the first one

  Weekdays weekdays;
  std::vector<std::chrono::month_day> also;
  std::vector<MoveableDay> moveable;
  double connection_charge = 0, minimum_charge = 0;  // in minor currency units
  CostExpression final_function;
  std::vector<TariffBand> bands;  // in ascending order
};

}  // namespace duvariv
