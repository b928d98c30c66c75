// A player who is logged in.
#pragma once

#include <set>

#include "core/base/text.h"
#include "games/protocol/server_message.h"
#include "games/service/client_link.h"
#include "games/service/proposal_time.h"

namespace games::service {

// Where a player is, as the lists show it.
namespace presence {
constexpr char kOffline = 'F', kOnline = 'O', kChatRoom = 'C', kLockerRoom = 'I', kInGame = 'G';
}

inline void Send(ClientLink& link, const ServerMessage& message) {
  link.Send(PackRecord(MessageKind::W2A, message).value());
}

struct Visitor {
  void Send(const ServerMessage& message) const { service::Send(link, message); }
  // The two kinds of notice that every room has.
  ServerMessage Arrival(ServerCode code, int room) const {
    ServerMessage notice(code);
    notice.u.arrive = {room, id, nickname};
    return notice;
  }
  ServerMessage Departure(ServerCode code, int room) const {
    ServerMessage notice(code);
    notice.u.leave = {room, nickname};
    return notice;
  }
  char Presence() const {
    if (playing) return presence::kInGame;
    return locker_room ? presence::kLockerRoom : chat_room ? presence::kChatRoom : presence::kOnline;
  }

  ClientLink& link;
  int id = 0;
  Nickname nickname;
  int chat_room = 0, locker_room = 0;  // The ids of the rooms, or 0.
  bool playing = false, do_not_disturb = false;
  Clock clock = Clock::kService;
  std::set<std::string, core::LessNoCase> games;  // a client registers them after each login
};

inline ServerMessage MessageWithId(ServerCode code, int id) {
  ServerMessage message(code);
  message.u.id = id;
  return message;
}

}  // namespace games::service
