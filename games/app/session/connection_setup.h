// What precedes a connection: choosing its description, checking the modem, and telling the communications API.
// Each function returns the message about its failure, or "" for success.
#pragma once

#include <string>

#include "games/client/ts_app.h"

namespace games {

// Makes the connection of the selected protocol the current one. Returns false when there is none.
[[nodiscard]] bool SelectConnection(CTSApp& app);
// The same for the selected channel, whose protocol replaces a selected one that it doesn't support.
[[nodiscard]] std::string ChooseConnection(CTSApp& app);

// Whether the modem of the settings is still there and still the same. One that has changed is forgotten.
[[nodiscard]] std::string CheckModem(CTSRegistry& settings);

// Sets the service's address, the login script, the line and the CHAP identity.
[[nodiscard]] std::string ConfigureLine(const CTSRegistry& settings, const CTSProtocol& connection, CTSEventLog& log);

// The line's speed from a modem's answer, such as "CONNECT 33600/ARQ"; 0 when it names none.
unsigned ConnectSpeedOf(std::string_view answer);

// Whether parental control lets the user play at that time.
[[nodiscard]] std::string CheckParentalAccess(CTSRegistry& settings, std::int64_t now);

}  // namespace games
