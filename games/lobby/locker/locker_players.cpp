/*
 * Keeps a room's players in step with the service, either event by event through Apply or by a
 * whole new reading through Replace.
 */
#include "games/lobby/locker/locker_players.h"

#include <algorithm>

namespace games {

void LockerPlayers::Replace(const std::vector<CTSUser>& users) {
  // The old list is copied before it is cleared, because the ignore marks are taken over from it.
  CTSUserArray before = *this;
  clear();
  for (CTSUser user : users) {
    if (GetUser(user.nickname)) continue;
    const CTSUser* known = before.GetUser(user.nickname);
    user.ignore = known && known->ignore;
    if (user.nickname == proposer_) user.status = user_status::kProposer;
    insert(user.nickname == proposer_ ? begin() : end(), user);
  }
}

bool LockerPlayers::Apply(mtype kind, std::string_view nickname) {
  const bool is_move = kind == mtype::kLeft || kind == mtype::kArrived;
  if (nickname.empty() || (nickname == proposer_ && !is_move)) return true;
  CTSUser* user = GetUser(nickname);
  // A stranger who leaves changes nothing; any other event of an unlisted player calls for a new
  // reading.
  if (!user) return kind == mtype::kLeft;
  switch (kind) {
    case mtype::kOffer:
      user->status = user_status::kPending;
      break;
    case mtype::kAccept:
    case mtype::kSelect:
      user->status = user_status::kAccepted;
      break;
    case mtype::kReject:
    case mtype::kDeselect:
      user->status = user_status::kRejected;
      break;
    case mtype::kArrived:
      user->presence = presence::kLockerRoom;
      break;
    case mtype::kLeft:
      // Someone with an offer stays listed after leaving, so only a player who was just looking is
      // removed.
      if (user->status != user_status::kLooking) return false;
      RemoveUser(nickname);
      break;
    default:
      user->status = user_status::kLooking;
  }
  return true;
}

int LockerPlayers::CountTaken() const {
  // The 1 is the proposer, whose own status isn't kAccepted: two accepted players give 3.
  return 1 + static_cast<int>(std::ranges::count(*this, user_status::kAccepted, &CTSUser::status));
}

char LockerPlayers::StatusOf(std::string_view nickname) const {
  const int index = GetIndex(nickname);
  return index < 0 ? user_status::kUnknown : (*this)[index].status;
}

}  // namespace games
