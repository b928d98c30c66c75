/*
 * Keeps the games sorted by code, along with which of them the user has selected and at what path.
 * SortInsert sets the order and the capitals, and the lookups by code go through GetIndex.
 * LoadSelection and SaveSelection convert between the games and two parallel arrays, while
 * ReadTessarilGames takes paths from the registry for games that are already in the array.
 */
#include "games/client/settings/game.h"

#include <algorithm>

#include "core/base/text.h"
#include "games/client/base/product_key.h"
#include "games/client/base/reg_key.h"

namespace games {

void CTSGame::ResetSelection() {
  selected = false;
  path.clear();
}

void CTSGame::SetSelection() {
  selected = true;
  path = default_path;
}

CTSGame& CTSGameArray::SortInsert(CTSGame game) {
  game.code = core::ToUpper(game.code);
  game.launcher = core::ToUpper(game.launcher);
  // The binary search relies on codes sorted in capitals, so the conversion above has to come
  // first.
  const auto place = std::ranges::upper_bound(*this, game.code, {}, &CTSGame::code);
  return *insert(place, std::move(game));
}

int CTSGameArray::GetIndex(std::string_view code) const {
  const auto found = std::ranges::find(*this, code, &CTSGame::code);
  return found == end() ? -1 : int(found - begin());
}

CTSGame* CTSGameArray::GetGame(std::string_view code) {
  const int index = GetIndex(code);
  return index < 0 ? nullptr : data() + index;
}

const CTSGame* CTSGameArray::GetGame(std::string_view code) const {
  const int index = GetIndex(code);
  return index < 0 ? nullptr : data() + index;
}

CTSGame& CTSGameArray::GetOrAddGame(std::string_view code) {
  // GetIndex compares exactly, so the search needs capitals here; for a new game, SortInsert
  // converts the code itself.
  CTSGame* known = GetGame(core::ToUpper(code));
  return known ? *known : SortInsert({.code = std::string(code)});
}

void CTSGameArray::RemoveGame(std::string_view code) {
  if (const int index = GetIndex(code); index >= 0) erase(begin() + index);
}

void CTSGameArray::ResetSelection() {
  for (CTSGame& game : *this) game.ResetSelection();
}

int CTSGameArray::GetSelectionCount() const { return int(std::ranges::count_if(*this, &CTSGame::selected)); }
int CTSGameArray::GetSupportedCount() const { return int(std::ranges::count_if(*this, &CTSGame::supported)); }

void CTSGameArray::LoadSelection(const CTSStringArray& codes, const CTSStringArray& paths) {
  // Codes and paths pair up by index, so unequal lengths are refused before any game changes.
  if (codes.size() != paths.size()) return;
  for (std::size_t i = 0; i < codes.size(); i++) {
    CTSGame& game = GetOrAddGame(codes[i]);
    game.path = paths[i];
    game.selected = true;
  }
}

void CTSGameArray::SaveSelection(CTSStringArray& codes, CTSStringArray& paths) const {
  codes.clear();
  paths.clear();
  for (const CTSGame& game : *this) {
    // The path decides what is saved, not the selected flag.
    if (game.path.empty()) continue;
    codes.push_back(game.code);
    paths.push_back(game.path);
  }
}

int ReadTessarilGames(CTSGameArray& games) {
  CIFRegKeySvrFactory factory;
  CIFRegKey& key = factory.CreateObject(HKEY_LOCAL_MACHINE).OpenKey(kProductKey + "\\Games");
  if (key.GetError()) return -1;
  CTSStringArray codes, paths;
  key.EnumValues(&codes, &paths, ValueForm::kPlain, Order::kAsStored);
  for (std::size_t i = 0; i < codes.size(); i++) {
    // Values for unknown games are skipped but still counted: five values of which three match
    // return 5.
    if (CTSGame* game = games.GetGame(codes[i])) {
      game->path = paths[i];
      game->selected = true;
    }
  }
  return int(codes.size());
}

}  // namespace games
