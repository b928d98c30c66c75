// A player who has logged in and is in no locker room. Only this process hears the chat rooms.
#pragma once

#include <memory>

#include "games/comms/engine/room_process.h"

namespace games {

class PlayerProcess : public LobbyProcess {
 public:
  PlayerProcess(Engine& engine, int session_port)
      : LobbyProcess(engine, session_port, EngineMessage(MessageKind::Mplayer_end)) {}

 private:
  void OnMessage(const EngineMessage& message) override;
  void OnAnswer(const ServerMessage& answer) override;

  std::unique_ptr<RoomProcess> room_;
};

}  // namespace games
