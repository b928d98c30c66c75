// Sums of calls. A summary holds the calls of one period that share user, carrier, number and connection.
#pragma once

#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "duvariv/costs/ledger/call_periods.h"

namespace duvariv {

// A summary or subtotal without calls. Its moments are local times, so its zones are 0.
CallRecord EmptySum(CallRecord::Kind kind, const Period& period);
// The part is a call or another sum. If it has no cost, the sum's cost becomes a lower bound.
void AddToSum(CallRecord& sum, const CallRecord& part);

// What tells a summary from the others: the end of its period, seat, carrier, and number and connection in any case.
using SummaryKey = std::tuple<TimeValue, std::uint16_t, CarrierId, std::string, std::string>;
SummaryKey KeyOf(const CallRecord& record, TimeValue period_end);
inline SummaryKey KeyOf(const CallRecord& sum) { return KeyOf(sum, sum.LocalStart()); }

class CallSummaries {
 public:
  explicit CallSummaries(CallRecord::Kind kind) : kind_(kind) {}

  // Adds a call, or a whole summary, to its summary for that period.
  void Summarise(const CallRecord& record, const Period& period);
  std::vector<CallRecord> Take();

 private:
  const CallRecord::Kind kind_;
  std::map<SummaryKey, CallRecord> summaries_;
};

}  // namespace duvariv
