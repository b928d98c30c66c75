// All that the service keeps, shared by its sessions.
#pragma once

#include <functional>

#include "games/service/chat_rooms.h"
#include "games/service/notice_board.h"

namespace games::service {

struct Lobby {
  Lobby(ServiceSettings settings_, PlayerFile players_)
      : settings(std::move(settings_)), players(std::move(players_)) {}

  void LogIn(Visitor& visitor) {
    roster.Add(visitor);
    log(visitor.nickname.Text() + " has logged in");
  }
  // Does nothing for one who is logged out already.
  void LogOut(Visitor& visitor) {
    if (roster.Find(visitor.nickname) != &visitor) return;
    chat_rooms.LogOut(visitor);
    board.LogOut(visitor);
    roster.Remove(visitor);
    log(visitor.nickname.Text() + " has left");
  }

  const ServiceSettings settings;
  PlayerFile players;
  Roster roster;
  Clubs clubs{players};
  ChatRooms chat_rooms;
  NoticeBoard board{settings, roster, clubs, players};
  std::uint64_t next_turn = 0;  // See Session::TakeTurn.
  // A line for whoever runs the service.
  std::function<void(const std::string& line)> log = [](const std::string&) {};
};

}  // namespace games::service
