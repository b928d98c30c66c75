// Creating, finding, updating and deleting single objects. A record with id 0 is found by its name; offers and
// parameters by their proposal and name.
#pragma once

#include "games/service/lobby.h"

namespace games::service {

// The answer to a Pcreate, Pfind, Pupdate or Pdelete. Before the login (no visitor) only players can be found and
// created. Throws Refusal.
ServerMessage AnswerObjectRequest(Lobby& lobby, Visitor* visitor, const ServerMessage& request);

// Whether such a request, or a login, has a password with it.
bool HasPassword(const ServerMessage& request);

}  // namespace games::service
