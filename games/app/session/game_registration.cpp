#include "games/app/session/game_registration.h"

#include "games/client/api/client_api.h"

namespace games {

CTSStringArray RegisterSelectedGames(CTSApp& app, const std::function<void(const std::string&)>& announce) {
  CTSRegistry& settings = app.settings;
  const CTSChannel* channel = settings.GetChannel();
  CTSStringArray refused;
  for (CTSGame& game : settings.games) {
    game.supported = false;
    const bool offered = channel ? channel->games.GetIndex(game.code) >= 0 : settings.HasOption(kOptionNoChannels);
    if (!game.selected || game.path.empty() || !offered || !settings.GameRatingOk(game)) continue;
    app.event_log.LogEvent(nullptr, "", "Registering " + game.code);
    announce(game.code);
    try {
      app.api->RegisterGame(app.state.nickname, game.code);
      game.supported = true;
    } catch (const CTSException&) {
      refused.push_back(game.code);
      app.api->LogError("Failed to register " + game.code, "RegisterGames");
    }
  }
  return refused;
}

void ReadServerCapabilities(CTSApp& app) {
  app.state.user_forums = false;
  try {
    if (!app.api->FindObj(SysVarRecord{.name = "USER_FORUM"}, "System Variable", kQuiet)) return;
    const SysVarRecord* variable = app.api->event().As<SysVarRecord>();
    app.state.user_forums = variable && variable->value == std::string_view("Y");
  } catch (const CTSException&) {
    // The lobby works without it.
  }
}

}  // namespace games
