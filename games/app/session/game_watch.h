// Watches, on a thread of its own, how a game takes the line and gives it back.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <thread>

#include "games/client/event_log.h"

namespace games {

class GameWatch {
 public:
  // Called on the watch's thread, once.
  using Ended = std::function<void(bool took_line)>;

  ~GameWatch();  // cancels, and waits for the thread

  // `owner` returns the process that has the line, or 0. Returns false when the thread cannot be started.
  [[nodiscard]] bool Start(std::function<int()> owner, std::chrono::seconds patience, CTSEventLog& log, Ended ended);
  void Cancel() { cancelled_ = true; }

 private:
  bool thWaitForGame(const std::function<int()>& owner, std::chrono::seconds patience, CTSEventLog& log) const;

  std::atomic<bool> cancelled_ = false;
  std::thread thread_;
};

}  // namespace games
