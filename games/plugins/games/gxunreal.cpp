// Unreal. It sends its players in as many datagrams as they need; the last one holds the end mark:
//
//   \player_0\name\frags_0\score\ping_0\milliseconds\team_0\number\player_1\...\final\\...
#include "games/plugins/gamespy_text.h"
#include "games/plugins/start_game.h"
#include "platform/base/clock.h"
#include "platform/base/module.h"

FILE_VERSION("1.0.0.0");

namespace {

const QueriedGame kGame{"Unreal", "Epic Games", "gxunreal.dll", 5000, 4095};

// False for a player whose name is not complete.
bool ReportPlayers(const QuerySession& session, const std::string& path, std::string_view reply) {
  constexpr std::string_view kPlayer = "\\player_";
  for (std::size_t at = reply.find(kPlayer); at != std::string_view::npos;) {
    const std::size_t next = reply.find(kPlayer, at + 1);
    // With the backslash that begins the next player's key, and ends this one's last value.
    const std::string_view record = reply.substr(at, next == std::string_view::npos ? next : next + 1 - at);
    const auto pairs = GamespyText(record).Rest();
    if (pairs.empty()) return false;
    const std::string player = path + "/" + std::string(pairs[0].value);
    for (const char* key : {"frags", "ping", "team"})
      for (const auto& pair : pairs)
        if (pair.key.starts_with(std::string(key) + "_")) {
          session.SetAttribute(player, key, pair.value);
          break;
        }
    at = next;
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
  // A server that never sends the end mark is given up.
  constexpr int kMostDatagrams = 64;
  const DWORD start = GetTickCount();
  auto reply = session.Ask("\\players\\\n");
  for (int count = 0; reply && count < kMostDatagrams && GetTickCount() - start < kGame.patience;
       ++count, reply = session.Receive()) {
    if (!ReportPlayers(session, server->path, *reply)) return 1;
    if (reply->find("\\final\\\\") == std::string::npos) continue;
    session.UpdateTree(server->path);
    return 0;
  }
  return 1;
}

PLUGIN_EXPORT int Launch(const char* host, int port, LocateCall locate) {
  return StartGame(
      {kGame.name, "unreal.exe", {{"Software\\Epic MegaGames\\Unreal Technology\\InstalledApps\\Unreal", "Folder"}}},
      {"unreal://" + AddressText(host, port)}, locate);
}
