/*
 * Finds a moveable holiday by name and works out its date in a given year, either as a distance
 * from Easter Sunday or as the first or last Monday of a month.
 */
#include "duvariv/costs/moveable_days.h"

#include "core/base/text.h"

namespace duvariv {
namespace {

using namespace std::chrono;

// The % operator keeps the sign of the value, and the computus goes below zero: Modulo(-116, 30)
// is 4, not -26.
int Modulo(int value, int divisor) { return (value % divisor + divisor) % divisor; }

// The Gregorian computus.
sys_days EasterSunday(year in) {
  const int y = static_cast<int>(in), golden = y % 19 + 1;
  const int dominical = (y + y / 4 - y / 100 + y / 400) % 7;
  int full_moon = Modulo((y - 1600) / 100 - (y - 1600) / 400 - (y - 1400) / 100 * 8 / 25 - 11 * golden + 3, 30);
  if (full_moon == 29 || (full_moon == 28 && golden > 11)) --full_moon;
  // The full moon is counted in days after 21 March, and Easter is the first Sunday after it. For
  // 2024, golden is 11, dominical 2 and full_moon 4; 22 March plus 4 plus 5 days is 31 March.
  return sys_days(in / March / 22) + days(full_moon + Modulo(4 - full_moon - dominical, 7));
}

}  // namespace

std::optional<MoveableDay> FindMoveableDay(std::string_view name) {
  // The index is cast to MoveableDay, so the names must stay in the order of the enumerators.
  constexpr std::string_view kNames[] = {"GdFri", "EMon", "Ascn", "WtMon", "MayD", "MBnk", "SABnk", "ABnk"};
  for (std::size_t i = 0; i < std::size(kNames); ++i)
    if (core::EqualsNoCase(name, kNames[i])) return static_cast<MoveableDay>(i);
  return std::nullopt;
}

sys_days DateOf(MoveableDay day, year in) {
  switch (day) {
    case MoveableDay::kGdFri:
      return EasterSunday(in) - days(2);
    case MoveableDay::kEMon:
      return EasterSunday(in) + days(1);
    case MoveableDay::kAscn:
      return EasterSunday(in) + days(39);
    case MoveableDay::kWtMon:  // a Sunday in spite of its name; tariffs may rely on that
      return EasterSunday(in) + days(49);
    case MoveableDay::kMayD:
      return in / May / Monday[1];
    case MoveableDay::kMBnk:
      return in / May / Monday[last];
    case MoveableDay::kSABnk:
      return in / August / Monday[1];
    case MoveableDay::kABnk:
      break;
  }
  return in / August / Monday[last];
}

}  // namespace duvariv
