// Work for the moments when the user does nothing, on the windows' thread.
//
//   IdleTask refresh_{[this](DWORD idle) { return RefreshNextRow(); }};
//
// The program calls RunIdleTasks whenever its message queue is empty. Tasks run in turn; a round follows the last one
// as long as any task asked for more.
#pragma once

#include <functional>
#include <memory>

#include "platform/base/types.h"

namespace core {

class IdleTask {
 public:
  // Gets the milliseconds since the user's last input; answers whether there is more to do. May end this task.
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
