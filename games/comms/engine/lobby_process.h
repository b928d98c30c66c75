// What a player can do both inside and outside a locker room: offers, messages and the requests about chat rooms.
#pragma once

#include "games/comms/engine/service_process.h"

namespace games {

class LobbyProcess : public ServiceProcess {
 protected:
  using ServiceProcess::ServiceProcess;

  // False when the message is none of these requests.
  bool SendLobbyRequest(const EngineMessage& request);
  void OnAnswer(const ServerMessage& answer) override;

  bool SendId(ServerCode code, std::int32_t id);

 private:
  bool SendChoice(ServerCode code, const EngineMessage& request);
  bool SendPage(std::string_view sender, std::string_view addressee, char letter, std::string_view text);
  void OnPage(const ServerMessage& answer);
};

}  // namespace games
