/*
 * Shows a game's details and lets its path be edited or its selection cleared. A path that is
 * typed or found stays in the box until OnOK checks it and stores it in the settings, so
 * cancelling drops it.
 */
#include "games/setup/games/game_info_dlg.h"

#include "games/client/texts.h"
#include "games/setup/games/game_find.h"
#include "outside/languages/english/setup.h"

namespace games {

const MessageMap& CGameInfoDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnCommand(kChangeButton, &CGameInfoDlg::OnChange),
                                  OnCommand(kOkButton, &CGameInfoDlg::OnOK),
                                  OnCommand(kRemoveButton, &CGameInfoDlg::OnRemove),
                                  OnCommand(kCancelButton, &CGameInfoDlg::OnClickCancel),
                              }};
  return map;
}

skin::Form CGameInfoDlg::Layout() {
  using namespace skin;
  constexpr int kWidth = 420;
  name_.SetText(code_);
  name_.SetReadOnly(true);
  path_.SetText(game().path);
  // Only a game's own path can be edited. OnOK reads this enabled state to decide whether to check
  // the path.
  path_.SetEnabled(KindOfPath(game().path) == PathKind::kOwn);
  const unsigned age = game().rating;
  return Popup(
      Title(text::kGameInfoTitle),
      {Field(text::kGameInfoName, Put(name_, kNameBox)), Field(text::kGameInfoPath, Put(path_, kPathBox).Focused()),
       Note(age ? ClientText(text::kGameInfoRating, age) : ClientText(text::kGameInfoAllAges), kRatingText),
       Group({HubPage::Explained(Note(text::kGameInfoChangeNote), {Button(kChangeButton, text::kGameInfoChange)}),
              HubPage::Explained(Note(text::kGameInfoRemoveNote), {Button(kRemoveButton, text::kGameInfoRemove)})})},
      {Button(kOkButton, text::kOk).Default(), Button(kCancelButton, text::kCancel)}, {kWidth, 0});
}

void CGameInfoDlg::OnChange() {
  // Keeps to the same rule as the path box, with a message that tells DirectPlay games from the
  // other kinds.
  if (const PathKind kind = KindOfPath(game().path); kind != PathKind::kOwn) {
    ShowMessageBox(kind == PathKind::kDirectPlay ? text::kGameInfoDirectPlayPath : text::kGameInfoWorldPath,
                   MessageStyle::kError);
    return;
  }
  // Starts from the text in the box rather than the stored path, so an edit not yet confirmed
  // counts.
  GameFind find(this, path_.GetText());
  if (find.DoModal() == IDOK) path_.SetText(find.GetPathName());
}

// A launcher's name is not checked, since the user could not correct it.
void CGameInfoDlg::OnOK() {
  if (path_.GetEnabled() && !CFolder::ProgramExists(path_.GetText())) {
    ShowMessageBox(text::kGameInfoNotFound, MessageStyle::kError);
    path_.SetFocus();
    return;
  }
  game().path = path_.GetText();
  SendQuit(0);
}

void CGameInfoDlg::OnRemove() {
  if (KindOfPath(game().path) == PathKind::kDirectPlay)
    return void(ShowMessageBox(text::kGameInfoDirectPlayStays, MessageStyle::kError));
  // A DirectPlay game never gets this far. The page is told only about supported games; for
  // others, clearing the selection is all.
  game().ResetSelection();
  if (game().supported) page_.UnRegisterGame(code_);
  SendQuit(0);
}

}  // namespace games
