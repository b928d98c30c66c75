/*
 * Reads the service's settings from the text of an ini file and fills in what it leaves out. Parse
 * brings the text to Windows-1252, collects the CHAP secrets and the games, and then adds the
 * built-in games where the file has none of that name. Some defaults follow from what was read
 * before, so the order of these steps matters.
 */
#include "games/service/service_settings.h"

#include "core/file/profile_store.h"
#include "games/service/names.h"
#include "platform/base/host_text.h"

namespace games::service {
namespace {

constexpr int kPair = 2, kMostPlayers = 255, kWorldPlayers = 32;

GameRules ReadGame(const core::ProfileStore& store, const std::string& name) {
  const auto players = [&](std::string_view key, int least) {
    return std::clamp(int(store.GetNumber("GAME", name, key, kPair)), least, kMostPlayers);
  };
  GameRules game;
  game.attributes.game = name;
  game.attributes.title = store.GetString("GAME", name, "Title");
  game.attributes.minPlayers = players("MinPlayers", 1);
  // The minimum must be set by now, as it is the lower bound here: MinPlayers=4 without MaxPlayers
  // gives 2, raised to 4.
  game.attributes.maxPlayers = players("MaxPlayers", game.attributes.minPlayers);
  game.attributes.joinWhileRunning = store.GetBool("GAME", name, "JoinWhileRunning", false) ? 'Y' : 'N';
  for (const std::string& line : store.GetValues("GAME", name, "Parameter")) {
    const std::vector<std::string> fields = SplitAtCommas(line);
    // A name without values is dropped, so each parameter that is kept has at least one value, its
    // default.
    if (fields.size() > 1) game.parameters.push_back({fields.front(), {fields.begin() + 1, fields.end()}});
  }
  return game;
}

}  // namespace

const GameRules::Parameter* GameRules::FindParameter(std::string_view name) const {
  for (const Parameter& parameter : parameters)
    if (core::EqualsNoCase(parameter.name, name)) return &parameter;
  return nullptr;
}

ServiceSettings ServiceSettings::Parse(std::string_view text) {
  // Editors write UTF-8. Clients read every text as Windows-1252.
  std::string converted;
  core::ProfileStore store;
  store.Parse(Windows1252FromUtf8(text, &converted) ? converted : text);
  ServiceSettings settings;
  if (std::string address = store.GetString("SERVICE", "", "Address"); !address.empty()) settings.address = address;
  settings.port = std::uint16_t(store.GetNumber("SERVICE", "", "Port", kDefaultPort));
  for (const std::string& name : store.SubKeys("CHAP"))
    settings.chap_secrets[name] = store.GetString("CHAP", name, "Secret");
  // Without the key, CHAP is required as soon as there is a secret, so the secrets are read first.
  settings.chap_required = store.GetBool("SERVICE", "", "ChapRequired", !settings.chap_secrets.empty());

  for (const std::string& name : store.SubKeys("GAME")) settings.games[name] = ReadGame(store, name);
  // A SAMPLE from the file stays as it is.
  settings.games.try_emplace(
      "SAMPLE", GameRules{{"SAMPLE", "Stone, paper, scissors", kPair, kPair, 'N'}, {{"Rounds", {"3", "5"}}}});
  settings.world_game = store.GetString("SERVICE", "", "WorldGame");
  // Clients register the sample world game whether or not it stands on the board.
  for (const std::string& name : {std::string("WORLD"), settings.world_game})
    if (!name.empty()) settings.games.try_emplace(name, GameRules{{name, name, 1, kWorldPlayers, 'Y'}});
  return settings;
}

// Null for an unknown game. Otherwise the pointer leads into the map of these settings and lives
// no longer than they do.
const GameRules* ServiceSettings::FindGame(std::string_view name) const {
  const auto game = games.find(name);
  return game == games.end() ? nullptr : &game->second;
}

}  // namespace games::service
