// How worker threads reach a window: they post functions, which run in order on the window's thread.
#pragma once

#include <deque>
#include <functional>
#include <mutex>

#include "platform/window/window.h"

namespace games {

class PostedCalls {
 public:
  static constexpr UINT kMessage = WM_APP + 100;  // The window answers it with RunNext.

  void Post(HWND window, std::function<void()> call) {
    {
      const std::lock_guard lock(mutex_);
      calls_.push_back(std::move(call));
    }
    PostMessage(window, kMessage);
  }

  void RunNext() {
    std::unique_lock lock(mutex_);
    if (calls_.empty()) return;
    const std::function<void()> call = std::move(calls_.front());
    calls_.pop_front();
    lock.unlock();
    call();
  }

 private:
  std::mutex mutex_;
  std::deque<std::function<void()>> calls_;
};

}  // namespace games
