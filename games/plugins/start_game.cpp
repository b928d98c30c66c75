#include "games/plugins/start_game.h"

#include <optional>
#include <vector>

#include "Tools/Shared/shedwork_util.h"
#include "platform/base/file.h"
#include "platform/base/registry.h"

namespace {

std::optional<std::string> FolderFromSetup(const InstalledGame& game, CShedworkUtil& util) {
  for (const auto& [path, name] : game.places) {
    HKEY key = nullptr;
    RegValue folder;
    if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, path, KEY_READ, &key) != ERROR_SUCCESS) continue;
    const bool known = RegQueryValueEx(key, name, &folder) == ERROR_SUCCESS;
    RegCloseKey(key);
    if (known && util.FileExists(folder.data + "/" + game.program)) return folder.data;
  }
  return {};
}

}  // namespace

int StartGame(const InstalledGame& game, std::initializer_list<std::string> arguments, LocateCall locate) {
  CShedworkUtil util;
  if (!util.ReadGameCacheValue(game.name, "Game Exe")) {
    auto folder = FolderFromSetup(game, util);
    if (!folder)
      if (const char* located = locate(game.program)) folder = located;
    if (!folder) return 1;
    util.WriteGameCacheValue(game.name, "Game Exe", game.program);
    util.WriteGameCacheValue(game.name, "Game Path", *folder);
  }
  if (!util.ReadGameCacheValue(game.name, "Game Path")) return 1;
  const HANDLE process = util.RunGame(game.name, std::vector<std::string>(arguments));
  if (!process) return kGameNotStarted;
  CloseHandle(process);
  return 0;
}

std::string AddressText(const char* host, int port) { return std::string(host) + ":" + std::to_string(port); }
