#include "games/app/session/game_watch.h"

#include <string>
#include <system_error>

namespace games {

GameWatch::~GameWatch() {
  Cancel();
  if (thread_.joinable()) thread_.join();
}

bool GameWatch::Start(std::function<int()> owner, std::chrono::seconds patience, CTSEventLog& log, Ended ended) {
  try {
    thread_ = std::thread([=, this, &log] { ended(thWaitForGame(owner, patience, log)); });
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}

bool GameWatch::thWaitForGame(const std::function<int()>& owner, std::chrono::seconds patience,
                              CTSEventLog& log) const {
  constexpr std::chrono::milliseconds kPause(50);  // short enough not to miss the shortest game
  const auto deadline = std::chrono::steady_clock::now() + patience;
  int game = 0;
  while ((game = owner()) == 0) {
    if (cancelled_ || std::chrono::steady_clock::now() >= deadline) return false;
    std::this_thread::sleep_for(kPause);
  }
  log.LogEvent(nullptr, "", "Game obtained comms with VM ID " + std::to_string(game));
  while (owner() != 0 && !cancelled_) std::this_thread::sleep_for(kPause);
  return true;
}

}  // namespace games
