// The locks of objects that threads share. All are taken with the standard guards.
//
// An object's own lock is a std::recursive_mutex, or a SharedLock where many read at once.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <shared_mutex>
#include <thread>

namespace core {

// Many readers, or one writer.
//
// The writer may nest and may also read. A reader may nest, too: a writer that waits holds up no reader. A reader
// that wants to write gives up its reading first.
class SharedLock {
 public:
  void lock();  // to write: std::lock_guard, std::unique_lock
  bool try_lock();
  void unlock();
  void lock_shared();  // to read: std::shared_lock
  bool try_lock_shared();
  void unlock_shared();

 private:
  bool IsWriter() const { return writer_ == std::this_thread::get_id(); }

  std::mutex mutex_;  // guards the rest
  std::condition_variable free_;
  std::thread::id writer_;
  int depth_ = 0;    // how often the writer holds the lock, reading included
  int readers_ = 0;  // readers on other threads than the writer's
};

// A flag that one holder at a time sets: std::unique_lock guard(flag, std::try_to_lock). Nobody waits for it.
class FlagLock {
 public:
  bool try_lock() { return !set_.exchange(true); }
  void unlock() { set_ = false; }
  bool IsSet() const { return set_; }

 private:
  std::atomic<bool> set_ = false;
};

}  // namespace core
