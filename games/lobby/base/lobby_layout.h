// Pieces that the lobby's panels have in common.
#pragma once

#include "games/client/objects/user.h"
#include "outside/skin/skin.h"

namespace games {

// The title, the name of the connection, and at the right the button that reads the list again.
skin::Item TitleWithRefresh(skin::Item title, skin::Item connection, CTSBitmapButton& refresh, unsigned refresh_id);
skin::Item Heading(skin::Caption caption);
// A quiet line at the foot of the details, level with the chat entry beside it.
skin::Item EntryHint(skin::Caption caption);

// The crown of a moderator or proposer, the barred circle of an ignored player, or a smile.
std::string PlayerMark(const CTSUser& user, bool is_host, bool is_present);

}  // namespace games
