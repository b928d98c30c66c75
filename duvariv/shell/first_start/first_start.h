// The wizard of a program that has no usable configuration. It only asks and checks; its caller stores the answers.
#pragma once

#include <optional>

#include "duvariv/dial/connections/provider_setup.h"

namespace duvariv {

enum class WizardMode {
  kNewUser,  // there is no installation yet, so the user's names are asked, too
  kKnownUser,
  kShort,  // a provider that is set up already isn't asked for again
};

// Returns none when the user cancels.
std::optional<WizardAnswers> RunFirstTimeWizard(HWND owner, Configuration& configuration, WizardMode mode);

}  // namespace duvariv
