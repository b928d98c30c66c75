// The order of the rows: by the chosen key, then by date, time of day, user, number, cost, carrier, duration and
// state. Only the chosen key is ever reversed.
#pragma once

#include <array>
#include <compare>
#include <functional>
#include <map>
#include <vector>

#include "duvariv/costs/carrier_table.h"
#include "duvariv/costs/ledger/cost_settings.h"

namespace duvariv {

using CallRows = std::vector<CallRecord*>;
using SeatNamer = std::function<std::string(std::uint16_t seat)>;  // "" for a seat without a user

// The users in the order of their names, then the seats without a user, then kAllSeats.
class UserRanks {
 public:
  explicit UserRanks(const SeatNamer& name_of);
  int RankOf(std::uint16_t seat) const { return seat < ranks_.size() ? ranks_[seat] : seat; }

 private:
  std::array<int, 255> ranks_;
};

class RowOrder {
 public:
  RowOrder(SortKey key, bool reverse, const UserRanks& users, const CarrierTable& carriers);

  void SortCallRecords(CallRows& rows) const;
  // Where two are equal, the one of the first list comes first. Each list keeps its own order, whatever that is.
  CallRows MergeCallRecords(const CallRows& first, const CallRows& second) const;
  // By one key alone, ascending.
  std::weak_ordering Compare(SortKey key, const CallRecord& a, const CallRecord& b) const;

 private:
  bool IsBefore(const CallRecord& a, const CallRecord& b) const;
  int RankOf(CarrierId carrier) const;

  const SortKey key_;
  const bool reverse_;
  const UserRanks& users_;
  std::map<CarrierId, int> carrier_ranks_;
};

}  // namespace duvariv
