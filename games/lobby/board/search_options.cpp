/*
 * Lets the player edit a copy of the notice board's filter. Layout puts the filter into the
 * controls, OnInitDialog then fills the two lists, and OnAccept writes the controls back into the
 * copy, which the opener can read through filter() after a report of 1. The row numbers of the
 * games list double as values of Games and as indexes into game_names_.
 */
#include "games/lobby/board/search_options.h"

#include <algorithm>

#include "outside/languages/english/lobby.h"

namespace games {

using Games = ProposalFilter::Games;
using Time = ProposalFilter::Time;

skin::Form CSearchOptions::Layout() {
  using namespace skin;
  player_.SetText(filter_.proposer);
  skill_.SetLowerSetting(filter_.lowest_skill);
  skill_.SetUpperSetting(filter_.highest_skill);
  now_.SetValue(filter_.time == Time::kNow);
  today_.SetValue(filter_.time == Time::kToday);
  dated_.SetValue(filter_.time == Time::kBetween);
  start_.Set(filter_.dates.start);
  end_.Set(filter_.dates.end);
  return Panel(text::kSearchTitle, text::kLobbyProposer, {},
               {Row({Put(now_, kNow, text::kFormNow), Put(today_, kToday, text::kSearchToday)}),
                Field(Put(dated_, kBetween, text::kSearchBetween), Row(start_.Layout(kFirstNumber, IsMonthFirst()))),
                Field(text::kSearchAnd, Row(end_.Layout(kLastNumber - 1, IsMonthFirst())))},
               {});
}

bool CSearchOptions::OnInitDialog() {
  InitDialog();
  ListGames();
  // A club can be selected only when its row exists, so this waits for the request. The outcome is
  // ignored, and SelectClub also runs when the clubs could not be read.
  PostRequest(
      "RefreshClubs", [this] { RefreshClubs(); }, [this](bool) { SelectClub(filter_.club); });
  return true;
}

// The first two rows are those of Games::kMine and Games::kAny.
void CSearchOptions::ListGames() {
  game_names_ = {LoadText(text::kSearchMyGames), LoadText(text::kSearchAnyGame)};
  for (const CTSGame& game : settings().games)
    if (game.selected && game.supported) game_names_.push_back(game.code);
  for (const std::string& name : game_names_) games_.AddItem(skin::Escape(name));
  const auto named = std::ranges::find(game_names_, filter_.game);
  // A game that is no longer offered falls back to row 0.
  const int one = named == game_names_.end() ? 0 : static_cast<int>(named - game_names_.begin());
  games_.SetListIndex(filter_.games == Games::kOne ? one : static_cast<int>(filter_.games));
}

void CSearchOptions::OnAccept() {
  filter_.time = now_.GetValue() ? Time::kNow : today_.GetValue() ? Time::kToday : Time::kBetween;
  // With any other choice of time the dates in filter_ stay as they were.
  if (filter_.time == Time::kBetween) {
    filter_.dates = DateRange::Next(Now(), start_.Get(), end_.Get());
    if (const unsigned fault = filter_.dates.Fault()) {
      ShowMessageBox(fault);
      return;
    }
  }
  const int row = std::max(games_.GetListIndex(), 0);
  // Rows 0 and 1 are values of Games themselves and every later row means kOne. Row 5 is cut down
  // to kOne, and game_names_[5] then says which game.
  filter_.games = static_cast<Games>(std::min(row, static_cast<int>(Games::kOne)));
  filter_.game = filter_.games == Games::kOne ? game_names_[row] : "";
  filter_.club = club();
  filter_.proposer = player_.GetText();
  filter_.lowest_skill = skill_.GetLowerSetting();
  filter_.highest_skill = skill_.GetUpperSetting();
  SendQuit(1);
}

}  // namespace games
