// What follows a login: the server is told which games the player has, and asked what it offers.
#pragma once

#include <functional>
#include <string>

#include "games/client/ts_app.h"

namespace games {

// Registers the selected games that the channel offers and parental control allows, and marks them as supported.
// `announce` hears of each one first. Returns those that the server refused.
CTSStringArray RegisterSelectedGames(CTSApp& app, const std::function<void(const std::string&)>& announce);

// Sets the state's flag for user forums.
void ReadServerCapabilities(CTSApp& app);

}  // namespace games
