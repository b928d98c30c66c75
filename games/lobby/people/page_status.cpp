/*
 * Turns the service's five counts for a page into numbers, and these into words for the sender.
 */
#include "games/lobby/people/page_status.h"

#include <algorithm>

#include "core/base/text.h"
#include "games/client/texts.h"
#include "outside/languages/english/lobby.h"

namespace games {

PageStatus PageStatus::Parse(std::string_view counts) {
  constexpr int kMost = 1'000'000;
  std::string rest(counts);
  const auto next = [&] {
    return std::clamp(static_cast<int>(core::ParseNumber(core::CutToken(rest, ','))), 0, kMost);
  };
  // Braces evaluate from left to right, so each call cuts off the count for the next field. The
  // upper limit keeps sums of counts within an int.
  return {next(), next(), next(), next(), next()};
}

std::string PageStatus::Text(bool to_club) const {
  const auto part = [](unsigned words, int count) { return count ? ClientText(words, count) : ""; };
  // For a club the last three counts are added up: 1, 0 and 2 are reported as 3 unreachable.
  if (to_club)
    return part(text::kPagerPagesSent, delivered) + part(text::kPagerPlayersOffline, offline) +
           part(text::kPagerPlayersUnreachable, in_game + unsupported + not_disturbed);
  if (delivered) return {};
  return ClientText(offline       ? text::kPagerOffline
                    : in_game     ? text::kPagerInGame
                    : unsupported ? text::kPagerUnsupported
                                  : text::kPagerNotDisturbed);
}

}  // namespace games
