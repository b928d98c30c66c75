/*
 * Polls for the line's owner on a thread and reports once through the callback. Cancel just sets
 * the flag, which the thread sees at its next poll; Stop also joins.
 */
#include "games/app/session/game_watch.h"

#include <string>
#include <system_error>

namespace games {

// Must not run inside the Ended callback, since a thread cannot join itself.
void GameWatch::Stop() {
  Cancel();
  if (thread_.joinable()) thread_.join();
}

bool GameWatch::Start(Game game, std::chrono::seconds patience, CTSEventLog& log, Ended ended) {
  try {
    // The callbacks are copied, but the log is held by reference and must outlive the thread.
    thread_ = std::thread([=, this, &log] { ended(thWaitForGame(game, patience, log)); });
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}

bool GameWatch::thWaitForGame(const Game& game, std::chrono::seconds patience, CTSEventLog& log) const {
  constexpr std::chrono::milliseconds kPause(50);  // short enough not to miss the shortest game
  const auto deadline = std::chrono::steady_clock::now() + patience;
  int owner = 0;
  // The owner is asked before the other conditions, so a line already taken counts even after a
  // cancellation or with no patience.
  while ((owner = game.line_owner()) == 0) {
    if (cancelled_ || game.has_failed() || std::chrono::steady_clock::now() >= deadline) return false;
    std::this_thread::sleep_for(kPause);
  }
  log.LogEvent(nullptr, "", "Game obtained comms with VM ID " + std::to_string(owner));
  while (game.line_owner() != 0 && !cancelled_) std::this_thread::sleep_for(kPause);
  return true;
}

}  // namespace games
