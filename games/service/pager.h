// Pages to a player or a club, and "do not disturb".
#pragma once

#include "games/service/lobby.h"

namespace games::service {

// Delivers a PmessageEx and answers with five counts: delivered, off line, in a game, without a pager, not to be
// disturbed. Throws Refusal.
void Page(Lobby& lobby, Visitor& sender, const ServerMessage& request);

}  // namespace games::service
