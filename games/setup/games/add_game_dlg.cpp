/*
 * Offers the games that are not selected and have a default path, and selects the one that is
 * picked. OnInitDialog fills the list and codes_ together, so that OnAdd can turn a row back into
 * a game code.
 */
#include "games/setup/games/add_game_dlg.h"

#include "outside/languages/english/setup.h"

namespace games {

const MessageMap& CAddGameDlg::Messages() {
  static const MessageMap map{
      CTSDialog::Messages(),
      {OnCommand(kAddButton, &CAddGameDlg::OnAdd), OnCommand(kCancelButton, &CAddGameDlg::OnClickCancel)}};
  return map;
}

skin::Form CAddGameDlg::Layout() {
  using namespace skin;
  constexpr int kRatingWidth = 56, kHeight = 300;
  list_.SetHeadings({{LoadText(text::kGamesGameHeading)}, {LoadText(text::kAddGameRating), kRatingWidth}});
  return Popup(Title(text::kAddGameTitle), {Note(text::kAddGameNote), Put(list_, kGamesList)},
               {Put(add_, kAddButton, text::kGamesAdd).Default(), Button(kCancelButton, text::kCancel)},
               {kMessageBox.cx, kHeight});
}

bool CAddGameDlg::OnInitDialog() {
  InitDialog();
  for (const CTSGame& game : settings().games) {
    if (game.selected || game.default_path.empty()) continue;
    // The rating goes into the second column, and a rating of 0 leaves it blank.
    list_.AddItem(skin::Escape(game.code) + (game.rating ? "{c2}" + std::to_string(game.rating) : ""));
    codes_.push_back(game.code);
  }
  list_.SetListIndex(0);
  add_.SetEnabled(!codes_.empty());
  return true;
}

bool CAddGameDlg::IsPlayedHere(std::string_view code) const {
  // Without any channels an option decides. Otherwise the current channel must exist and list the
  // game.
  if (settings().channels.empty()) return settings().HasOption(kOptionNoChannels);
  const CTSChannel* const channel = settings().GetChannel();
  return channel && channel->games.GetIndex(code) >= 0;
}

void CAddGameDlg::OnAdd() {
  const int row = list_.GetListIndex();
  if (row == CTSListBox::kNone) return;
  if (CTSGame* game = settings().games.GetGame(codes_[std::size_t(row)])) {
    // Unless the answer is yes, the dialog stays open and nothing has changed.
    if (!settings().GameRatingOk(*game) && ShowMessageBox(text::kAddGameTooOld, MessageStyle::kQuestion) != IDYES)
      return;
    game->SetSelection();
    // The game stays selected even if it is not played here; only the page's registration is left
    // out.
    if (IsPlayedHere(game->code)) page_.RegisterGame(game->code);
  }
  SendQuit(0);
}

}  // namespace games
