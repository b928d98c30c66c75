/*
 * Builds a game's argument list from its template, or from its path when there is no template.
 * Splitting comes before filling, so a filled value cannot start a new argument.
 */
#include "games/app/session/launch_line.h"

#include <map>

#include "core/base/text.h"
#include "games/client/base/string_array.h"
#include "platform/base/process.h"

namespace games {
namespace {

using Macros = std::map<char, std::string>;

Macros MacrosOf(const GameLaunch& launch) {
  Macros macros{
      {'P', launch.port_name.empty() ? "" : launch.port_name.substr(launch.port_name.size() - 1)},
      {'Q', "0"},
      {'O', launch.proposer},
      {'U', launch.nickname},
      {'N', std::to_string(launch.players)},
      {'S', std::to_string(launch.connect_speed)},
      {'I', std::to_string(launch.player_id)},
      {'R', std::to_string(launch.proposer_id)},
      {'J', launch.join ? "1" : "0"},
  };
  // Blanks go before the path is added, which is why %G alone keeps them.
  for (auto& [letter, value] : macros) core::CollapseBlanks(value, core::Blanks::kRemove);
  macros['G'] = launch.game_path;
  return macros;
}

// Takes the macros that it fills out of the map.
std::string Fill(const std::string& argument, Macros& macros) {
  std::string filled;
  for (std::size_t i = 0; i < argument.size(); i++) {
    // Extracting a macro makes it work once across all arguments. Filled text isn't scanned again.
    // For a '%' at the end, argument[i + 1] is the terminating null, which matches no macro, so
    // "100%" stays as it is.
    const auto macro = argument[i] == '%' ? macros.extract(argument[i + 1]) : Macros::node_type();
    if (macro) {
      filled += macro.mapped();
      i++;
    } else {
      filled += argument[i];
    }
  }
  return filled;
}

}  // namespace

std::vector<std::string> GameLaunch::Arguments() const {
  std::vector<std::string> arguments = SplitCommandLine(launch_template);
  Macros macros = MacrosOf(*this);
  for (std::string& argument : arguments) argument = Fill(argument, macros);
  if (arguments.empty()) arguments.push_back(game_path);
  // Quotes have no meaning here: the value "a b" becomes two arguments even within quotes, and
  // empty words are dropped.
  for (const auto& [name, value] : parameters)
    for (const std::string& word : SplitFields(world_game ? name + " " + value : value, ' '))
      if (!word.empty()) arguments.push_back(word);
  return arguments;
}

// Keeps the trailing slash: "/opt/zap" gives "/opt/".
std::string GameLaunch::Folder() const {
  const std::size_t slash = game_path.rfind('/');
  return launch_template.empty() && slash != game_path.npos ? game_path.substr(0, slash + 1) : "";
}

}  // namespace games
