// The periods that calls are summed by. All moments are local times.
//
// What has been summarised keeps the periods of its summaries. After that, the periods are months, or the spans
// between billing dates, or there is only one.
#pragma once

#include <span>
#include <vector>

#include "duvariv/costs/call_record.h"
#include "duvariv/costs/ledger/cost_settings.h"

namespace duvariv {

struct Period {
  bool Holds(TimeValue moment) const { return first <= moment && moment <= last; }

  TimeValue first, last;
};

TimeValue StartOfDay(TimeValue moment);
TimeValue EndOfDay(TimeValue moment);

class CallPeriods {
 public:
  // Imported summaries are ignored.
  CallPeriods(Grouping grouping, std::span<const CallRecord> stored_summaries);

  // The first and the last period are cut to the bounds, unless they are those of stored summaries.
  Period PeriodOf(TimeValue moment, const Period& bounds) const;

  // Ascending, and headed by the second before the earliest summary. Empty while nothing is summarised.
  const std::vector<TimeValue>& summary_ends() const { return summary_ends_; }
  TimeValue SummarisedEnd() const { return summary_ends_.empty() ? TimeValue() : summary_ends_.back(); }
  // Whether the summaries end in the midst of a period.
  bool IsLastSummaryCut() const;

 private:
  Period WholePeriodOf(TimeValue moment) const;

  const Grouping grouping_;
  std::vector<TimeValue> summary_ends_;
};

// The moment up to which calls expire; no time when none do.
TimeValue ExpiryMoment(const Expiry& expiry, std::span<const CallRecord> calls, TimeValue now);

}  // namespace duvariv
