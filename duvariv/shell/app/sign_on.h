// Finding the installation, making it at the first start, and signing on to it.
#pragma once

#include "duvariv/dial/connections/provider_setup.h"

namespace duvariv {

// Returns false if there is no installation yet. If this program has no paths of its own, it uses LARKMOOR's.
bool FindInstallation(Configuration& configuration);
// Its paths and its user's name go into the settings of both programs at once.
[[nodiscard]] bool MakeInstallation(Configuration& configuration, const WizardAnswers& answers);
// Asks only when the last user needs a password. Damaged mail and news files don't stand in the way.
[[nodiscard]] bool SignOn(HWND owner, Configuration& configuration);

}  // namespace duvariv
