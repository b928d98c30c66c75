/*
 * Lets the player type a nickname or pick a remembered one, and puts the choice in the shared
 * state before quitting with kContinue. The list and the box follow each other: OnSelect copies
 * the row into the box, and OnNameChanged selects the row that matches the text and enables the
 * buttons. The remembered names live in the settings, from which FillList rebuilds the list at the
 * start and after a deletion.
 */
#include "games/app/dialogs/user_setup_dlg.h"

#include <algorithm>

#include "core/base/text.h"
#include "games/app/session/connection_setup.h"
#include "outside/languages/english/app.h"
#include "outside/skin/pictures.h"

namespace games {

// The login dialog uses this too, so a nickname is typed under the same limits in both places.
void MakeNicknameBox(CTSEditBox& box) {
  box.SetConvertCase(CTSEditBox::kCapitals);
  box.SetMaxLength(Nickname::kMaxLength);
}

const MessageMap& CUserSetupDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControl(kUserList, skin::kChanged, &CUserSetupDlg::OnSelect),
                                  OnControl(kUserList, skin::kDoubleClicked, &CUserSetupDlg::OnChannels),
                                  OnControl(kNameBox, skin::kChanged, &CUserSetupDlg::OnNameChanged),
                                  OnControl(kNameBox, skin::kGotFocus, &CUserSetupDlg::OnNameFocus),
                                  OnCommand(kChannels, &CUserSetupDlg::OnChannels),
                                  OnCommand(kNewUser, &CUserSetupDlg::OnNewUser),
                                  OnCommand(kDeleteUser, &CUserSetupDlg::OnDeleteUser),
                                  On(WM_SETFOCUS, &CUserSetupDlg::OnSetFocus),
                                  On(kOfferCardMessage, &CUserSetupDlg::OnOfferCard),
                              }};
  return map;
}

skin::Form CUserSetupDlg::Layout() {
  using namespace skin;
  constexpr int kPictureSize = 72;
  MakeNicknameBox(name_);
  return LobbyPanel(
      Title(text::kUserSelectionTitle),
      {Note(text::kUserSelectionHint), Space(), Row({Picture(picture::kSkinDetails, kPictureSize)}).Centre(), Space()},
      {Above(text::kNicknameLabel, Put(name_, kNameBox).Focused()), Above(text::kKnownUsers, Put(users_, kUserList))},
      {Put(channels_, kChannels, text::kChannelsButton).Default(), Put(new_user_, kNewUser, text::kNewUserButton),
       Put(delete_, kDeleteUser, text::kDeleteUserButton)});
}

bool CUserSetupDlg::OnInitDialog() {
  InitDialog();
  FillList(settings().user_names.GetIndex(settings().last_user));
  return true;
}

void CUserSetupDlg::FillList(int selected) {
  users_.ResetContent();
  for (const std::string& user : settings().user_names) users_.AddItem(skin::Escape(user));
  // Deleting the last of three rows passes 2; two rows remain, so row 1 is selected. An empty list
  // gives -1, which selects nothing.
  users_.SetListIndex(std::min(std::max(selected, 0), users_.GetCount() - 1));
  // Both handlers are called outright, so the box and the buttons are right without relying on
  // change messages from the controls.
  OnSelect();
  OnNameChanged();
}

void CUserSetupDlg::OnSelect() {
  // An index of -1 becomes a huge unsigned number, so the one comparison below covers it and the
  // box is emptied.
  const auto row = std::size_t(users_.GetListIndex());
  name_.SetText(row < settings().user_names.size() ? settings().user_names[row] : "");
}

void CUserSetupDlg::OnNameChanged() {
  const std::string name(core::Trim(name_.GetText()));
  const int row = settings().user_names.GetIndex(name);
  users_.SetListIndex(row);
  channels_.SetEnabled(!name.empty());
  new_user_.SetEnabled(!name.empty());
  // The row is negative for a name that is not remembered, and then there is nothing to delete.
  delete_.SetEnabled(row >= 0);
}

void CUserSetupDlg::OnDeleteUser() {
  // Read before the removal, because FillList needs the place where the deleted name stood to
  // select its neighbour.
  const int row = users_.GetListIndex();
  if (!settings().RemoveUser(core::Trim(name_.GetText()))) return;
  if (!settings().Save()) ShowMessageBox(text::kRegistryNotSaved);
  FillList(row);
}

void CUserSetupDlg::Continue(bool new_user) {
  // A double click on the list arrives here without the button, so its state is checked to keep an
  // empty name from going on.
  if (!channels_.GetEnabled()) return;
  if (settings().channels.empty() && !SelectConnection(app())) {
    ShowMessageBox(text::kNoConnectionForBillingRestartClient);
    return;
  }
  state().nickname = core::Trim(name_.GetText());
  state().new_user = new_user;
  SendQuit(kContinue);
}

void CUserSetupDlg::OnOfferCard() {
  if (!settings().chap_secret.empty() || !settings().new_installation) return;
  const unsigned question = settings().language == "ENAU" ? text::kAskCardBillingShort : text::kAskCardBilling;
  // Every answer other than No leads to the registration.
  if (ShowMessageBox(question, MessageStyle::kQuestion) != IDNO) SendQuit(kRegisterCard);
}

}  // namespace games
