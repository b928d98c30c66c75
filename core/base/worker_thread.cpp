#include "core/base/worker_thread.h"

#include <cassert>
#include <chrono>

namespace core {

LockedList<WorkerThread>& WorkerThreads() {
  static auto& threads = *new LockedList<WorkerThread>;
  return threads;
}

WorkerThread::WorkerThread() {
  WorkerThreads().Append(this);
  std::lock_guard guard(lock_);
  thread_ = std::thread(&WorkerThread::ThreadProc, this);
}

WorkerThread::~WorkerThread() {
  assert(!thread_.joinable());
  WorkerThreads().Unlink(this);
}

void WorkerThread::Stop() {
  {
    std::lock_guard guard(lock_);
    stopping_ = true;
  }
  OnStop();
  Wake();
  if (thread_.joinable()) thread_.join();
}

void WorkerThread::Wake() {
  std::lock_guard guard(lock_);
  woken_ = true;
  wake_.notify_all();
}

void WorkerThread::SetWaitTime(DWORD milliseconds) {
  std::lock_guard guard(lock_);
  wait_time_ = milliseconds;
}

void WorkerThread::SetName(const std::string& name) {
  std::lock_guard guard(lock_);
  name_ = name;
}

std::string WorkerThread::GetName() const {
  std::lock_guard guard(lock_);
  return name_;
}

bool WorkerThread::IsStopping() const {
  std::lock_guard guard(lock_);
  return stopping_;
}

void WorkerThread::ClearPending() {
  std::lock_guard guard(lock_);
  if (!stopping_) pending_ = false;
}

void WorkerThread::Finish() {
  std::lock_guard guard(lock_);
  stopping_ = true;
}

bool WorkerThread::Wait() {
  std::unique_lock guard(lock_);
  if (!pending_) {
    auto awake = [this] { return woken_ || stopping_; };
    if (wait_time_ == kForever)
      wake_.wait(guard, awake);
    else
      wake_.wait_for(guard, std::chrono::milliseconds(wait_time_), awake);
    woken_ = false;
    pending_ = true;
  }
  return !stopping_;
}

// Begins with the thread's name, which a dump of the stack shows.
void WorkerThread::ThreadProc() {
  volatile char tag[28] = "THREAD ";
  while (Wait()) {
    if (tag[7] == 0) {
      std::string name = GetName().substr(0, 20);
      for (std::size_t i = 0; i < name.size(); ++i) tag[7 + i] = name[i];
    }
    Run();
  }
}

}  // namespace core
