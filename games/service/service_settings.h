// The service's settings, from "service.ini" in its folder, in UTF-8 or Windows-1252. Everything may be left out.
//
//   [SERVICE]
//   Address=127.0.0.1
//   Port=7028              0 takes any free port
//   ChapRequired=YES       the default when there is a CHAP section
//   WorldGame=WORLD        puts a standing game of that name, of type X, on the notice board
//
//   [CHAP name]
//   Secret=...
//
//   [GAME NAME]            a game besides SAMPLE and WORLD
//   Title=...
//   MinPlayers=2
//   MaxPlayers=2
//   JoinWhileRunning=NO
//   Parameter=Rounds,3,5   its name and its values, the default first; one line for each parameter
#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/base/text.h"
#include "games/protocol/object_records.h"

namespace games::service {

struct GameRules {
  struct Parameter {
    ParameterText name;
    std::vector<ParameterText> values;
  };

  GameAttrRecord attributes;
  std::vector<Parameter> parameters;

  const Parameter* FindParameter(std::string_view name) const;
};

struct ServiceSettings {
  static constexpr std::uint16_t kDefaultPort = 7028;

  static ServiceSettings Parse(std::string_view text);
  const GameRules* FindGame(std::string_view name) const;

  std::string address = "127.0.0.1";
  std::uint16_t port = kDefaultPort;
  bool chap_required = false;
  std::map<std::string, std::string, core::LessNoCase> chap_secrets;
  std::map<std::string, GameRules, core::LessNoCase> games;
  std::string world_game;
};

}  // namespace games::service
