// The engine's source C: messages to and from the service, as link frames on the head of a module stack.
#pragma once

#include "games/comms/stack/message_source.h"
#include "games/comms/stack/stack_io.h"
#include "games/protocol/link_frame.h"

namespace games {

class LinkChannel : public MessageSource {
 public:
  LinkChannel(ModuleStack& stack, ErrorList& errors)
      : MessageSource(Routing::kStacked), errors_(errors), io_(stack, errors), framer_(errors) {}

  std::optional<EngineMessage> Take() override;
  void Put(const EngineMessage& message) override;
  int Ready() override;
  // Sleeps on the line until a message comes or the time has passed.
  std::optional<EngineMessage> Wait(Seconds time);
  // The line has ended and its last message is taken, the peer is silent, a frame was damaged or a write failed.
  bool LineFailed();

 private:
  void Receive();

  ErrorList& errors_;
  StackIo io_;
  LinkFramer framer_;
  bool broken_ = false;
};

}  // namespace games
