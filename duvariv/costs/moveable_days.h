// The holidays that fall on another date each year, by the names that tariffs give them.
#pragma once

#include <chrono>
#include <optional>
#include <string_view>

namespace duvariv {

enum class MoveableDay { kGdFri, kEMon, kAscn, kWtMon, kMayD, kMBnk, kSABnk, kABnk };

std::optional<MoveableDay> FindMoveableDay(std::string_view name);  // in any case
std::chrono::sys_days DateOf(MoveableDay day, std::chrono::year year);

}  // namespace duvariv
