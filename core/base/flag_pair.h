// A set of 64 flags, as records and menus keep them.
#pragma once

#include <cstdint>

namespace core {

using FlagPair = std::uint64_t;

constexpr FlagPair FlagBit(int number) { return FlagPair{1} << number; }

}  // namespace core
