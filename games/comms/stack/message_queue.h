// The engine's queues I, A and U. They have no limit: a caller may queue many requests before it polls again.
#pragma once

#include <deque>

#include "games/comms/stack/message_source.h"

namespace games {

class MessageQueue : public MessageSource {
 public:
  MessageQueue() : MessageSource(Routing::kStacked) {}

  std::optional<EngineMessage> Take() override;
  void Put(const EngineMessage& message) override { waiting_.push_back(message); }
  int Ready() override { return !waiting_.empty(); }
  void Clear() { waiting_.clear(); }

 private:
  std::deque<EngineMessage> waiting_;
};

}  // namespace games
