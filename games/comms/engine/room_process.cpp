/*
 * Serves one proposal from the locker room up to the start of play. Requests about the room are
 * filled in with the proposal number kept here, and answers about it become events in queue A.
 * Other requests and answers go on to LobbyProcess.
 */
#include "games/comms/engine/room_process.h"

namespace games {

using enum MessageKind;
using enum ServerCode;

void RoomProcess::OnMessage(const EngineMessage& message) {
  switch (message.kind) {
    case Ulockout:
      SendId(Plockout, proposal_);
      break;
    case Ucancel:
      SendId(Pcancel, proposal_);
      break;
    case Usetparam: {
      ServerMessage request(Psetparam);
      request.u.param = {proposal_, message.Text(0), message.Text(1)};
      engine_.Send(request);
      break;
    }
    case Ustart: {
      ServerMessage request(Pstart);
      request.u.match.offer = proposal_;
      engine_.Send(request);
      break;
    }
    case Uplay:
      // Goes straight to the link and not through Engine::Send, so it isn't counted in unanswered.
      // match_ is 0 until Lstart has brought the number.
      link_.Send(EngineMessage(Cplay, proposal_, match_, message.Number(0), message.Number(1)));
      break;
    case Pnowplay:
      engine_.answers.Put(Aplay);
      break;
    default:
      SendLobbyRequest(message);
  }
}

void RoomProcess::OnAnswer(const ServerMessage& answer) {
  AnswerQueue& answers = engine_.answers;
  const auto& u = answer.u;
  switch (answer.type) {
    case Rlockout:
      answers.Put(Alockout);
      // kPlayerStays lets PlayerProcess go on after the room; the message given to the constructor
      // says kPlayerEnds instead.
      return End(EngineMessage(Mroom_end, kPlayerStays));
    case Lsetparam:
      return answers.Put(Asetparam, u.param.name, u.param.value);
    case Larrived:
      return answers.Put(Aarrived, u.arrive.id, u.arrive.status, u.arrive.nick);
    case Lleft:
      return answers.Put(Aleft, u.leave.id, u.leave.nick, u.leave.reason);
    case Lcancel:
      return answers.Put(Acancel);
    case Rwithdrawn:
      return answers.Put(Awithdrawn);
    case Lstart:
      match_ = u.match.matchid;
      return answers.Put(Astart, match_);
    case Lendplay:
      return answers.Put(Aendplay);
    default:
      return LobbyProcess::OnAnswer(answer);
  }
}

}  // namespace games
