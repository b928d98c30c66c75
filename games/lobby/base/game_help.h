// Finds a game's page among the help pages.
#pragma once

#include <string>
#include <string_view>

namespace games {

// The game that a page says it describes, or "".
std::string_view GameOfPage(std::string_view page);
// The name of the first entry that describes the game, or "".
std::string FindGameHelpPage(std::string_view game, std::string_view archive);

}  // namespace games
