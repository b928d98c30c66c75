// The lists that one client browses. Each is taken whole when it is opened, so it doesn't shift while it is read.
//
//   who, whoex          [/nickname]
//   playing, room, selected, registry/offer   /proposal id
//   forumwho            /chat room id
//   forum, registry/forum, registry/club, registry/proposal   with the filters of ChatRooms, Clubs and ProposalFilter
//   registry/clubmember /club
//   registry/parameter  /proposal with the filter "id", or /game with "game,parameter" for the values to choose from
//   registry/chat       with the filter "proposal id,lines"; the newest line comes first
//   census              one record: players on line, players in games
//
// The lists of knockouts, ladders and leagues are empty. Requests throw Refusal.
#pragma once

#include <map>

#include "games/service/lobby.h"

namespace games::service {

class Listings {
 public:
  ServerMessage Open(Lobby& lobby, const Visitor& asker, const ServerMessage& request);
  ServerMessage Read(const ServerMessage& request) const;
  ServerMessage Close(int handle);

 private:
  struct Listing {
    int sequence = 0, offset_step = 0;
    std::vector<std::string> records;  // encoded
  };

  std::map<int, Listing> open_;
  int last_sequence_ = 0;
};

}  // namespace games::service
