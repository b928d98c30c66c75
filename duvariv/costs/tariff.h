// What one carrier charges: periods that follow each other, each with its types of day.
#pragma once

#include <string>
#include <vector>

#include "core/base/prompts.h"
#include "duvariv/costs/call_record.h"
#include "duvariv/costs/tariff_day.h"

namespace duvariv {

struct TariffPeriod {
  const TariffDay* DayAt(std::chrono::sys_days date) const;  // a named date goes before a weekday

  TimeValue valid_from;  // local midnight; it is valid until the next period begins
  std::vector<TariffDay> days;
  bool has_reported = false;  // an error in a cost function
};

// Faults in the file are added to `reports` for the caller to show.
class Tariff {
 public:
  Tariff() = default;  // leaves every call without a cost
  Tariff(const ProfileStore& file, std::string file_name, std::vector<Alert>& reports);

  bool empty() const { return periods_.empty(); }
  // In minor currency units, or kNoCost.
  double TariffCost(const CallRecord& call, std::vector<Alert>& reports);

 private:
  void AddSection(const ProfileStore& file, const std::string& sub, std::vector<Alert>& reports);
  void CheckWeekdays(const TariffPeriod& period, std::vector<Alert>& reports) const;
  TariffPeriod* PeriodAt(std::int64_t local_seconds);
  std::optional<double> BandCost(TariffPeriod& period, const TariffBand& band,
                                 const CostExpression::Variables& variables, std::vector<Alert>& reports) const;
  Alert Report(std::string_view valid_from, unsigned message) const;

  std::string file_name_;
  std::vector<TariffPeriod> periods_;  // in ascending order
};

}  // namespace duvariv
