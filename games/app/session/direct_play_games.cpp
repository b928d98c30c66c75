/*
 * Keeps the Games key and the settings' games in step with the DirectPlay applications on the
 * machine. An application's name leads through the games list file to a game's name, and the
 * launcher stored as a value's data tells these games from those with a path of their own.
 * RefreshDirectPlayGames joins the parts: it collects the installed games, drops records that have
 * lost their program, then adds the missing ones.
 */
#include "games/app/session/direct_play_games.h"

#include <algorithm>

#include "core/base/text.h"
#include "games/client/base/product_key.h"

namespace games {
namespace {

constexpr std::string_view kLauncher = "quordp.exe";
constexpr std::string_view kGamesPath = "\\Games";
constexpr std::string_view kApplicationsKey = "SOFTWARE\\Microsoft\\DirectPlay\\Applications";

std::string GamesKey() { return kProductKey + std::string(kGamesPath); }

// The first field of the line in which `wanted` first occurs.
std::string FirstFieldOfLineWith(std::string_view text, std::string_view wanted) {
  // The match may lie anywhere in the line, so callers pass text that is specific enough.
  const std::size_t hit = text.find(wanted);
  if (hit == text.npos) return {};
  // On the first line rfind gives npos, and adding 1 wraps it to 0, the start of the text.
  text.remove_prefix(text.rfind('\n', hit) + 1);
  std::string line = SplitFields(text.substr(0, text.find('\n')), ',').front();
  // Cuts off the part up to the equals sign: "game1=ZAP,,zap" has become "game1=ZAP" and now
  // leaves "ZAP".
  core::CutToken(line, '=');
  return line;
}

}  // namespace

void WriteGameValue(std::string_view name, std::string_view data) {
  CIFRegKeySvrFactory factory;
  factory.CreateObject(HKEY_LOCAL_MACHINE).CreateKey(GamesKey()).SetString(name, data);
}

std::string ReadGameValue(std::string_view name) { return ReadTessarilRegistry(kGamesPath, name); }

void DeleteGameValue(std::string_view name) {
  CIFRegKeySvrFactory factory;
  factory.CreateObject(HKEY_LOCAL_MACHINE).CreateKey(GamesKey()).DeleteValue(name);
}

CTSStringArray ListGameValues() {
  CIFRegKeySvrFactory factory;
  CTSStringArray names;
  factory.CreateObject(HKEY_LOCAL_MACHINE)
      .OpenKey(GamesKey())
      .EnumValues(&names, nullptr, ValueForm::kPlain, Order::kAsStored);
  return names;
}

CTSStringArray ListDirectPlayApplications() {
  CIFRegKeySvrFactory factory;
  CIFRegKey& applications = factory.CreateObject(HKEY_LOCAL_MACHINE).OpenKey(kApplicationsKey);
  CTSStringArray names;
  applications.EnumKeys(names, Order::kAsStored);
  // An uninstalled program can leave its key behind, so an application counts only while its file
  // is on the disk.
  std::erase_if(names, [&](const std::string& name) {
    CIFRegKey& application = applications.OpenKey(name);
    std::string folder, file;
    application.GetString("Path", folder);
    application.GetString("File", file);
    return !CFolder::FileExists(folder + "/" + file);
  });
  return names;
}

// Two lookups: the quoted name "Zap 2" finds app1=ZAP, and ZAP then finds the line game1=ZAP. The
// second search starts at [games], since it would otherwise hit the application's own line again.
std::string GameNameOfApplication(std::string_view games_list, std::string_view application) {
  const std::string key = FirstFieldOfLineWith(games_list, "\"" + std::string(application) + "\"");
  const std::size_t games = games_list.find("[games]");
  return key.empty() || games == games_list.npos ? "" : FirstFieldOfLineWith(games_list.substr(games), key);
}

void RefreshDirectPlayGames(CTSRegistry& settings, const std::function<void(const std::string&)>& announce) {
  GamesListFile file;
  file.GetIniKeyCacheInit(settings.games_list_path);
  CTSStringArray installed;
  for (const std::string& application : ListDirectPlayApplications())
    installed.push_back(GameNameOfApplication(file.text(), application));
  // Applications that the games list doesn't know have given empty names.
  installed.Remove("");

  for (const std::string& name : ListGameValues()) {
    // Games with another path or launcher are not this function's to remove. The comparison
    // ignores case, so "QuorDP.exe" counts too.
    if (!core::EqualsNoCase(ReadGameValue(name), kLauncher)) continue;
    if (std::ranges::any_of(installed, [&](const std::string& game) { return core::EqualsNoCase(game, name); }))
      continue;
    DeleteGameValue(name);
    settings.games.RemoveGame(name);
  }
  for (const std::string& name : installed) {
    // A game that has a value keeps it, whatever its path. This also makes a second run add and
    // announce nothing.
    if (!ReadGameValue(name).empty()) continue;
    WriteGameValue(name, kLauncher);
    settings.games.LoadSelection({name}, {std::string(kLauncher)});
    announce(name);
  }
}

}  // namespace games
