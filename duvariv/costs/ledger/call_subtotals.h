// Breaks a sorted list of calls into periods by putting subtotal rows behind them.
//
// Sorted by number, user or carrier, each run with the same one gets a row for each period. Sorted by date, a period
// gets a row for each user, and one for all users together.
#pragma once

#include <deque>
#include <span>

#include "duvariv/costs/ledger/call_periods.h"
#include "duvariv/costs/ledger/row_order.h"

namespace duvariv {

struct CallSubtotals {
  static bool ApplyTo(const CostSettings& settings);

  // Returns the calls with the new rows among them. The rows themselves are added to `subtotals`.
  CallRows BuildSubtotals(const CallRows& calls, const Period& bounds) const;

  const SortKey key;
  const RowOrder& order;
  const CallPeriods& periods;
  const bool shows_all_users;
  std::deque<CallRecord>& subtotals;

 private:
  using Run = std::span<CallRecord* const>;
  CallRecord* AddRow(Run run, const Period& period) const;
  void AddUserRows(Run run, const Period& period, CallRows& rows) const;
};

}  // namespace duvariv
