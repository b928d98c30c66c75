// What the user can do with connections and providers, from the Settings menu and from the dial dialog.
#pragma once

#include <optional>
#include <string>

#include "duvariv/dial/connections/provider_setup.h"
#include "platform/base/types.h"

namespace duvariv {

// These three check the user's right. A connection that was saved becomes the one in use, unless a call is up.
bool NewConnection(HWND owner);
bool EditConnection(HWND owner, const std::string& name);
bool AskToRemoveConnection(HWND owner, const std::string& name);

// Lets the user pick a script, whose questions are asked unless they were answered before.
std::optional<ProviderSetUp> ChooseAndAskForProvider(HWND owner, const std::string& selected);

// The commands of the Settings menu. Both return whether anything may have changed.
bool RunConnectionsDialog(HWND owner);
bool ConfigureProvider(HWND owner);

}  // namespace duvariv
