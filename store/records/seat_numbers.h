// Who things belong to: users have the numbers 1 to 99, workgroups those from 0xC000 up.
#pragma once

#include <cstdint>

#include "store/namespace.h"

namespace store {

constexpr std::uint16_t kLastUser = 99;
constexpr std::uint16_t kFirstWorkgroup = 0xC000;
constexpr std::uint16_t kNewsOwner = 0xFFFE;
constexpr std::uint16_t kEveryone = 0xFFFF;

constexpr bool IsWorkgroup(std::uint16_t number) { return number >= kFirstWorkgroup; }

}  // namespace store
