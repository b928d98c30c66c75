/*
 * Orders rows by the chosen key and then by the fixed chain of kSortKeys. IsBefore combines the
 * single-key results of Compare and is what both sorting and merging use. Users and carriers are
 * compared by ranks worked out beforehand, so a comparison needs no names; RowOrder keeps a
 * reference to the UserRanks, which must outlive it.
 */
#include "duvariv/costs/ledger/row_order.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "core/base/text.h"

namespace duvariv {
namespace {

// In tenths of the minor unit, as the window shows it.
double RoundedCost(const CallRecord& record) {
  constexpr double kTenths = 10;
  // Costs that look the same must compare as equal, so that the next key decides: 12.31 and 12.34
  // both become 123. Infinity puts rows without a cost last in ascending order.
  return record.HasCost() ? std::round(record.cost * kTenths) : std::numeric_limits<double>::infinity();
}

CallRecord::State StateRank(const CallRecord& record) {
  using enum CallRecord::State;
  // Both kinds of costed summary count as equal, leaving their order to the following keys.
  return record.state == kPartlyCostedSummary ? kCostedSummary : record.state;
}

// At the same moment, a summary follows the calls and their subtotal.
auto DateRank(const CallRecord& record) {
  return std::pair(record.LocalStart(), !record.IsCall() && record.kind != CallRecord::Kind::kSubtotal);
}

}  // namespace

UserRanks::UserRanks(const SeatNamer& name_of) {
  std::vector<std::uint16_t> seats(ranks_.size());
  std::iota(seats.begin(), seats.end(), 0);
  std::vector<std::string> names;
  for (const std::uint16_t seat : seats) names.push_back(ToLower(name_of(seat)));
  // The flag comes first in the pair, so seats with an empty name go last. The sort is stable, so
  // seats with equal names stay in order of their numbers.
  std::ranges::stable_sort(
      seats, {}, [&](std::uint16_t seat) { return std::pair(names[seat].empty(), std::string_view(names[seat])); });
  for (std::size_t rank = 0; rank < seats.size(); ++rank) ranks_[seats[rank]] = static_cast<int>(rank);
}

RowOrder::RowOrder(SortKey key, bool reverse, const UserRanks& users, const CarrierTable& carriers)
    : key_(key), reverse_(reverse), users_(users) {
  // Listed carriers count up from the lowest int in the order of the entries. The three special
  // ones count down from the highest, which puts kNoCarrier last, kFreeCarrier before it and
  // kUnknownCarrier before that. An id that is in neither group ranks as its own number, between
  // the two.
  int rank = std::numeric_limits<int>::min();
  for (const CarrierEntry& entry : carriers.entries()) carrier_ranks_[entry.id] = rank++;
  rank = std::numeric_limits<int>::max();
  for (const CarrierId id : {kNoCarrier, kFreeCarrier, kUnknownCarrier}) carrier_ranks_[id] = rank--;
}

// Carriers whose names are lost stand between the named ones and "(unknown)".
int RowOrder::RankOf(CarrierId carrier) const {
  const auto found = carrier_ranks_.find(carrier);
  return found == carrier_ranks_.end() ? carrier : found->second;
}

std::weak_ordering RowOrder::Compare(SortKey key, const CallRecord& a, const CallRecord& b) const {
  switch (key) {
    case SortKey::kState:
      return StateRank(a) <=> StateRank(b);
    case SortKey::kDate:
      return DateRank(a) <=> DateRank(b);
    case SortKey::kNumber:
      return CompareNoCase(a.number, b.number) <=> 0;
    case SortKey::kDuration:
      return a.duration <=> b.duration;
    case SortKey::kCost:
      // The <=> of doubles gives a partial ordering, which does not convert to the weak one
      // returned here.
      return std::weak_order(RoundedCost(a), RoundedCost(b));
    case SortKey::kUser:
      return users_.RankOf(a.seat) <=> users_.RankOf(b.seat);
    case SortKey::kCarrier:
      return RankOf(a.carrier) <=> RankOf(b.carrier);
    case SortKey::kTimeOfDay:
      break;
  }
  return a.LocalStart().Seconds() % kSecondsPerDay <=> b.LocalStart().Seconds() % kSecondsPerDay;
}

bool RowOrder::IsBefore(const CallRecord& a, const CallRecord& b) const {
  // Reversal applies just to unequal rows. Flipping the result for equal ones would put each
  // before the other, which a sort cannot cope with.
  if (const auto order = Compare(key_, a, b); order != 0) return (order < 0) != reverse_;
  for (const SortKey key : kSortKeys)
    if (const auto order = Compare(key, a, b); order != 0) return order < 0;
  return false;
}

void RowOrder::SortCallRecords(CallRows& rows) const {
  const auto is_before = [this](const CallRecord* a, const CallRecord* b) { return IsBefore(*a, *b); };
  // The sort is stable, so rows that are equal by all keys keep the order they came in.
  if (!std::ranges::is_sorted(rows, is_before)) std::ranges::stable_sort(rows, is_before);
}

CallRows RowOrder::MergeCallRecords(const CallRows& first, const CallRows& second) const {
  CallRows rows;
  rows.reserve(first.size() + second.size());
  auto next = second.begin();
  for (CallRecord* row : first) {
    while (next != second.end() && IsBefore(**next, *row)) rows.push_back(*next++);
    rows.push_back(row);
  }
  rows.insert(rows.end(), next, second.end());
  return rows;
}

}  // namespace duvariv
