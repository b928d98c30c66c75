/*
 * Walks the calls once, cutting them into runs, and copies each run followed by its subtotal rows.
 * The calls must already be sorted by `key`, as equal ones that are not adjacent would end up in
 * separate runs. The result points both at the calls given and at rows in `subtotals`, so it must
 * not outlive either.
 */
#include "duvariv/costs/ledger/call_subtotals.h"

#include <algorithm>
#include <map>

#include "duvariv/costs/ledger/call_summaries.h"

namespace duvariv {

bool CallSubtotals::ApplyTo(const CostSettings& settings) {
  const SortKey key = settings.sort;
  return settings.grouping.option != SubtotalOpt::kNone &&
         (key == SortKey::kDate || key == SortKey::kNumber || key == SortKey::kUser || key == SortKey::kCarrier);
}

CallRows CallSubtotals::BuildSubtotals(const CallRows& calls, const Period& bounds) const {
  CallRows rows;
  for (auto first = calls.begin(); first != calls.end();) {
    const Period period = periods.PeriodOf((*first)->LocalStart(), bounds);
    // The search starts behind the first call, so a run has at least one call and the loop moves
    // on.
    const auto end = std::find_if(first + 1, calls.end(), [&](const CallRecord* call) {
      return !period.Holds(call->LocalStart()) || (key != SortKey::kDate && order.Compare(key, **first, *call) != 0);
    });
    rows.insert(rows.end(), first, end);
    if (key == SortKey::kDate) AddUserRows({first, end}, period, rows);
    if (key != SortKey::kDate || shows_all_users) rows.push_back(AddRow({first, end}, period));
    first = end;
  }
  return rows;
}

CallRecord* CallSubtotals::AddRow(Run run, const Period& period) const {
  // A deque keeps its elements in place when it grows at the end, so pointers to earlier rows stay
  // valid.
  CallRecord& row = subtotals.emplace_back(EmptySum(CallRecord::Kind::kSubtotal, period));
  if (key == SortKey::kNumber) row.number = run.front()->number;
  if (key == SortKey::kUser) row.seat = run.front()->seat;
  if (key == SortKey::kCarrier) row.carrier = run.front()->carrier;
  for (const CallRecord* call : run) AddToSum(row, *call);
  return &row;
}

void CallSubtotals::AddUserRows(Run run, const Period& period, CallRows& rows) const {
  std::map<std::uint16_t, CallRows> by_seat;
  for (CallRecord* call : run) by_seat[call->seat].push_back(call);
  CallRows added;
  for (const auto& [seat, calls] : by_seat) {
    added.push_back(AddRow(calls, period));
    // AddRow leaves the seat at kAllSeats when sorting by date, which is right for the common row
    // but not for this one.
    added.back()->seat = seat;
  }
  order.SortCallRecords(added);  // they differ in their user first
  rows.insert(rows.end(), added.begin(), added.end());
}

}  // namespace duvariv
