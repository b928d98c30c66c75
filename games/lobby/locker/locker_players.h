// The players of a locker room, and how each stands to its proposal. The proposer comes first.
#pragma once

#include <string>

#include "games/client/objects/user.h"
#include "games/comms/ts_event.h"

namespace games {

class LockerPlayers : public CTSUserArray {
 public:
  explicit LockerPlayers(std::string proposer) : proposer_(std::move(proposer)) {}

  // Takes a list that was read anew; the first entry of a nickname counts. Who was ignored stays so.
  void Replace(const std::vector<CTSUser>& users);
  // An event from kOffer to kDeselect, kLeft or kArrived. Returns false when the list has to be read anew: it lacks a
  // player, or one who stays in it has left the room, and only the service knows where to.
  [[nodiscard]] bool Apply(mtype kind, std::string_view nickname);

  int CountTaken() const;  // the proposer and the accepted
  char StatusOf(std::string_view nickname) const;

 private:
  const std::string proposer_;
};

}  // namespace games
