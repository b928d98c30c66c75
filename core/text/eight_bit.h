// Characters beyond ASCII.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace core {

constexpr bool IsEightBit(char c) { return static_cast<unsigned char>(c) >= 128; }

// Looks at eight characters at once, since every header line passes here.
inline bool HasEightBit(std::string_view text) {
  constexpr std::uint64_t kHighBits = 0x8080808080808080;
  for (std::uint64_t group; text.size() >= sizeof group; text.remove_prefix(sizeof group)) {
    std::memcpy(&group, text.data(), sizeof group);
    if (group & kHighBits) return true;
  }
  return std::any_of(text.begin(), text.end(), IsEightBit);
}

}  // namespace core
