/*
 * Tells the server about the player's games and reads two of its system variables into the
 * application's state. Both functions talk through the application's API object and handle its
 * exceptions here, so a refusal or a missing variable doesn't end the session.
 */
#include "games/app/session/game_registration.h"

#include "games/client/api/client_api.h"
#include "outside/languages/english/client.h"

namespace games {

CTSStringArray RegisterSelectedGames(CTSApp& app, const std::function<void(const std::string&)>& announce) {
  CTSRegistry& settings = app.settings;
  const CTSChannel* channel = settings.GetChannel();
  CTSStringArray refused;
  for (CTSGame& game : settings.games) {
    // Cleared first, so a game that is skipped or refused doesn't keep the mark from an earlier
    // login.
    game.supported = false;
    // Without a channel, games are offered only if the settings have the option for working
    // without channels.
    const bool offered = channel ? channel->games.GetIndex(game.code) >= 0 : settings.HasOption(kOptionNoChannels);
    if (!game.selected || game.path.empty() || !offered || !settings.GameRatingOk(game)) continue;
    app.event_log.LogEvent(nullptr, "", "Registering " + game.code);
    announce(game.code);
    try {
      app.api->RegisterGame(app.state.nickname, game.code);
      game.supported = true;
    } catch (const CTSException&) {
      // One refusal doesn't stop the loop; the remaining games still get their turn.
      refused.push_back(game.code);
      app.api->LogError("Failed to register " + game.code, "RegisterGames");
    }
  }
  return refused;
}

void ReadServerCapabilities(CTSApp& app) {
  const auto has = [&](const char* capability) {
    if (!app.api->FindObj(SysVarRecord{.name = capability}, text::kObjectService, kQuiet)) return false;
    const SysVarRecord* variable = app.api->event().As<SysVarRecord>();
    return variable && variable->value == std::string_view("Y");
  };
  // Both start as false, because an exception from the first query skips the second.
  app.state.user_forums = app.state.utc_dates = false;
  try {
    app.state.user_forums = has("USER_FORUM");
    app.state.utc_dates = has("UTC_DATES");
  } catch (const CTSException&) {
    // The lobby works without them.
  }
}

}  // namespace games
