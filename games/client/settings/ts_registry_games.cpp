// The settings that come from the games list file. Each section fails on its own.
#include "core/base/text.h"
#include "games/client/settings/ts_registry.h"

namespace games {
namespace {

// Adds the values of `word`1 up to the section's count. Returns false at the first key that is absent.
bool ReadNumbered(const GamesListFile& file, std::string_view section, const std::string& word,
                  CTSStringArray& values) {
  const std::string count = file.GetIniKeyString(section, "count");
  for (std::uint32_t i = 0; i < core::ParseNumber(count); i++) {
    const std::string value = file.GetIniKeyString(section, word + std::to_string(i + 1));
    if (value.empty()) return false;
    values.push_back(value);
  }
  return !count.empty();
}

bool ReadChannel(const GamesListFile& file, const std::string& section, CTSChannel& channel) {
  for (const auto& [key, text] : {std::pair{"name", &channel.name},
                                  {"desc", &channel.description},
                                  {"bitmap", &channel.bitmap},
                                  {"html", &channel.html},
                                  {"protocols", &channel.protocols},
                                  {"billing", &channel.billing},
                                  {"noticeboard", &channel.noticeboard}}) {
    *text = file.GetIniKeyString(section, key);
    if (text->empty()) return false;
  }
  CTSStringArray entries;
  if (!ReadNumbered(file, section, "game", entries)) return false;
  for (const std::string& entry : entries) channel.games.SortInsert(SplitFields(entry).front());
  return true;
}

}  // namespace

bool CTSRegistry::ReadGames() {
  ReadTessarilGames(games);
  ForgetGamesList();
  games_list_valid = false;
  if (games_path.empty()) return false;

  GamesListFile file;
  file.GetIniKeyCacheInit(games_list_path);
  bool complete = ReadLaunchers(file);
  complete &= ReadGameList(file);
  complete &= ReadChannels(file);
  ReadExtraGameInfo(file);
  if (CheckGamesList(games_list_path, games_list_checksum) == GamesListCheck::kDamaged) {
    ForgetGamesList();
    complete = false;
  }
  return games_list_valid = complete;
}

void CTSRegistry::ForgetGamesList() {
  launcher_names.clear();
  launcher_commands.clear();
  for (CTSGame& game : games) game.default_path.clear();
  channels.clear();
}

bool CTSRegistry::ReadLaunchers(const GamesListFile& file) {
  CTSStringArray entries;
  if (!ReadNumbered(file, "launchers", "launcher", entries)) return false;
  for (std::string& entry : entries) {
    if (entry.find(',') == entry.npos) continue;
    launcher_names.push_back(core::CutToken(entry, ','));
    launcher_commands.push_back(entry.size() < 2 ? "" : entry.substr(1, entry.size() - 2));
  }
  launcher_names.MakeUpper();
  return true;
}

bool CTSRegistry::ReadGameList(const GamesListFile& file) {
  enum { kCode, kFolder, kProgram, kLauncher, kRating, kFields };
  CTSStringArray entries;
  if (!ReadNumbered(file, "games", "game", entries)) {
    games.clear();
    return false;
  }
  for (std::string& entry : entries) {
    std::erase(entry, '"');
    CTSStringArray fields = SplitFields(entry);
    if (fields.size() <= kProgram) continue;
    fields.resize(kFields);
    CTSGame& game = games.GetOrAddGame(fields[kCode]);
    game.default_path = fields[kFolder].empty() ? fields[kProgram] : fields[kFolder] + "/" + fields[kProgram];
    game.launcher = core::ToUpper(fields[kLauncher]);
    game.rating = core::ParseNumber(fields[kRating]);
  }
  return true;
}

bool CTSRegistry::ReadChannels(const GamesListFile& file) {
  const std::string count = file.GetIniKeyString("channels", "count");
  for (std::uint32_t i = 0; i < core::ParseNumber(count); i++) {
    if (ReadChannel(file, "channel" + std::to_string(i + 1), channels.emplace_back())) continue;
    channels.clear();
    return false;
  }
  return !count.empty();
}

void CTSRegistry::ReadExtraGameInfo(const GamesListFile& file) {
  enum { kCode, kRating, kProposable };
  CTSStringArray entries;
  ReadNumbered(file, "extragameinfo", "game", entries);
  for (const std::string& entry : entries) {
    const CTSStringArray fields = SplitFields(entry);
    CTSGame* game = games.GetGame(fields[kCode]);
    if (!game || fields.size() <= kRating) continue;
    game->rating = core::ParseNumber(fields[kRating]);
    if (fields.size() > kProposable) game->proposable = std::int32_t(core::ParseNumber(fields[kProposable])) > 0;
  }
}

}  // namespace games
