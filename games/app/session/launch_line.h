// The arguments that a game is started with.
//
// Most of what goes into them comes from the service and from other players. So the launcher's template is split into
// arguments first, its macros are filled in one pass, and the agreed parameters can only add arguments at the end.
//
//   %G the game's path   %P the modem port's digit   %Q 0           %O the proposer   %U the own nickname
//   %N the players       %S the connect speed        %I the own id  %R the proposer's id   %J 1 when joining
//
// Each macro is filled at its first occurrence only. All but %G lose their blanks.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace games {

struct GameLaunch {
  std::vector<std::string> Arguments() const;
  std::string Folder() const;  // the one that the game starts in; empty for the client's own

  std::string game_path;
  std::string launch_template;  // empty: the game is started by its path alone
  std::string port_name;
  std::string proposer, nickname;
  int players = 0;
  unsigned connect_speed = 0;
  std::int32_t player_id = 0, proposer_id = 0;
  bool join = false;
  bool world_game = false;  // it gets the parameters' names too
  std::vector<std::pair<std::string, std::string>> parameters;
};

}  // namespace games
