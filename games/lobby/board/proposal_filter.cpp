#include "games/lobby/board/proposal_filter.h"

#include "core/base/format.h"

namespace games {

// The service applies a proposer and a club to "any game" too, so they aren't left out of that form.
std::string ProposalFilter::Key(const std::string& nickname, const DateRange& today, bool in_utc) const {
  const auto or_any = [](const std::string& text) { return text.empty() ? "*" : text; };
  const std::string when = time == Time::kNow       ? "NOW"
                           : time == Time::kBetween ? dates.Key(in_utc)
                           : in_utc                 ? today.Key(in_utc)
                                                    : "TODAY";
  const std::string what = games == Games::kAny ? "#" : games == Games::kMine ? "*" : game;
  return core::FormatStr("%1,%2,%3!ld!,%4!ld!,%5,%6,%7", nickname, when, lowest_skill, highest_skill, what,
                         or_any(proposer), or_any(club));
}

}  // namespace games
