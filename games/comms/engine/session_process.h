// The session before a player has logged in: objects and lists can be asked for, and the login is made.
#pragma once

#include <memory>

#include "games/comms/engine/player_process.h"

namespace games {

class SessionProcess : public ServiceProcess {
 public:
  SessionProcess(Engine& engine, int init_port);

  // Waits for the state of the service. False when it doesn't come.
  [[nodiscard]] bool ConfirmService();

 private:
  void OnMessage(const EngineMessage& message) override;
  void Login(const EngineMessage& request);
  void OnArrived(const ServerMessage& answer, std::string_view nickname);

  std::unique_ptr<PlayerProcess> player_;
};

}  // namespace games
