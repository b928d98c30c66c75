// The user selection: who is going to play.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CUserSetupDlg : public CTSDialog {
 public:
  enum Result : LPARAM { kLeave = 0, kRegisterCard = 1, kContinue = 2 };
  enum : unsigned { kUserList = 2003, kNameBox = 2004, kChannels = 2005, kDeleteUser = 2006, kNewUser = 2007 };
  static constexpr UINT kOfferCardMessage = WM_APP;  // posted once, when the program has started

  explicit CUserSetupDlg(CWnd* main_window) : CTSDialog(main_window, kChildStyle, kIdUserSetup) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void FillList(int selected);
  void OnSelect();
  void OnNameChanged();
  // Tab reaches the toolbar by way of DELETE USER, where the focus must not be when the player comes back.
  void OnSetFocus(HWND) { name_.SetFocus(); }
  void OnNameFocus() { name_.SelectAll(); }
  void OnDeleteUser();
  void OnChannels() { Continue(false); }
  void OnNewUser() { Continue(true); }
  void Continue(bool new_user);
  void OnOfferCard();

  CTSEditBox name_;
  CTSListBox users_;
  CTSButton channels_, delete_, new_user_;
};

// Limits a box to what the service takes, in capitals.
void MakeNicknameBox(CTSEditBox& box);

}  // namespace games
