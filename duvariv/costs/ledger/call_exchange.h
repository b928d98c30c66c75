// Calls and summaries as comma-separated rows, for other programs.
//
//    0-2  day, month, year            7  seconds              10  seat          13-15  day, month and year on which
//    3-5  hour, minute, second        8  cost in minor units  11  state                a summary begins
//      6  number                      9  carrier              12  "summary"        16  "minimum": a lower bound
//
// Times are local. Both functions show their progress, every failure, and at the end what they have done.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "duvariv/costs/carrier_table.h"

namespace duvariv {

// Invalid rows are left out. After a failure or Cancel it returns nothing, and the carriers are as they were.
std::vector<CallRecord> ImportCallRecords(std::string_view path, CarrierTable& carriers);
[[nodiscard]] bool ExportCallRecords(std::string_view path, std::span<const CallRecord> records,
                                     const CarrierTable& carriers);

}  // namespace duvariv
