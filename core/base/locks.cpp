#include "core/base/locks.h"

namespace core {

void SharedLock::lock() {
  std::unique_lock guard(mutex_);
  if (!IsWriter()) {
    free_.wait(guard, [this] { return depth_ == 0 && readers_ == 0; });
    writer_ = std::this_thread::get_id();
  }
  ++depth_;
}

bool SharedLock::try_lock() {
  std::lock_guard guard(mutex_);
  if (!IsWriter()) {
    if (depth_ > 0 || readers_ > 0) return false;
    writer_ = std::this_thread::get_id();
  }
  ++depth_;
  return true;
}

void SharedLock::unlock() {
  std::lock_guard guard(mutex_);
  if (--depth_ > 0) return;
  writer_ = {};
  free_.notify_all();
}

void SharedLock::lock_shared() {
  std::unique_lock guard(mutex_);
  if (IsWriter()) {
    ++depth_;
    return;
  }
  free_.wait(guard, [this] { return depth_ == 0; });
  ++readers_;
}

bool SharedLock::try_lock_shared() {
  std::lock_guard guard(mutex_);
  if (IsWriter()) {
    ++depth_;
    return true;
  }
  if (depth_ > 0) return false;
  ++readers_;
  return true;
}

void SharedLock::unlock_shared() {
  std::lock_guard guard(mutex_);
  if (IsWriter()) {
    if (--depth_ > 0) return;
    writer_ = {};
    free_.notify_all();
  } else if (--readers_ == 0) {
    free_.notify_all();
  }
}

}  // namespace core
