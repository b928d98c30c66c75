// Which proposals the notice board lists.
#pragma once

#include <string>

#include "games/lobby/board/proposal_dates.h"

namespace games {

struct ProposalFilter {
  static constexpr int kBeginner = 1, kExpert = 10;
  enum class Games { kMine, kAny, kOne };
  enum class Time { kNow, kToday, kBetween };

  Games games = Games::kAny;
  std::string game;
  std::string club, proposer;  // empty: any
  Time time = Time::kNow;
  DateRange dates;
  int lowest_skill = kBeginner, highest_skill = kExpert;

  // As the service reads it. One that knows UTC is told when the player's day begins and ends.
  std::string Key(const std::string& nickname, const DateRange& today, bool in_utc) const;
};

inline std::string DiaryKey(const std::string& nickname) { return nickname + ",MYDIARY"; }
inline std::string SkillRange(int lowest, int highest) {
  return std::to_string(lowest) + " - " + std::to_string(highest);
}

}  // namespace games
