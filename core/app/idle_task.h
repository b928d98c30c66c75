// Background work that runs on the windows' thread while the user is idle.
//
//   IdleTask refresh_{[this](DWORD idle) { return RefreshNextRow(); }};
//
// The program calls RunIdleTasks whenever its message queue is empty. Tasks run in turn, and a new round starts as long
// as any task has more to do.
#pragma once

#include <functional>
#include <memory>

#include "platform/base/types.h"

namespace core {

class IdleTask {
 public:
  // Receives the milliseconds since the user's last input and returns true if it has more to do. It may destroy this
  // task.
  using Callback = std::function<bool(DWORD idle)>;

  explicit IdleTask(Callback callback);
  IdleTask(const IdleTask&) = delete;
  ~IdleTask();

 private:
  friend bool RunIdleTasks(DWORD idle);
  struct Entry;
  struct List;
  static List& Tasks();
  std::shared_ptr<Entry> entry_;
};

// Runs one task. False when there is nothing to do until the next input.
bool RunIdleTasks(DWORD idle);

}  // namespace core
