// Exchanges greetings with the service, and then holds the session.
#pragma once

#include <memory>

#include "games/comms/engine/session_process.h"

namespace games {

class InitProcess : public EngineProcess {
 public:
  InitProcess(Engine& engine, int root_port)
      : engine_(engine), root_port_(root_port), notices_(engine.notices, *this), link_(*engine.line.channel(), *this) {}

  // Waits for the service's greeting and for the state of the service. If they don't come, the process ends.
  [[nodiscard]] bool Greet();
  void Handle(const EngineMessage& message) override;

 private:
  void End();

  Engine& engine_;
  const int root_port_;
  Port notices_, link_;
  std::unique_ptr<SessionProcess> session_;
};

}  // namespace games
