// How calls and carriers are stored. All numbers have their lowest byte first.
//
//   block     0  u8   0xFF             unpacked   0  u8   kind: 0 carriers, 1 records
//             1  u16  N                           1  u16  L
//             3  u8   sum of the N bytes          3  u8   sum of the L bytes
//             4  N    packed (KitCompress)        4  L    entries
//
//   carrier   0  i16  id        2  name, NUL
//
//   record    0  u32  start          16  u16  seat        21  i32  duration       27  i8  zone of the period's start
//             4  u32  period start   18  i16  carrier     25  u8   state          28  4   zero
//             8  f64  cost           20  u8   kind        26  i8   zone, in       32  number, NUL, connection, NUL
//                                                                  half hours
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "duvariv/costs/carrier_table.h"

namespace duvariv {

inline constexpr std::size_t kLongestStoredCall = 544;

// The two texts are cut so that the record fits kLongestStoredCall.
std::string EncodeCall(const CallRecord& record);
// Takes the record off the front of the bytes.
std::optional<CallRecord> DecodeCall(std::string_view& bytes);

// As many blocks as are needed. Records of the kinds that are only shown are left out.
std::string PackCarriers(std::span<const CarrierEntry> carriers);
std::string PackCalls(std::span<const CallRecord> records);

struct CallBlocks {
  enum class Damage { kNone, kPacked, kPlain };

  std::vector<CarrierEntry> carriers;
  std::vector<CallRecord> records;
  Damage damage = Damage::kNone;  // the first that was met
};
// After a damaged block, reading goes on at the next sound one.
CallBlocks UnpackCallBlocks(std::string_view bytes);

}  // namespace duvariv
