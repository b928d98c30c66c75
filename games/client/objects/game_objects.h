// What the service keeps about games: who is registered for them, their parameters and their results.
#pragma once

#include "games/client/objects/server_object.h"
#include "outside/languages/english/client.h"

namespace games {

// Carries a player's registration for a game, a game's parameter and a player's result between the
// windows and the service's records. Assign resets the object and fills it through its Members
// tie, and GetObject writes a record through the same tie. A member that is added to a struct but
// not to its tie would be neither read nor sent.
struct CTSGamePlayer : ServerObjectOf<CTSGamePlayer, GamePlayerRecord> {
  static constexpr unsigned kName = text::kObjectGameRegistration;

  std::int32_t id = 0;
  std::string nickname, game;
  std::int16_t first_flag = 0, second_flag = 0;

  static auto Members(auto& o) { return std::tie(o.id, o.nickname, o.game, o.first_flag, o.second_flag); }
};

struct CTSGameParam : ServerObjectOf<CTSGameParam, ParameterRecord> {
  static constexpr unsigned kName = text::kObjectGameParameter;

  std::int32_t id = 0, proposal_id = 0;
  std::string name, value;

  static auto Members(auto& o) { return std::tie(o.id, o.proposal_id, o.name, o.value); }
};

struct CTSGameResult : ServerObjectOf<CTSGameResult, InstancePlayerRecord> {
  static constexpr unsigned kName = text::kObjectGameResult;

  std::int32_t id = 0, proposal_id = 0;
  std::string nickname, result;

  static auto Members(auto& o) { return std::tie(o.id, o.proposal_id, o.nickname, o.result); }
};

}  // namespace games
