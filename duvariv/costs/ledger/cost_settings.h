// How the user wants the calls sorted, grouped and expired.
//
//   [CALLCOSTING]         Sort, Reverse, SubtotalOpt, ExpireOpt, ExpireCount
//   [CALLCOSTING DATES]   Date, once for each billing date
#pragma once

#include <vector>

#include "core/base/time_value.h"
#include "core/file/profile_store.h"
#include "duvariv/namespace.h"

namespace duvariv {

// The settings keep these numbers.
enum class SortKey { kState, kDate, kNumber, kDuration, kCost, kUser, kCarrier, kTimeOfDay = 8 };
// All of them, in the order in which they decide between rows that are equal by the chosen one.
inline constexpr SortKey kSortKeys[] = {SortKey::kDate, SortKey::kTimeOfDay, SortKey::kUser,     SortKey::kNumber,
                                        SortKey::kCost, SortKey::kCarrier,   SortKey::kDuration, SortKey::kState};
enum class SubtotalOpt { kNone, kMonthly, kBillingDates };
enum class ExpireOpt { kNever, kKeepRecords, kKeepDays, kKeepMonths };

struct Grouping {
  SubtotalOpt option = SubtotalOpt::kNone;
  std::vector<TimeValue> billing_dates;  // the last local second of each period, in ascending order
};

struct Expiry {
  static constexpr std::uint32_t kLargestCount = 99999;

  ExpireOpt option = ExpireOpt::kNever;
  std::uint32_t count = 0;
};

struct CostSettings {
  static CostSettings Read(const ProfileStore& settings);
  void Write(ProfileStore& settings) const;

  SortKey sort = SortKey::kDate;
  bool reverse = false;
  Grouping grouping;
  Expiry expiry;
};

}  // namespace duvariv
