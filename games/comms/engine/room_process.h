// A player in the locker room of a proposal, up to the start of play.
#pragma once

#include "games/comms/engine/lobby_process.h"

namespace games {

class RoomProcess : public LobbyProcess {
 public:
  // The flag of Mroom_end.
  static constexpr std::int32_t kPlayerStays = 0, kPlayerEnds = 1;

  RoomProcess(Engine& engine, int player_port, std::int32_t proposal)
      : LobbyProcess(engine, player_port, EngineMessage(MessageKind::Mroom_end, kPlayerEnds)), proposal_(proposal) {}

 private:
  void OnMessage(const EngineMessage& message) override;
  void OnAnswer(const ServerMessage& answer) override;

  const std::int32_t proposal_;
  std::int32_t match_ = 0;
};

}  // namespace games
