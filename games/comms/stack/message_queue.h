// The engine's queues I, A and U. The messages that wait in one may take kBlockCapacity bytes together, counted as
// they would travel; one more is reported as an overflow.
#pragma once

#include <deque>

#include "games/comms/stack/message_source.h"
#include "games/protocol/block.h"

namespace games {

class MessageQueue : public MessageSource {
 public:
  explicit MessageQueue(ErrorList& errors) : MessageSource(Routing::kStacked), scratch_(errors) {}

  std::optional<EngineMessage> Take() override;
  void Put(const EngineMessage& message) override;
  int Ready() override { return !waiting_.empty(); }
  void Clear();

 private:
  struct Waiting {
    EngineMessage message;
    std::size_t size;
  };

  Block scratch_;
  std::deque<Waiting> waiting_;
  std::size_t used_ = 0;
};

}  // namespace games
