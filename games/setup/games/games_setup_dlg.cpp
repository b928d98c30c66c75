/*
 * Lists the player's games with their paths and tells the server which of them the player has. The
 * rows are rebuilt from settings().games when the page opens and again whenever a child dialog
 * quits, so what a dialog has changed there shows once it closes. Registration takes its own way:
 * RegisterGame, UnRegisterGame and the posted request all end in OnRegisterRequest, which calls
 * the server under the API lock and records the outcome in the game's `supported`. The list shows
 * that as a star, if the option for it is on, from the next rebuild.
 */
#include "games/setup/games/games_setup_dlg.h"

#include "games/client/api/api_lock.h"
#include "games/client/api/client_api.h"
#include "games/client/texts.h"
#include "games/setup/games/add_game_dlg.h"
#include "games/setup/games/game_info_dlg.h"
#include "games/setup/setup_dlg.h"
#include "outside/languages/english/setup.h"
#include "platform/base/letters.h"

namespace games {
namespace {

constexpr UINT kRegisterRequest = kFirstRequestMessage;

}  // namespace

// On this system the launchers also go by their names without ".exe".
PathKind KindOfPath(std::string_view path) {
  constexpr std::string_view kProgramEnding = ".exe";
  // For a path shorter than the ending the stem is 0, so substr never starts past the end.
  // "QuorDP.exe" has 10 characters: the stem is 6, ".exe" matches, and "QuorDP" is left, which
  // gives kDirectPlay. A launcher's name with a folder before it matches neither name and counts
  // as kOwn.
  const std::size_t stem = path.size() - std::min(path.size(), kProgramEnding.size());
  if (CompareNoCase(path.substr(stem), kProgramEnding) == 0) path.remove_suffix(kProgramEnding.size());
  if (CompareNoCase(path, "quordp") == 0) return PathKind::kDirectPlay;
  return CompareNoCase(path, "quorwgl") == 0 ? PathKind::kWorld : PathKind::kOwn;
}

const MessageMap& CGamesSetupDlg::Messages() {
  static const MessageMap map{HubPage::Messages(),
                              {
                                  On(kRegisterRequest, &CGamesSetupDlg::OnRegisterRequest),
                                  On(kQuitMessage, &CGamesSetupDlg::OnQuit),
                                  OnCommand(kGamesList, &CGamesSetupDlg::OnClickGamessetupSelgameslist),
                                  OnCommand(kAddButton, &CGamesSetupDlg::OnClickGamessetupAddGame),
                                  OnCommand(kFindButton, &CGamesSetupDlg::OnClickFindGames),
                              }};
  return map;
}

skin::Form CGamesSetupDlg::Layout() {
  using namespace skin;
  constexpr int kNameWidth = 104;
  list_.SetHeadings({{LoadText(text::kGamesGameHeading), kNameWidth}, {LoadText(text::kGamesPathHeading)}});
  return SetupPage(Title(text::kGamesTitle),
                   {Above(text::kGamesHint, Put(list_, kGamesList)),
                    Group({Explained(Note(text::kGamesAddNote), {Button(kAddButton, text::kGamesAdd)}),
                           Explained(Note(text::kGamesFindNote), {Button(kFindButton, text::kGamesFind)})})});
}

bool CGamesSetupDlg::OnInitDialog() {
  InitDialog();
  ListGames();
  return true;
}

std::string CGamesSetupDlg::ShownPath(const CTSGame& game) const {
  const PathKind kind = KindOfPath(game.path);
  if (kind == PathKind::kOwn) return skin::Escape(game.path);
  return LoadLangString(kind == PathKind::kDirectPlay ? text::kGamesDirectPlay : text::kGamesWorld);
}

void CGamesSetupDlg::ListGames() {
  // Read before ResetContent, so that the same row can be marked after the rebuild. If row 2 of
  // three was marked and one game has gone, 2 is out of range and row 0 is marked.
  const int row = list_.GetListIndex();
  list_.ResetContent();
  codes_.clear();
  for (const CTSGame& game : settings().games) {
    // Such a game is listed even when it is not selected.
    const bool added_by_path = game.default_path.empty() && !game.path.empty();
    if (!game.selected && !added_by_path) continue;
    const bool marked = game.supported && settings().HasOption(kOptionMarkRegisteredGames);
    list_.AddItem(skin::Cells({(marked ? "*" : "") + skin::Escape(game.code), ShownPath(game)}));
    // Added in step with the row, and skipped with it, since GetSelectedGame uses the row as an
    // index into codes_.
    codes_.push_back(game.code);
  }
  list_.SetListIndex(InRange(row, 0, list_.GetCount() - 1) ? row : 0);
}

std::string CGamesSetupDlg::GetSelectedGame() const {
  const int row = list_.GetListIndex();
  return row == CTSListBox::kNone ? "" : codes_[std::size_t(row)];
}

// No PostEvent has gone before, so there is no EndEvent either: it would release the hub's hold on the Quit button.
LRESULT CGamesSetupDlg::OnRegisterRequest(WPARAM add, LPARAM index) {
  // With no games the upper bound is -1, so that any index is refused, as a negative one always
  // is.
  if (state().GetState() != CTSSTATE_STATE::kLoggedIn || !InRange(index, 0, std::ssize(settings().games) - 1)) return 0;
  operation_ = "RegisterGames";
  CTSApiLock lock(api(), this);
  try {
    if (!lock.Lock(kRegisterRequest, add, index)) return 0;
    CTSGame& game = settings().games[std::size_t(index)];
    // `supported` is set after the server call returns, so a call that throws leaves it as it was.
    // A game that GameRatingOk turns down is not sent to the server at all.
    if (!add) {
      api()->DeleteGameplayer(state().nickname, game.code);
      game.supported = false;
    } else if (settings().GameRatingOk(game)) {
      game.supported = api()->CreateGameplayer(state().nickname, game.code);
      if (!game.supported) ShowMessageBox(ClientText(text::kGamesNotSupported, game.code), MessageStyle::kError);
    }
  } catch (const CTSException&) {  // Whoever threw has told the player.
  }
  return 0;
}

LRESULT CGamesSetupDlg::OnQuit(WPARAM child, LPARAM) {
  if (!child) return 0;
  ListGames();
  CloseDialog();
  return 0;
}

void CGamesSetupDlg::OnClickGamessetupSelgameslist() {
  if (const std::string code = GetSelectedGame(); !code.empty()) OpenDialog(new CGameInfoDlg(this, code));
}

void CGamesSetupDlg::OnClickGamessetupAddGame() { OpenDialog(new CAddGameDlg(this)); }

void CGamesSetupDlg::OnClickFindGames() {
  // Taken before the question is shown and looked up after the answer; from then on nothing of the
  // page itself is used.
  const HWND hub = parent_window();
  if (ShowMessageBox(text::kGamesRunWizard, MessageStyle::kConfirm) == IDNO) return;
  if (CSetupDlg* setup = FromHandle<CSetupDlg>(hub)) setup->SaveAndRunGamesWizard();
}

}  // namespace games
