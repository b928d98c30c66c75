// Logs a player in over a connection that is up.
#pragma once

#include <string>
#include <string_view>

#include "games/client/ts_app.h"

namespace games {

struct LoginResult {
  bool logged_in = false;
  std::string message;  // about a failure; empty when the user has seen one already
  bool wrong_password = false;
};

// On success the application has the player's details, and the settings have the client id, not yet saved.
[[nodiscard]] LoginResult CheckLogin(CTSApp& app, std::string_view nickname, std::string_view password);

}  // namespace games
