// A game that a player proposes on the notice board.
#pragma once

#include "games/client/objects/server_object.h"
#include "outside/languages/english/client.h"

namespace games {

struct CTSProposal : ServerObjectOf<CTSProposal, ProposalRecord> {
  static constexpr unsigned kName = text::kObjectProposal;
  static constexpr std::string_view kNow = "NOW", kToday = "TODAY";
  static constexpr char kOpen = 'L', kClosed = 'C', kEnded = 'E', kWithdrawn = 'W', kRunning = 'R';  // statuses
  static constexpr char kWorldGame = 'W', kOwnLineGame = 'X';  // types; the second is a world game that keeps the line

  bool IsWorldGame() const { return type == kWorldGame || type == kOwnLineGame; }
  // The lists' mark-up for a picture of the status, and of the proposer's presence.
  std::string GetStatus() const;
  std::string GetOnline() const;

  std::int32_t id = 0;
  std::string proposer, game, club, opponent;
  std::int16_t places = 0;  // how many more players it can take
  std::int16_t lowest_skill = 0, highest_skill = 0;
  std::string server_text, second_server_text, third_server_text;
  std::string time;  // kNow, kToday, or a time and date; reading turns "07:30pm 12/05" into "19:30 12/05"
  char status = 0;
  char presence = 0;
  char type = 0;                // the game kind for PlayGame and JoinGame
  std::int16_t play_value = 0;  // for StartPlay
  std::int16_t spare_value = 0;
  char spare_letter = 0;

  static auto Members(auto& o) {
    return std::tie(o.id, o.proposer, o.game, o.club, o.opponent, o.places, o.lowest_skill, o.highest_skill,
                    o.server_text, o.second_server_text, o.third_server_text, o.time, o.status, o.presence, o.type,
                    o.play_value, o.spare_value, o.spare_letter);
  }
  void AfterReading();
};

}  // namespace games
