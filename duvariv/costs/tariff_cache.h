// What calls cost. A carrier's tariff is read when it is first needed, and not again while the program runs.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/base/text.h"
#include "duvariv/costs/carrier_table.h"
#include "duvariv/costs/tariff.h"

namespace duvariv {

class TariffCache {
 public:
  TariffCache(std::string folder, const CarrierTable& carriers) : folder_(std::move(folder)), carriers_(carriers) {}

  // In minor currency units, or kNoCost. It shows nothing, so it may be called from a timer or in the midst of a list.
  double CallCost(const CallRecord& call);
  // After a tariff was installed: the carriers that had none are looked for again.
  void ForgetMissing();
  // Shows the faults that were found in tariffs since the last time.
  void ShowReports();

 private:
  Tariff LoadTariff(const std::string& carrier);

  const std::string folder_;
  const CarrierTable& carriers_;
  std::map<std::string, Tariff, LessNoCase> tariffs_;  // by name, since the number of a carrier may be reused
  std::vector<Alert> reports_;
};

}  // namespace duvariv
