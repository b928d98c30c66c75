/*
 * Keeps the calls and the stored summaries in two lists and derives from them the rows that are
 * shown. The rows are pointers into these lists and into computed_, so a method that adds or
 * erases records has to end in Refresh before the rows are read again. Summarising takes records
 * out of both lists, adds them up by key and puts the sums back among the stored ones. Flags for a
 * complete log, for changes and for pruning steer Save.
 */
#include "duvariv/costs/ledger/call_ledger.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <set>

#include "core/app/user_rights.h"
#include "duvariv/costs/ledger/call_subtotals.h"
#include "duvariv/costs/ledger/call_summaries.h"

namespace duvariv {
namespace {

using Kind = CallRecord::Kind;

template <class Records>
CallRows SortedRows(Records& records, const RowOrder& order) {
  CallRows rows;
  rows.reserve(records.size());
  for (CallRecord& record : records) rows.push_back(&record);
  order.SortCallRecords(rows);
  return rows;
}

// Moves those that are due out of the list.
template <class Predicate>
std::vector<CallRecord> TakeRecords(std::vector<CallRecord>& records, const Predicate& is_due) {
  // Those that stay come first and those that are due last, both in their old order. With A, B, C
  // and only B due, the list becomes A, C, B and `due` covers B; if none is due it is empty.
  const auto due = std::ranges::stable_partition(records, std::not_fn(is_due));
  std::vector<CallRecord> taken(std::move_iterator(due.begin()), std::move_iterator(due.end()));
  records.erase(due.begin(), due.end());
  return taken;
}

std::set<SummaryKey> SelectedKeys(const std::deque<CallRecord>& sums) {
  std::set<SummaryKey> keys;
  for (const CallRecord& sum : sums)
    if (sum.selected) keys.insert(KeyOf(sum));
  return keys;
}

}  // namespace

CallLedger::CallLedger(CallLog& log, TariffCache& tariffs, const SeatNamer& name_of)
    : log_(log), tariffs_(tariffs), users_(name_of) {}

// ---- The file

// While the log shows a message, the window is painted and calls may end. So the lists are emptied first.
void CallLedger::Load(CostSettings settings, Costs costs) {
  settings_ = std::move(settings);
  // MaySave refuses until the log has been read, so the emptied lists cannot be written over the
  // file meanwhile.
  has_all_calls_ = is_changed_ = false;
  calls_.clear();
  stored_.clear();
  Refresh();
  const bool sees_all = GetUserRights().Has(kAdministrateDuvariv);
  std::vector<CallRecord> records;
  // The log is read whatever the rights are; with the operands the other way round, a user without
  // the right would see no calls. The right counts as it was at loading, so one granted later does
  // not open Save before the next Load.
  has_all_calls_ = log_.Load(&records) && sees_all;
  Add(std::move(records), costs);
}

bool CallLedger::MaySave() const { return has_all_calls_ && GetUserRights().Has(kAdministrateDuvariv); }

bool CallLedger::Save(Saving saving) {
  if (!MaySave() || (log_.is_damaged() && saving == Saving::kAutomatic)) return false;
  const CarrierTable before = log_.carriers();
  if (may_prune_) PruneCarriers();
  if (!is_changed_ && !log_.carriers().is_changed() && !log_.is_damaged()) return true;
  std::vector<CallRecord> records = stored_;
  records.insert(records.end(), calls_.begin(), calls_.end());
  if (!log_.Rewrite(records)) {
    // The old file still refers to the carriers that were pruned.
    for (const CarrierEntry& entry : before.entries()) log_.carriers().Restore(entry);
    log_.carriers().Sort();
    return false;
  }
  is_changed_ = may_prune_ = false;
  return true;
}

void CallLedger::PruneCarriers() {
  // The carrier in the log's slot may not occur in any record yet, so it counts as used.
  std::set<CarrierId> used{log_.SlotCarrier()};
  for (const auto* records : {&calls_, &stored_})
    for (const CallRecord& record : *records) used.insert(record.carrier);
  log_.carriers().Prune([&](CarrierId id) { return used.contains(id); });
}

// ---- The rows

Period CallLedger::SpanOfCalls() const {
  // The minimum starts from an unset time, which must compare as later than any set one. Without
  // calls, first stays unset and last is 0.
  Period span{TimeValue(), TimeValue(0)};
  for (const CallRecord& call : calls_) {
    const TimeValue start = call.LocalStart();
    span = {std::min(span.first, start), std::max(span.last, start)};
  }
  return span;
}

void CallLedger::Refresh() {
  // The sums are about to be destroyed and built anew, so their selection is remembered by key and
  // given back at the end.
  const std::set<SummaryKey> selected = SelectedKeys(computed_);
  computed_.clear();
  // By date the whole list is turned round, so that subtotals then stand above their calls.
  const bool is_turned = settings_.reverse && settings_.sort == SortKey::kDate;
  const RowOrder order(settings_.sort, settings_.reverse && !is_turned, users_, log_.carriers());
  if (mode_ == ShownMode::kSummaries) {
    BuildShownSummaries();
    rows_ = SortedRows(computed_, order);
  } else {
    rows_ = SortedRows(calls_, order);
    if (CallSubtotals::ApplyTo(settings_)) {
      const Period span = SpanOfCalls();
      const CallPeriods periods = LoadSummaryPeriods();
      // The subtotals live in computed_ and rows_ points at them. Appending to a deque leaves its
      // elements in place; a vector would move them.
      const CallSubtotals subtotals{settings_.sort, order, periods, MaySave(), computed_};
      rows_ = subtotals.BuildSubtotals(rows_, {StartOfDay(span.first), EndOfDay(span.last)});
    }
  }
  // Stored summaries join after the subtotals are built, so no subtotal includes them. The merge
  // needs both lists in the same order.
  rows_ = order.MergeCallRecords(rows_, SortedRows(stored_, order));
  if (is_turned) std::ranges::reverse(rows_);
  for (CallRecord& sum : computed_) sum.selected = selected.contains(KeyOf(sum));
}

void CallLedger::BuildShownSummaries() {
  const Period span = SpanOfCalls();
  const CallPeriods periods = LoadSummaryPeriods();
  CallSummaries summaries(Kind::kShownSummary);
  // DeleteSelected finds the calls behind a sum by repeating this assignment to periods, so the
  // two must change together.
  for (const CallRecord& call : calls_) summaries.Summarise(call, periods.PeriodOf(call.LocalStart(), span));
  std::ranges::move(summaries.Take(), std::back_inserter(computed_));
}

std::vector<CallRecord> CallLedger::StoredRecords() const {
  std::vector<CallRecord> records;
  for (const CallRecord* row : rows_)
    if (row->IsCall() || row->IsStoredSummary()) records.push_back(*row);
  if (mode_ == ShownMode::kSummaries) records.insert(records.end(), calls_.begin(), calls_.end());
  return records;
}

SelectionTotals CallLedger::Totals() const {
  SelectionTotals totals;
  for (const CallRecord* row : rows_) {
    if (!row->selected) continue;
    // Subtotals repeat calls that have rows of their own. With calls of 1, 2 and 4 seconds and
    // subtotals of 2, 1, 3, 4 and 4, adding every row would give 21 instead of 7.
    if (row->kind == Kind::kSubtotal) {
      ++totals.subtotals;
      continue;
    }
    ++(row->IsCall() ? totals.calls : totals.summaries);
    totals.duration += row->duration;
    if (row->HasCost()) totals.cost += row->cost;
    totals.is_lower_bound |= !row->HasFullCost();
  }
  return totals;
}

const CallRecord* CallLedger::EarliestSelected() const {
  const CallRecord* earliest = nullptr;
  for (const CallRecord* row : rows_)
    if (row->selected && (!earliest || row->LocalStart() < earliest->LocalStart())) earliest = row;
  return earliest;
}

void CallLedger::SetShownMode(ShownMode mode) {
  if (std::exchange(mode_, mode) == mode) return;
  for (CallRecord& call : calls_) call.selected = false;
  computed_.clear();
  Refresh();
}

void CallLedger::SortBy(SortKey key) {
  if (key == settings_.sort && !settings_.reverse) return;
  settings_.sort = key;
  settings_.reverse = false;
  Refresh();
}

void CallLedger::ReverseOrder() {
  settings_.reverse = !settings_.reverse;
  Refresh();
}

void CallLedger::ToggleSort(SortKey key) {
  if (mode_ == ShownMode::kSummaries) {
    if (key == SortKey::kState) return;
    if (key == SortKey::kTimeOfDay) key = SortKey::kDate;
  }
  key == settings_.sort ? ReverseOrder() : SortBy(key);
}

void CallLedger::SetGrouping(Grouping grouping) {
  settings_.grouping = std::move(grouping);
  if (settings_.grouping.option != SubtotalOpt::kBillingDates) settings_.grouping.billing_dates.clear();
  Refresh();
}

// ---- Changes

// Without a tariff, a call keeps the cost that it has.
void CallLedger::RecomputeCost(CallRecord& call) {
  const double cost = tariffs_.CallCost(call);
  // The exchange stores the new cost and yields the old one, so an equal cost leaves the ledger
  // unchanged.
  if (cost != kNoCost && std::exchange(call.cost, cost) != cost) is_changed_ = true;
}

void CallLedger::Add(std::vector<CallRecord> records, Costs costs) {
  // Reserving the exact size for each single call could reallocate the list every time, so small
  // additions are left to the growth of push_back.
  if (records.size() > calls_.size()) calls_.reserve(calls_.size() + records.size());
  for (CallRecord& record : records) {
    if (record.IsCall() && costs == Costs::kRecompute) RecomputeCost(record);
    if (record.IsCall())
      calls_.push_back(std::move(record));
    else if (record.IsStoredSummary())
      stored_.push_back(std::move(record));
  }
  Refresh();
}

void CallLedger::AddCall(const CallRecord& call) { Add({call}, Costs::kRecompute); }

void CallLedger::Import(std::vector<CallRecord> records) {
  is_changed_ |= !records.empty();
  Add(std::move(records), Costs::kRecompute);
}

void CallLedger::NoteRemoval() {
  is_changed_ = may_prune_ = true;
  Refresh();
}

void CallLedger::ChangeCarrier(CarrierId carrier) {
  for (CallRecord& call : calls_) {
    if (!call.selected) continue;
    call.carrier = carrier;
    RecomputeCost(call);
  }
  // The former carriers may have lost their last call, so this counts as a removal and permits
  // pruning.
  NoteRemoval();
}

void CallLedger::DeleteSelected() {
  if (mode_ == ShownMode::kSummaries) {
    const Period span = SpanOfCalls();
    const CallPeriods periods = LoadSummaryPeriods();
    const std::set<SummaryKey> selected = SelectedKeys(computed_);
    for (CallRecord& call : calls_)
      call.selected = selected.contains(KeyOf(call, periods.PeriodOf(call.LocalStart(), span).last));
  }
  const auto is_selected = [](const CallRecord& record) { return record.selected; };
  // The plus makes both erasures run; with || the summaries would stay whenever a call was erased.
  if (std::erase_if(calls_, is_selected) + std::erase_if(stored_, is_selected)) NoteRemoval();
}

void CallLedger::DeleteUpTo(TimeValue moment) {
  // The LocalStart of a summary is the end of its period, so a summary that reaches past the
  // moment stays.
  const auto is_due = [&](const CallRecord& record) { return record.LocalStart() <= moment; };
  if (std::erase_if(calls_, is_due) + std::erase_if(stored_, is_due)) NoteRemoval();
}

// If the last summarising cut a period short, that period with its remainder.
std::optional<Period> CallLedger::CutPeriod(const CallPeriods& periods, const Period& bounds) const {
  if (!periods.IsLastSummaryCut()) return std::nullopt;
  const TimeValue cut = periods.SummarisedEnd();
  // The second after the cut lies in the remainder. If March was cut after the 15th and a stored
  // summary covers 2 to 15 March, last becomes the end of the 31st and the loop moves first back
  // to the 2nd.
  Period whole{cut, periods.PeriodOf(cut + 1, bounds).last};
  for (const CallRecord& summary : stored_)
    if (summary.kind == Kind::kSummary && summary.LocalStart() == cut)
      whole.first = std::min(whole.first, summary.LocalPeriodStart());
  return whole;
}

std::size_t CallLedger::SummariseUpTo(TimeValue moment) {
  Period bounds = SpanOfCalls();
  if (calls_.empty() || moment < bounds.first) return 0;
  bounds.last = std::min(bounds.last, moment);
  const CallPeriods periods = LoadSummaryPeriods();
  const TimeValue old_end = periods.SummarisedEnd();
  // A moment at or before the old end only adds late calls to what is summarised already, so no
  // period is joined.
  const bool goes_further = old_end.IsSet() && bounds.last > old_end;
  const std::optional<Period> joined = goes_further ? CutPeriod(periods, bounds) : std::nullopt;

  CallSummaries summaries(Kind::kSummary);
  const auto summarise = [&](const CallRecord& record, const Period& period) {
    // The cut part ends at old_end and the remainder at the joined end; both get the whole period
    // and so can share a key. 1 second in 2 to 15 March and 4 in 16 to 31 March become 5 in 2 to
    // 31 March.
    const bool is_joined = joined && (period.last == old_end || period.last == joined->last);
    summaries.Summarise(record, is_joined ? *joined : period);
  };
  // Earlier summaries are added up again together with the new calls. So a late call of 64 seconds
  // turns a summary of 5 into one of 69 instead of standing beside it.
  for (const CallRecord& summary :
       TakeRecords(stored_, [](const CallRecord& record) { return record.kind == Kind::kSummary; }))
    summarise(summary, {summary.LocalPeriodStart(), summary.LocalStart()});
  const std::vector<CallRecord> calls =
      TakeRecords(calls_, [&](const CallRecord& call) { return call.LocalStart() <= moment; });
  for (const CallRecord& call : calls) summarise(call, periods.PeriodOf(call.LocalStart(), bounds));
  std::ranges::move(summaries.Take(), std::back_inserter(stored_));

  if (goes_further) std::erase_if(settings_.grouping.billing_dates, [&](TimeValue date) { return date < old_end; });
  is_changed_ = true;
  Refresh();
  return calls.size();
}

std::size_t CallLedger::Expire(TimeValue now) {
  const TimeValue moment = ExpiryMoment(settings_.expiry, calls_, now);
  return moment.IsSet() ? SummariseUpTo(moment) : 0;
}

}  // namespace duvariv
