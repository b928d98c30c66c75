// Sin. Its one reply is a text of lines behind four bytes of 0xFF:
//
//   print
//   Info string length exceeded
//   \key\value\key\value...
//   score ping "name"             one line for each player
#include <map>
#include <vector>

#include "games/plugins/query_session.h"
#include "games/plugins/start_game.h"
#include "platform/base/module.h"

FILE_VERSION("1.0.0.0");

namespace {

const QueriedGame kGame{"Sin", "Ritual Entertainment", "gxsin.dll", 5000, 4095, false};
// The reply has to begin with both lines. One that goes from print straight to the settings is not
// read.
constexpr std::string_view kHeader = "\xFF\xFF\xFF\xFFprint\nInfo string length exceeded\n";

// Removes and returns the text before the mark, and drops the mark. Without a mark it takes the whole text.
std::string_view TakeUntil(std::string_view& text, char mark) {
  // Without a mark, find gives npos and substr takes the whole text. The minimum below then keeps
  // remove_prefix from going past the end.
  const std::string_view taken = text.substr(0, text.find(mark));
  text.remove_prefix(std::min(taken.size() + 1, text.size()));
  return taken;
}

std::string ReportSettings(const QuerySession& session, std::string_view line, int port) {
  struct Pair {
    std::string_view key, value;
  };
  std::vector<Pair> pairs;
  std::string path = kGame.name;
  // Drops what stands before the first backslash, so that the loop starts at a key.
  TakeUntil(line, '\\');
  while (!line.empty()) {
    // The key is taken before the value, because declarators in one declaration are evaluated from
    // left to right.
    const std::string_view key = TakeUntil(line, '\\'), value = TakeUntil(line, '\\');
    // The host name may come behind other settings, and their path depends on it. So the pairs
    // wait in the list until the whole line is read. Only the first name that isn't empty settles
    // the path.
    if (!key.starts_with("hostname"))
      pairs.push_back({key, value});
    else if (path == kGame.name)
      path += "/" + std::string(value);
  }
  // Without a name this would take all of the game's servers away.
  if (path != kGame.name) session.PruneTree(path);
  session.SetAttribute(path, "Server", session.host());
  session.SetAttribute(path, "Port", std::to_string(port));
  for (const auto& [key, value] : pairs) session.SetAttribute(path, key, value);
  return path;
}

void ReportPlayers(const QuerySession& session, const std::string& path, std::string_view lines) {
  struct Player {
    std::string score, ping, name;
  };
  std::vector<Player> players;
  std::map<std::string, int> bearers;  // of a name
  // A line counts only with its line feed, so a last player who is cut off is left out.
  while (lines.find('\n') != std::string_view::npos) {
    std::string_view line = TakeUntil(lines, '\n');
    if (line.empty()) continue;
    Player player;
    player.score = TakeUntil(line, ' ');
    player.ping = TakeUntil(line, ' ');
    // The name is what stands between the quotation marks, so it may have spaces in it.
    TakeUntil(line, '"');
    player.name = TakeUntil(line, '"');
    ++bearers[player.name];
    players.push_back(std::move(player));
  }
  // One counter serves all the names that occur more than once: Bob, Al, Bob, Al become Bob(0),
  // Al(1), Bob(2), Al(3). The names are counted in the loop above, because the first bearer needs
  // a number too.
  int duplicates = 0;
  for (const Player& player : players) {
    std::string node = path + "/" + player.name;
    if (bearers[player.name] > 1) node += "(" + std::to_string(duplicates++) + ")";
    session.SetAttribute(node, "Frag", player.score);
    session.SetAttribute(node, "Ping", player.ping);
  }
}

}  // namespace

PLUGIN_EXPORT const char* GetName() { return kGame.name; }

PLUGIN_EXPORT int Refresh(const char* host, int port, SetAttributeCall set_attribute, PruneTreeCall prune_tree,
                          UpdateTreeCall update_tree, AsyncSelectCall async_select, SetLaunchCall set_launch) {
  QuerySession session(kGame, host, port, set_attribute, prune_tree, update_tree, async_select, set_launch);
  const auto reply = session.Ask("\xFF\xFF\xFF\xFFstatus\n");
  if (!reply) return 1;
  session.ReportGame();
  std::string path = kGame.name;
  if (reply->size() > kHeader.size() && reply->starts_with(kHeader)) {
    std::string_view rest = std::string_view(*reply).substr(kHeader.size());
    // The first line behind the header has the settings. What is left in the rest are the players'
    // lines.
    const std::string_view settings = TakeUntil(rest, '\n');
    path = ReportSettings(session, settings, port);
    ReportPlayers(session, path, rest);
  }
  // Also done for a reply in another form; the path is then still the game's own node.
  session.SetLaunch(path, port);
  session.UpdateTree(path);
  return 0;
}

PLUGIN_EXPORT int Launch(const char* host, int port, LocateCall locate) {
  return StartGame({kGame.name, "sin.exe", {}}, {"+connect", AddressText(host, port)}, locate);
}
