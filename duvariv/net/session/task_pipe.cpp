#include "duvariv/net/session/task_pipe.h"

#include <utility>

namespace duvariv {

template <typename Ready>
TaskPipe::Result TaskPipe::Wait(std::unique_lock<std::mutex>& guard, Clock::time_point deadline, Clock::duration grace,
                                Ready ready) {
  for (;;) {
    const Clock::time_point now = Clock::now();
    if (aborted_ && now >= abort_time_ + grace) return Result::kAborted;
    if (ready()) return Result::kReady;
    if (ended_) return Result::kEnded;
    if (now >= deadline) return Result::kTimedOut;
    changed_.wait_until(guard, aborted_ ? std::min(deadline, abort_time_ + grace) : deadline);
  }
}

bool TaskPipe::Write(std::string_view bytes) {
  std::lock_guard guard(mutex_);
  const bool was_empty = bytes_.empty();
  bytes_ += bytes;
  changed_.notify_all();
  return was_empty;
}

TaskPipe::Result TaskPipe::Read(std::string& block, Clock::time_point deadline, Clock::duration grace) {
  std::unique_lock guard(mutex_);
  const Result result = Wait(guard, deadline, grace, [this] { return !bytes_.empty(); });
  if (result != Result::kReady) return result;
  block += bytes_;
  bytes_.clear();
  return result;
}

std::string TaskPipe::Take() {
  std::lock_guard guard(mutex_);
  taken_ += bytes_.size();
  return std::exchange(bytes_, {});
}

void TaskPipe::Release() {
  std::lock_guard guard(mutex_);
  taken_ = 0;
  changed_.notify_all();
}

TaskPipe::Result TaskPipe::WaitForRoom(std::size_t most, Clock::time_point deadline, Clock::duration grace) {
  std::unique_lock guard(mutex_);
  return Wait(guard, deadline, grace, [&] { return !ended_ && bytes_.size() + taken_ <= most; });
}

void TaskPipe::EndOfData() {
  std::lock_guard guard(mutex_);
  ended_ = true;
  changed_.notify_all();
}

void TaskPipe::Abort() {
  std::lock_guard guard(mutex_);
  if (!std::exchange(aborted_, true)) abort_time_ = Clock::now();
  changed_.notify_all();
}

bool TaskPipe::IsAborted() const {
  std::lock_guard guard(mutex_);
  return aborted_;
}

std::size_t TaskPipe::size() const {
  std::lock_guard guard(mutex_);
  return bytes_.size() + taken_;
}

}  // namespace duvariv
