// Expands the texts of bundle files, which the programs only read.
//
//   1-4  length of the expanded text
//   2    its checksum: CRC-16, polynomial 0x1021, complemented, high byte first
//   1    mode
//        code tables, then runs of literals and repetitions of earlier text, as one stream of bits, high bit first
//
// The mode's bits, the highest first:
//
//   11110111   plain bytes follow, no stream
//   110010sf   no table is sent, and texts repeat from nearby only
//   0sfbbbbb   no table is sent; b: the first bits of the stream
//   1sfdlttt   s: literals have 7 bits, not 8     f: which fixed tables give the lengths that have no table sent
//              d, l: tables for the distances, for the literals are sent     t: those for the lengths (kLengthTables)
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace core {

enum class ExpandResult {
  kDone = 0,
  kTooShort = -0x4000,
  kBadFormat = -0x4002,
  kTooLong = -0x4003,
  kBadChecksum = -0x4004,
};

// Refuses a text that claims to be longer than the limit.
[[nodiscard]] ExpandResult ExpandBundle(std::string_view packed, std::size_t limit, std::string& text);

std::uint16_t BundleChecksum(std::string_view text);

}  // namespace core
