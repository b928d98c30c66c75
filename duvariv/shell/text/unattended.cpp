/*
 * Hands on the alerts noted during unattended work, to the teller if one is set and otherwise to
 * the current prompts.
 */
#include "duvariv/shell/text/unattended.h"

#include <utility>

namespace duvariv {
namespace {

std::function<void(const core::Alert&)>& Teller() {
  static auto& teller = *new std::function<void(const core::Alert&)>;  // the program's parts may end with the process
  return teller;
}

}  // namespace

Unattended::~Unattended() {
  // Copied because the reset destroys the noting object, which must be gone before the alerts are
  // told.
  const std::vector<core::Alert> alerts = alerts_->alerts();
  alerts_.reset();
  for (const core::Alert& alert : alerts) TellUnattended(alert);
}

void TellUnattended(const core::Alert& alert) {
  if (Teller())
    Teller()(alert);
  else
    core::GetPrompts().Show(alert);
}

void SetUnattendedTeller(std::function<void(const core::Alert&)> tell) { Teller() = std::move(tell); }

}  // namespace duvariv
