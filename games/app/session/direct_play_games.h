// The registry's record of the installed games, and the games that install themselves as DirectPlay applications.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "games/client/settings/ts_registry.h"

namespace games {

// The values of the Games key: a game's name, and its path or launcher.
void WriteGameValue(std::string_view name, std::string_view data);
std::string ReadGameValue(std::string_view name);
void DeleteGameValue(std::string_view name);
CTSStringArray ListGameValues();

// The names of the DirectPlay applications whose programs exist.
CTSStringArray ListDirectPlayApplications();
// The game that the games list file gives for the application, or "".
std::string GameNameOfApplication(std::string_view games_list, std::string_view application);

// Removes the DirectPlay games that have gone from the Games key and the settings, and adds the new ones that the games
// list file knows. `announce` is called with each game that was added.
void RefreshDirectPlayGames(CTSRegistry& settings, const std::function<void(const std::string&)>& announce);

}  // namespace games
