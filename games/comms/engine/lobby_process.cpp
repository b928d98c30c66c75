/*
 * Translates between the caller's requests and the service's messages for what a player can do in
 * or out of a locker room. SendLobbyRequest picks the message by the request's kind, and small
 * helpers fill in the shapes that several requests share. In the other direction OnAnswer turns
 * the answers it knows into events in queue A and passes the rest to ServiceProcess. Derived
 * processes handle their own kinds first and call these two for what remains.
 */
#include "games/comms/engine/lobby_process.h"

namespace games {

using enum MessageKind;
using enum ServerCode;

// False also comes back when Engine::Send fails, not just for a kind that isn't listed.
bool LobbyProcess::SendLobbyRequest(const EngineMessage& request) {
  switch (request.kind) {
    case Uoffer:
      return SendId(Poffer, request.Number(0));
    case Uretract:
      return SendId(Pretract, request.Number(0));
    case Uforumin:
      return SendId(Pforumin, request.Number(0));
    case Uforumout:
      return SendId(Pforumout, request.Number(0));
    case Uaccept:
      return SendChoice(Paccept, request);
    case Ureject:
      return SendChoice(Preject, request);
    case Unickname:
      return SendPage(request.Text(0), request.Text(1), pager_letter::kNickname, request.Text(2));
    case Uclub:
      return SendPage(request.Text(0), request.Text(1), pager_letter::kClub, request.Text(2));
    case Udonotdisturb:
      // The letter itself carries the setting, so the addressee and the text stay empty.
      return SendPage(request.Text(0), "", request.Text(1)[0], "");
    case Umessage: {
      ServerMessage message(Pmessage);
      message.u.msg = {request.Text(0), request.Text(1)};
      return engine_.Send(message);
    }
    case Uforumchat: {
      ServerMessage chat(Pforumchat);
      // Numbers and texts of a request share one index: field 0 is the number, so the texts start
      // at 1.
      chat.u.chat = {request.Number(0), "", request.Text(1), request.Text(2)};
      return engine_.Send(chat);
    }
    default:
      return false;
  }
}

bool LobbyProcess::SendId(ServerCode code, std::int32_t id) {
  ServerMessage message(code);
  message.u.id = id;
  return engine_.Send(message);
}

bool LobbyProcess::SendChoice(ServerCode code, const EngineMessage& request) {
  ServerMessage message(code);
  message.u.choice = {request.Number(0), request.Text(1), ""};
  return engine_.Send(message);
}

// Nicknames, clubs and the do-not-disturb setting all travel as PmessageEx; the letter tells them
// apart, here and in OnPage.
bool LobbyProcess::SendPage(std::string_view sender, std::string_view addressee, char letter, std::string_view text) {
  ServerMessage message(PmessageEx);
  message.u.msgEx = {sender, addressee, letter, text};
  return engine_.Send(message);
}

void LobbyProcess::OnAnswer(const ServerMessage& answer) {
  AnswerQueue& answers = engine_.answers;
  const auto& u = answer.u;
  switch (answer.type) {
    case Roffer:
      return answers.Put(Aoffer, u.choice.pid, u.choice.nick);
    case Rretract:
      return answers.Put(Aretract, u.id);
    case Rretraction:
      return answers.Put(Aretraction, u.choice.pid, u.choice.nick);
    case Raccept:
      return answers.Put(Aaccept, u.choice.pid, u.choice.nick);
    case Rreject:
      return answers.Put(Areject, u.choice.pid, u.choice.nick);
    case Lselect:
      return answers.Put(Aselect, u.choice.pid, u.choice.nick);
    case Ldeselect:
      return answers.Put(Adeselect, u.choice.pid, u.choice.nick);
    case Lmessage:
      return answers.Put(Amessage, u.msg.nick, u.msg.text);
    case Rresultstr:
      return answers.Put(Aresultstr, u.msg.nick, u.msg.text);
    case RmessageEx:
      return OnPage(answer);
    default:
      return ServiceProcess::OnAnswer(answer);
  }
}

void LobbyProcess::OnPage(const ServerMessage& answer) {
  const auto& page = answer.u.msgEx;
  // A letter other than these four gives no event.
  switch (page.msgtype) {
    case pager_letter::kNickname:
      return engine_.answers.Put(Anickname, page.fromnick, page.tonick, page.text);
    case pager_letter::kClub:
      return engine_.answers.Put(Aclub, page.fromnick, page.tonick, page.text);
    case pager_letter::kDisable:
    case pager_letter::kEnable:
      // Both settings share one event, so the letter goes along as a string of one character to
      // tell which it is.
      return engine_.answers.Put(Adonotdisturb, page.fromnick, std::string(1, page.msgtype));
  }
}

}  // namespace games
