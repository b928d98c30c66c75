// Shogo. It lists its players one after another, each with its number in its keys:
//
//   \player_0\name\frags_0\score\ping_0\milliseconds\player_1\...
#include "games/plugins/gamespy_text.h"
#include "games/plugins/start_game.h"
#include "platform/base/module.h"

FILE_VERSION("1.0.0.0");

namespace {

// The last two numbers are the patience in milliseconds and the longest reply.
const QueriedGame kGame{"Shogo", "Monolith Productions", "gxshogo.dll", 10000, 2047};

// False when the reply doesn't list that many.
bool ReportPlayers(const QuerySession& session, const std::string& path, std::string_view reply, int count) {
  // Offset of the backslash in front of the next key. It moves only when a key is taken, so a
  // player without frags can still have the ping read from the same place.
  std::size_t at = 0;
  // Returns the value of the next key, if its closing backslash has arrived.
  auto take = [&](const char* key, int number) -> std::optional<std::string> {
    const std::string wanted = "\\" + std::string(key) + std::to_string(number) + "\\";
    if (!reply.substr(at).starts_with(wanted)) return {};
    const std::size_t start = at + wanted.size(), end = reply.find('\\', start);
    if (end == std::string_view::npos) return {};
    // The value's closing backslash also opens the next key, so it is kept for the next call.
    at = end;
    return std::string(reply.substr(start, end - start));
  };
  for (int i = 0; i < count; ++i) {
    const auto name = take("player_", i);
    if (!name) return false;
    std::string player = path + "/" + *name;
    const std::string listed = "\\" + *name + "\\";
    const std::size_t own = at - name->size() - 1;
    // The name keeps its plain form only if the reply has it once between backslashes. Otherwise
    // the player's index is added: Bob, Al, Bob become Bob(0), Al, Bob(2), so that equal names
    // don't share a node.
    if (reply.find(listed) != own || reply.find(listed, own + 1) != std::string_view::npos)
      player += "(" + std::to_string(i) + ")";
    if (auto score = take("frags_", i)) session.SetAttribute(player, "frags", *score);
    if (auto ping = take("ping_", i)) session.SetAttribute(player, "ping", *ping);
  }
  return true;
}

}  // namespace

PLUGIN_EXPORT const char* GetName() { return kGame.name; }

PLUGIN_EXPORT int Refresh(const char* host, int port, SetAttributeCall set_attribute, PruneTreeCall prune_tree,
                          UpdateTreeCall update_tree, AsyncSelectCall async_select, SetLaunchCall set_launch) {
  QuerySession session(kGame, host, port, set_attribute, prune_tree, update_tree, async_select, set_launch);
  const auto server = ReportServer(session, kGame.name);
  if (!server) return 1;
  if (server->players > 0) {
    const auto reply = session.Ask("\\players\\\n");
    // A list that is too short fails the refresh before UpdateTree, though the players read so far
    // are already reported.
    if (!reply || !ReportPlayers(session, server->path, *reply, server->players)) return 1;
  }
  session.UpdateTree(server->path);
  return 0;
}

PLUGIN_EXPORT int Launch(const char* host, int port, LocateCall locate) {
  return StartGame({kGame.name, "shogo.exe", {{"Software\\Monolith Productions\\Shogo\\1.0", "WorkingDirectory"}}},
                   {"+go", "+connect", AddressText(host, port)}, locate);
}
