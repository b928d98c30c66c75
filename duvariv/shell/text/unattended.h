// For what the program does by itself while the line may be up. Nobody may be there, and a box on the windows' thread
// would hold up the hanging up, and with it a call that costs money, until somebody presses a button.
#pragma once

#include <functional>
#include <optional>

#include "core/base/noted_alerts.h"

namespace duvariv {

// Notes the alerts of its thread, and gives up at once where the user could try again.
class UnattendedAlerts : public core::NotedAlerts {
 public:
  core::Answer ShowBlocking(const core::Alert&) override { return core::kCancel; }  // The failure is reported next.
};

// While this object lives, no alert opens on its thread, which is the windows' thread. They are told at its end.
class Unattended {
 public:
  Unattended() = default;
  Unattended(const Unattended&) = delete;
  ~Unattended();

 private:
  std::optional<UnattendedAlerts> alerts_{std::in_place};
};

// Tells the user once that keeps nothing waiting. Until the program says how, the alert is shown at once.
void TellUnattended(const core::Alert& alert);
void SetUnattendedTeller(std::function<void(const core::Alert&)> tell);

}  // namespace duvariv
