// Watches the calls into the communications API, and aborts one that does not return in time.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

namespace games {

// One thread serves all calls. It starts with the first and sleeps in between.
class CallWatch {
 public:
  explicit CallWatch(std::function<void()> abort) : abort_(std::move(abort)) {}
  ~CallWatch();

  [[nodiscard]] bool Begin(std::chrono::milliseconds limit);  // false when the thread cannot be started
  [[nodiscard]] bool End();                                   // false when the call was aborted

 private:
  void Run();

  const std::function<void()> abort_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::optional<std::chrono::steady_clock::time_point> deadline_;
  bool fired_ = false;
  bool stopping_ = false;
  std::thread thread_;
};

}  // namespace games
