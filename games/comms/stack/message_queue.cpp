#include "games/comms/stack/message_queue.h"

namespace games {

std::optional<EngineMessage> MessageQueue::Take() {
  if (waiting_.empty()) return std::nullopt;
  Waiting first = std::move(waiting_.front());
  waiting_.pop_front();
  used_ -= first.size;
  return std::move(first.message);
}

void MessageQueue::Put(const EngineMessage& message) {
  ErrorList& errors = scratch_.errors();
  const std::size_t reports = errors.count();
  scratch_.Reset();
  WriteMessage(scratch_, message);
  if (errors.count() != reports) return;
  const std::size_t size = scratch_.written().size();
  if (used_ + size > kBlockCapacity) return void(errors.Report(ErrorCode::kBuffer, "write overflow"));
  waiting_.push_back({message, size});
  used_ += size;
}

void MessageQueue::Clear() {
  waiting_.clear();
  used_ = 0;
}

}  // namespace games
