/*
 * Hands out queued messages oldest first, moving each out before its slot is popped.
 */
#include "games/comms/stack/message_queue.h"

namespace games {

std::optional<EngineMessage> MessageQueue::Take() {
  if (waiting_.empty()) return std::nullopt;
  EngineMessage first = std::move(waiting_.front());
  waiting_.pop_front();
  return first;
}

}  // namespace games
