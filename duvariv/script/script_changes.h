// What a script changes in the settings once its provider is taken into use. The script may come from anybody, so it
// changes only what setting up a provider needs:
//
//   [ACCESS provider], [DIAL provider]   its own, with its answers
//   [MAIL]           Gateway
//   [MAILSERVER n]   a mail account that nobody has, that the script has made itself, or whose password it gives
//   [SIGNUP]         Server, Login, Password; the user is asked about the server
//
// Secrets go into the site text, and only under keys that hold none but secrets.
#pragma once

#include "duvariv/script/script_file.h"

namespace duvariv {

// Whoever is named as the server for signing up gets what the user enters there. False when the user doesn't trust it.
[[nodiscard]] bool AcceptSignUpServer(const Configuration& configuration, const CompiledScript& script,
                                      ScriptUser& user);
// Stores what RunConfiguration has gathered. What the script may not change is left out, and the log says so.
[[nodiscard]] bool StoreConfiguration(Configuration& configuration, const CompiledScript& script);

}  // namespace duvariv
