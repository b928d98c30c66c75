// The call log as the user works on it: costed, sorted, grouped and selected. Changes reach the file with Save.
//
// Only the calls and the stored summaries are kept. The rows, with their subtotals and the summaries of the summary
// display, are built from them after every change, so that all displays have the same totals.
#pragma once

#include <deque>
#include <optional>
#include <vector>

#include "duvariv/costs/call_log.h"
#include "duvariv/costs/ledger/call_periods.h"
#include "duvariv/costs/ledger/row_order.h"
#include "duvariv/costs/tariff_cache.h"

namespace duvariv {

enum class ShownMode { kCalls, kSummaries };

// Subtotal rows are counted, but add nothing to the sums.
struct SelectionTotals {
  int calls = 0, summaries = 0, subtotals = 0;
  std::int64_t duration = 0;
  double cost = 0;
  bool is_lower_bound = false;  // some calls have no cost
};

class CallLedger {
 public:
  CallLedger(CallLog& log, TariffCache& tariffs, const SeatNamer& name_of);

  // ---- The file

  enum class Costs { kRecompute, kAsStored };
  // Forgets all changes.
  void Load(CostSettings settings, Costs costs);
  bool is_changed() const { return is_changed_; }
  // The user may administrate, and all the calls that can be read are here.
  bool MaySave() const;
  // A damaged file is only replaced when the user asks for it.
  enum class Saving { kAutomatic, kAskedFor };
  [[nodiscard]] bool Save(Saving saving);
  void EnablePruning() { may_prune_ = true; }  // the next save drops the carriers that nothing refers to

  // ---- The rows. They are good until the next change; their `selected` may be set.

  const CallRows& rows() const { return rows_; }
  const CostSettings& settings() const { return settings_; }
  ShownMode mode() const { return mode_; }
  CallPeriods LoadSummaryPeriods() const { return {settings_.grouping, stored_}; }
  // The calls and the stored summaries: those that are shown first, in their order.
  std::vector<CallRecord> StoredRecords() const;
  SelectionTotals Totals() const;
  const CallRecord* EarliestSelected() const;

  void SetShownMode(ShownMode mode);
  void SortBy(SortKey key);
  void ReverseOrder();
  void ToggleSort(SortKey key);  // for a click on a heading
  void SetGrouping(Grouping grouping);
  void SetExpiry(const Expiry& expiry) { settings_.expiry = expiry; }

  // ---- Changes. Moments are local times.

  void AddCall(const CallRecord& call);  // Adds a call that the log has just stored.
  void Import(std::vector<CallRecord> records);
  void ChangeCarrier(CarrierId carrier);  // of the selected calls
  void DeleteSelected();
  void DeleteUpTo(TimeValue moment);
  // These return the number of calls that have become summaries.
  std::size_t SummariseUpTo(TimeValue moment);
  std::size_t Expire(TimeValue now);

 private:
  void Add(std::vector<CallRecord> records, Costs costs);
  void RecomputeCost(CallRecord& call);
  void NoteRemoval();
  void PruneCarriers();
  Period SpanOfCalls() const;
  std::optional<Period> CutPeriod(const CallPeriods& periods, const Period& bounds) const;
  void Refresh();
  void BuildShownSummaries();

  CallLog& log_;
  TariffCache& tariffs_;
  const UserRanks users_;
  CostSettings settings_;
  ShownMode mode_ = ShownMode::kCalls;
  bool has_all_calls_ = false, is_changed_ = false, may_prune_ = false;

  std::vector<CallRecord> calls_, stored_;
  std::deque<CallRecord> computed_;  // subtotals, or the summaries of the summary display
  CallRows rows_;
};

}  // namespace duvariv
