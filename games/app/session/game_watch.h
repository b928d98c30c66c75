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

  struct Game {
    std::function<int()> line_owner;   // the process that has the line, or 0
    std::function<bool()> has_failed;  // Whether the game has failed, so that nobody will take the line.
  };

  ~GameWatch() { Stop(); }

  // Returns false when the thread cannot be started.
  [[nodiscard]] bool Start(Game game, std::chrono::seconds patience, CTSEventLog& log, Ended ended);
  void Cancel() { cancelled_ = true; }
  void Stop();  // cancels, and waits for the thread

 private:
  bool thWaitForGame(const Game& game, std::chrono::seconds patience, CTSEventLog& log) const;

  std::atomic<bool> cancelled_ = false;
  std::thread thread_;
};

}  // namespace games
