/*
 * Finds a game's program, remembers it in the cache and runs it. StartGame searches only if the
 * cache lacks the program or its folder, and stores both before RunGame, which is given just the
 * game's name and the arguments.
 */
#include "games/plugins/start_game.h"

#include <optional>
#include <vector>

#include "Tools/Shared/shedwork_util.h"
#include "platform/base/file.h"
#include "platform/base/registry.h"

namespace {

// Tries the places in their order. A folder counts only if the program is in it, so an entry left
// by a removed game is passed over.
std::optional<std::string> FolderFromSetup(const InstalledGame& game, const std::string& program, CShedworkUtil& util) {
  for (const auto& [path, name] : game.places) {
    HKEY key = nullptr;
    RegValue folder;
    if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, path, KEY_READ, &key) != ERROR_SUCCESS) continue;
    const bool known = RegQueryValueEx(key, name, &folder) == ERROR_SUCCESS;
    RegCloseKey(key);
    if (known && util.FileExists(folder.data + "/" + program)) return folder.data;
  }
  return {};
}

}  // namespace

int StartGame(const InstalledGame& game, std::initializer_list<std::string> arguments, LocateCall locate) {
  CShedworkUtil util;
  // The user may have named the program without its folder.
  const std::optional<std::string> named = util.ReadGameCacheValue(game.name, "Game Exe");
  if (!named || !util.ReadGameCacheValue(game.name, "Game Path")) {
    const std::string program = named.value_or(game.program);
    auto folder = FolderFromSetup(game, program, util);
    if (!folder)
      if (const char* located = locate(program.c_str())) folder = located;
    // The user has already been told by locate, so the code alone is enough.
    if (!folder) return 1;
    util.WriteGameCacheValue(game.name, "Game Exe", program);
    util.WriteGameCacheValue(game.name, "Game Path", *folder);
  }
  const HANDLE process = util.RunGame(game.name, std::vector<std::string>(arguments));
  if (!process) return kGameNotStarted;
  // This gives up only the handle; the game runs on.
  CloseHandle(process);
  return 0;
}

std::string AddressText(const char* host, int port) { return std::string(host) + ":" + std::to_string(port); }
