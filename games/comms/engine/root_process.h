// The process that always exists. It connects the line, logs in to the service, and releases the line.
#pragma once

#include <memory>

#include "games/comms/engine/init_process.h"

namespace games {

class RootProcess : public EngineProcess {
 public:
  explicit RootProcess(Engine& engine)
      : engine_(engine), notices_(engine.notices, *this), requests_(engine.requests, *this) {}

  void Handle(const EngineMessage& message) override;

 private:
  int Connect();
  void OnLoginAck(const EngineMessage& message);
  void Disconnect();

  Engine& engine_;
  Port notices_, requests_;
  std::unique_ptr<InitProcess> init_;
};

}  // namespace games
