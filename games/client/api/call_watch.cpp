/*
 * Runs an abort callback when a call outlasts its limit. Begin sets the deadline and wakes the
 * worker thread, and End clears it and tells whether the abort ran. The three share their state
 * under one mutex, so Begin and End must come in pairs, one call at a time.
 */
#include "games/client/api/call_watch.h"

#include <system_error>

namespace games {

CallWatch::~CallWatch() {
  {
    std::lock_guard lock(mutex_);
    stopping_ = true;
  }
  changed_.notify_one();
  if (thread_.joinable()) thread_.join();
}

bool CallWatch::Begin(std::chrono::milliseconds limit) {
  std::lock_guard lock(mutex_);
  try {
    if (!thread_.joinable()) thread_ = std::thread(&CallWatch::Run, this);
  } catch (const std::system_error&) {
    return false;
  }
  deadline_ = std::chrono::steady_clock::now() + limit;
  fired_ = false;
  changed_.notify_one();
  return true;
}

bool CallWatch::End() {
  std::lock_guard lock(mutex_);
  deadline_.reset();
  return !fired_;
}

void CallWatch::Run() {
  std::unique_lock lock(mutex_);
  while (!stopping_) {
    // Each wake-up, even a spurious one, reads the deadline afresh.
    if (!deadline_) {
      changed_.wait(lock);
    } else if (const auto deadline = *deadline_; std::chrono::steady_clock::now() < deadline) {
      changed_.wait_until(lock, deadline);
    } else {
      deadline_.reset();
      fired_ = true;
      abort_();  // under the lock, so that it cannot hit the next call
    }
  }
}

}  // namespace games
