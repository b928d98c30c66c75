// What a call costs under its carrier's tariff.
#pragma once

#include "duvariv/costs/call_record.h"

namespace duvariv {

// In minor currency units, or kNoCost.
// TODO(costs): cost the calls of named carriers by their tariff files.
inline double CallCost(const CallRecord& record) { return record.carrier == kFreeCarrier ? 0 : kNoCost; }

}  // namespace duvariv
