/*
 * Adds calls and other sums into running totals. EmptySum makes a sum without parts, AddToSum adds
 * one part to it, and CallSummaries keeps such sums in a map by SummaryKey until Take hands them
 * over and leaves the map empty.
 */
#include "duvariv/costs/ledger/call_summaries.h"

#include <algorithm>

#include "core/base/text.h"

namespace duvariv {

CallRecord EmptySum(CallRecord::Kind kind, const Period& period) {
  // The start holds the end of the period, which is why KeyOf can take a sum's LocalStart as its
  // period end.
  return {.start = period.last,
          .start_zone = 0,
          .period_start = period.first,
          .cost = 0,
          .seat = kAllSeats,
          .carrier = kNoCarrier,
          .kind = kind,
          .state = CallRecord::State::kCostedSummary};
}

void AddToSum(CallRecord& sum, const CallRecord& part) {
  // Added in 64 bits and then clamped: 2147483000 and 1000 seconds give 2147483647 rather than an
  // overflow.
  sum.duration =
      static_cast<std::int32_t>(std::clamp<std::int64_t>(std::int64_t{sum.duration} + part.duration, 0, INT32_MAX));
  if (part.HasCost()) sum.cost += part.cost;
  if (!part.HasFullCost()) sum.state = CallRecord::State::kPartlyCostedSummary;
}

SummaryKey KeyOf(const CallRecord& record, TimeValue period_end) {
  return {period_end, record.seat, record.carrier, ToLower(record.number), ToLower(record.connection)};
}

void CallSummaries::Summarise(const CallRecord& record, const Period& period) {
  SummaryKey key = KeyOf(record, period.last);
  auto found = summaries_.find(key);
  if (found == summaries_.end()) {
    CallRecord summary = EmptySum(kind_, period);
    summary.seat = record.seat;
    summary.carrier = record.carrier;
    summary.number = record.number;
    summary.connection = record.connection;
    found = summaries_.emplace(std::move(key), std::move(summary)).first;
  }
  CallRecord& summary = found->second;
  // The key holds just the end of the period, and PeriodOf can give calls before the first summary
  // different starts with the same end. The earlier start has to win, so that the period covers
  // its calls.
  if (record.LocalStart() < summary.period_start) summary.period_start = period.first;
  if (!record.IsCall()) summary.selected |= record.selected;
  AddToSum(summary, record);
}

std::vector<CallRecord> CallSummaries::Take() {
  std::vector<CallRecord> records;
  for (auto& [key, summary] : summaries_) records.push_back(std::move(summary));
  summaries_.clear();
  return records;
}

}  // namespace duvariv
