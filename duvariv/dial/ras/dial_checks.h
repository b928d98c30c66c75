// What is checked before a connection is dialled. Each check tells or asks the user itself.
#pragma once

#include <optional>
#include <string>

#include "duvariv/dial/connections/connection_entry.h"

namespace duvariv {

struct PreparedEntry {
  bool uses_built_in_script = false;
  std::string description;  // its number, for the logs
};

// Offers to fix the entry's odd options, and stores the answers. None when the dial may not go ahead.
std::optional<PreparedEntry> PrepareEntry(HWND owner, Configuration& configuration, ConnectionEntry& connection);

// Asks one of the questions about an odd entry, unless the user has called it unfounded before. That answer is noted
// in the connection's checks.
enum class Oddity { kToFix, kAccepted, kCancelled };
Oddity AskAboutOddity(HWND owner, ConnectionEntry& connection, unsigned question);

bool SmmInstalled(HWND owner);
bool AdapterBoundToTcpIp(HWND owner);  // True if it is bound, or if the user wants to dial anyway.

}  // namespace duvariv
