// Asks for the password when none is remembered, or when the remembered one has failed.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CLoginDlg : public CTSDialog {
 public:
  enum Result : LPARAM { kGivenUp = 0, kDone = 1 };  // done: logged in, or the state asks for a new user
  enum : unsigned { kNameBox = 1006, kPasswordBox = 1007, kRemember = 1009, kNewUser = 1018, kUse = 1020 };

  CLoginDlg(CWnd* main_window, bool failed_before)
      : CTSDialog(main_window, kChildStyle, kIdLogin), attempts_(failed_before ? 1 : 0) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnPasswordChanged() { use_.SetEnabled(!password_.GetText().empty()); }
  void OnNameFocus() { name_.SelectAll(); }
  void OnPasswordFocus() { password_.SelectAll(); }
  void OnNewUser();
  void OnUse();
  LRESULT LogIn(WPARAM, LPARAM);
  void RememberUser();

  int attempts_;
  CTSEditBox name_, password_;
  CTSRadio remember_;
  CTSButton use_;
};

}  // namespace games
