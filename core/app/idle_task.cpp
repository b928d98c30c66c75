/*
 * Keeps the process's tasks in one list under a mutex and runs one per call, in rounds. After a
 * round the next one follows at once only if a task asked for more.
 */
#include "core/app/idle_task.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

namespace core {

struct IdleTask::Entry {
  Callback callback;
  bool wanted = true;
};

// The tasks and the place of the next one to run.
struct IdleTask::List {
  std::mutex mutex;
  std::vector<std::shared_ptr<Entry>> tasks;
  std::size_t next = 0;
};

IdleTask::List& IdleTask::Tasks() {
  static auto& list = *new List;  // tasks may end with the process
  return list;
}

IdleTask::IdleTask(Callback callback) : entry_(std::make_shared<Entry>(std::move(callback))) {
  List& list = Tasks();
  std::lock_guard guard(list.mutex);
  list.tasks.push_back(entry_);
}

IdleTask::~IdleTask() {
  List& list = Tasks();
  std::lock_guard guard(list.mutex);
  auto found = std::ranges::find(list.tasks, entry_);
  // With next at 2, erasing task 0 moves the rest down, so next becomes 1 and no task is skipped.
  if (std::size_t(found - list.tasks.begin()) < list.next) --list.next;
  list.tasks.erase(found);
}

bool RunIdleTasks(DWORD idle) {
  IdleTask::List& list = IdleTask::Tasks();
  std::shared_ptr<IdleTask::Entry> task;
  {
    std::lock_guard guard(list.mutex);
    if (list.next >= list.tasks.size()) {  // a round ended
      // Stays 0 even if this call returns false, so the call after a pause starts with the first
      // task.
      list.next = 0;
      bool wanted = false;
      for (const auto& each : list.tasks) wanted |= std::exchange(each->wanted, true);
      if (!wanted) return false;
    }
    task = list.tasks[list.next++];
  }
  // Called without the lock, because a callback may destroy its own IdleTask, whose destructor
  // locks the mutex; `task` keeps the entry alive meanwhile.
  bool wanted = task->callback(idle);
  std::lock_guard guard(list.mutex);
  task->wanted = wanted;
  return true;
}

}  // namespace core
