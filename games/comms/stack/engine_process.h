// A stage of the session with the service, which receives messages through its ports.
#pragma once

#include "games/protocol/engine_message.h"

namespace games {

class EngineProcess {
 public:
  virtual ~EngineProcess() = default;
  virtual void Handle(const EngineMessage& message) = 0;
};

}  // namespace games
