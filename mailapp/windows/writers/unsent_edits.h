// Saves the writers' texts while the user pauses. What open_writer.h declares for unsent edits is built here too.
#pragma once

#include <cstddef>
#include <vector>

#include "core/app/tick_timer.h"
#include "core/base/prompts.h"

namespace mailapp {

// The more there is to lose, the shorter the pause that is waited for. Whoever goes on working makes no long one, so a
// short pause also does for what has waited for a while. The times are in milliseconds.
bool IsSaveDue(DWORD idle, std::size_t changes, DWORD waiting);

// Works on a timer, which also runs while a dialog or a menu is open.
class AutoSave {
 public:
  AutoSave();
  void Run(DWORD idle, DWORD now);  // Saves all texts, if that is due for one.

 private:
  core::TickTimer timer_;
  DWORD all_saved_at_, tried_at_ = 0;
  DWORD rest_ = 0;                     // How long the next attempt waits.
  std::vector<core::Alert> failures_;  // They are shown once the user pauses.
};

}  // namespace mailapp
