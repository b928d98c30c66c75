// The chat rooms: the official one, and those that players open. A player's room ends with its last visitor.
//
// Requests answer the visitor themselves, or throw Refusal.
#pragma once

#include <map>
#include <vector>

#include "games/service/visitor.h"

namespace games::service {

class ChatRooms {
 public:
  ChatRooms();

  RForumRecord Create(const Visitor& owner, const RForumRecord& details);
  RForumRecord Find(const RForumRecord& key) const;
  // The filter is "kind,name,moderator"; the kind is P for official rooms and T for the players'.
  std::vector<RForumRecord> List(std::string_view filter) const;
  std::vector<Visitor*> VisitorsOf(int id) const;

  void Enter(Visitor& visitor, int id);
  void Leave(Visitor& visitor, int id);
  void Chat(const Visitor& visitor, const ServerMessage& request);
  void LogOut(Visitor& visitor);

 private:
  struct Room {
    RForumRecord Record() const;
    void Tell(const ServerMessage& message) const;

    RForumRecord details;
    std::vector<Visitor*> visitors;
  };

  const Room* Locate(const RForumRecord& key) const;
  void Remove(Visitor& visitor);

  std::map<int, Room> rooms_;
  int last_id_ = 0;
};

}  // namespace games::service
