/*
 * Maps moments to the periods that calls are summed by, and works out up to when calls expire. The
 * constructor gathers the ends of stored summaries; PeriodOf searches those first, and past the
 * last of them falls back on WholePeriodOf, which gives a month, a span between billing dates or
 * all time. A period includes both its first and its last second, so the next one begins a second
 * after it ends.
 */
#include "duvariv/costs/ledger/call_periods.h"

#include <algorithm>
#include <chrono>

namespace duvariv {
namespace {

using namespace std::chrono;

// kLatest is an unset time, and the comparisons here rely on it ordering after the set ones.
constexpr TimeValue kEarliest{0}, kLatest{};

year_month_day DateOf(TimeValue moment) { return sys_days(days(moment.Seconds() / kSecondsPerDay)); }

std::int64_t SecondsOf(sys_days date) { return std::int64_t{date.time_since_epoch().count()} * kSecondsPerDay; }

// The span between two of the ends, which are in ascending order.
Period PeriodAmong(const std::vector<TimeValue>& ends, TimeValue moment) {
  // A moment equal to an end belongs to the period it closes. With ends 99 and 199, 99 gives 0 to
  // 99, 100 gives 100 to 199, and 200 gives an open period from 200.
  const auto end = std::ranges::lower_bound(ends, moment);
  return {end == ends.begin() ? kEarliest : end[-1] + 1, end == ends.end() ? kLatest : *end};
}

TimeValue EndOfDayBefore(std::int64_t moment) {
  return TimeValue::FromSystemSeconds(moment / kSecondsPerDay * kSecondsPerDay - 1);
}

}  // namespace

TimeValue StartOfDay(TimeValue moment) { return moment - moment.Seconds() % kSecondsPerDay; }

TimeValue EndOfDay(TimeValue moment) { return StartOfDay(moment) + (kSecondsPerDay - 1); }

CallPeriods::CallPeriods(Grouping grouping, std::span<const CallRecord> stored_summaries)
    : grouping_(std::move(grouping)) {
  TimeValue earliest = kLatest;
  for (const CallRecord& summary : stored_summaries) {
    if (summary.kind != CallRecord::Kind::kSummary) continue;
    summary_ends_.push_back(summary.LocalStart());
    earliest = std::min(earliest, summary.LocalPeriodStart());
  }
  // Without this head, the first summary's period would seem to reach back to kEarliest.
  if (earliest.IsSet()) summary_ends_.push_back(earliest - 1);
  std::ranges::sort(summary_ends_);
  // Summaries of one period share its end, so the ends repeat.
  summary_ends_.erase(std::ranges::unique(summary_ends_).begin(), summary_ends_.end());
}

Period CallPeriods::WholePeriodOf(TimeValue moment) const {
  switch (grouping_.option) {
    case SubtotalOpt::kMonthly: {
      const year_month month = DateOf(moment).year() / DateOf(moment).month();
      return {kEarliest + SecondsOf(month / 1), kEarliest + (SecondsOf((month + months(1)) / 1) - 1)};
    }
    case SubtotalOpt::kBillingDates:
      return PeriodAmong(grouping_.billing_dates, moment);
    case SubtotalOpt::kNone:
      break;
  }
  return {kEarliest, kLatest};
}

Period CallPeriods::PeriodOf(TimeValue moment, const Period& bounds) const {
  const TimeValue summarised = SummarisedEnd();
  if (summarised.IsSet() && moment <= summarised) {
    const Period stored = PeriodAmong(summary_ends_, moment);
    // A first of kEarliest means that the moment lies before the earliest summary, so the start
    // comes from the bounds, or from the moment if that is earlier.
    return {stored.first == kEarliest ? std::min(bounds.first, moment) : stored.first, stored.last};
  }
  const Period whole = WholePeriodOf(moment);
  // With summaries up to the end of 10 March, a call on 20 March gets 11 to 31 March when grouped
  // by month.
  return {std::max(whole.first, summarised.IsSet() ? summarised + 1 : bounds.first), std::min(whole.last, bounds.last)};
}

bool CallPeriods::IsLastSummaryCut() const {
  // Without grouping, the whole period ends at kLatest, so stored summaries then count as cut.
  return SummarisedEnd().IsSet() && WholePeriodOf(SummarisedEnd()).last != SummarisedEnd();
}

TimeValue ExpiryMoment(const Expiry& expiry, std::span<const CallRecord> calls, TimeValue now) {
  switch (expiry.option) {
    case ExpireOpt::kKeepRecords: {
      if (expiry.count == 0 || expiry.count >= calls.size()) return {};
      std::vector<TimeValue> starts;
      for (const CallRecord& call : calls) starts.push_back(call.LocalStart());
      // Of five calls with two to keep, this is index 3, the older of the two newest. Its whole
      // day is kept, so more than two calls may remain.
      const auto oldest_kept = starts.end() - expiry.count;
      std::ranges::nth_element(starts, oldest_kept);
      return EndOfDayBefore(oldest_kept->Seconds());
    }
    case ExpireOpt::kKeepDays:
      return EndOfDayBefore(now.Seconds() - std::int64_t{expiry.count} * kSecondsPerDay);
    case ExpireOpt::kKeepMonths: {
      const year_month_day date = DateOf(now + LocalZoneOffset()) - months(expiry.count);
      // One month before 31 March would be 31 February, which is not a date, so the last day of
      // February is taken.
      return EndOfDayBefore(SecondsOf(date.ok() ? sys_days(date) : sys_days(date.year() / date.month() / last)));
    }
    case ExpireOpt::kNever:
      break;
  }
  return {};
}

}  // namespace duvariv
