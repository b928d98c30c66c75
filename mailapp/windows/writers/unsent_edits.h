// Saves the writers' texts while the user pauses. What open_writer.h declares for unsent edits is built here too.
#pragma once

#include <cstddef>
#include <memory>

#include "platform/base/types.h"

namespace core {
class IdleTask;
}

namespace mailapp {

// The more there is to lose, the shorter the pause that is waited for. It is given in milliseconds.
bool IsSaveDue(DWORD idle, std::size_t changes);
// Saves the writer with the most changes, if that is due.
void AutoSaveIdle(DWORD idle);
// The task that calls it runs as long as anybody keeps it.
std::shared_ptr<core::IdleTask> ShareAutoSaveTask();

}  // namespace mailapp
