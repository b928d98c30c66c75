/*
 * Handles the requests and answers of a logged-in player who is in no locker room. It creates the
 * room on Rlockin and destroys it on Mroom_end. Requests and answers that it doesn't know go on to
 * LobbyProcess.
 */
#include "games/comms/engine/player_process.h"

namespace games {

using enum MessageKind;
using enum ServerCode;

void PlayerProcess::OnMessage(const EngineMessage& message) {
  switch (message.kind) {
    case Ulogin:
      // Answered here, without a message to the service.
      engine_.answers.Put(Alogin);
      break;
    case Ulockin:
      SendId(Plockin, message.Number(0));
      break;
    case Mroom_end:
      room_.reset();
      // After kPlayerStays the player goes on without a room; any other flag ends the session as
      // well.
      if (message.Number(0) != RoomProcess::kPlayerStays) EndSession();
      break;
    default:
      if (!SendLobbyRequest(message)) engine_.answers.Put(Mproto);
  }
}

void PlayerProcess::OnAnswer(const ServerMessage& answer) {
  AnswerQueue& answers = engine_.answers;
  const auto& u = answer.u;
  switch (answer.type) {
    case Rlockin:
      // The port number lets the room's Mroom_end come back to this process.
      room_ = std::make_unique<RoomProcess>(engine_, notices_.id(), u.id);
      return answers.Put(Alockin, u.id);
    case Rforumin:
      return answers.Put(Aforumin, u.id);
    case Rforumout:
      return answers.Put(Aforumout, u.id);
    case Farrived:
      return answers.Put(Afarrived, u.arrive.id, u.arrive.status, u.arrive.nick);
    case Fleft:
      return answers.Put(Afleft, u.leave.id, u.leave.nick, u.leave.reason);
    case Rforumchat:
      return answers.Put(Aforumchat, u.chat.id, u.chat.from, u.chat.to, u.chat.text);
    default:
      return LobbyProcess::OnAnswer(answer);
  }
}

}  // namespace games
