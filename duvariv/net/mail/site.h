// What every conversation needs to know of the installation.
#pragma once

#include <string>

#include "store/records/installation.h"

namespace duvariv {

// For greetings and "Received" lines.
std::string LocalHostName(const store::Installation& home);

// Reads the users, the site's settings and the mail rules again if any program has changed them.
[[nodiscard]] bool RefreshTables(const store::Installation& home);

}  // namespace duvariv
