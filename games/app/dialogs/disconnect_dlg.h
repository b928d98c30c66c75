// Ends the connection, and says so meanwhile.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

// OnInitDialog posts the request that OnDisconnect answers, so opening the dialog is enough to
// start the disconnection. The layout has no button to stop it.
class CDisconnectDlg : public CTSDialog {
 public:
  explicit CDisconnectDlg(CWnd* main_window) : CTSDialog(main_window, kChildStyle, kIdDisconnect) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  LRESULT OnDisconnect(WPARAM, LPARAM);

  CTSText heading_{CTSText::kHeading, CTSText::kCentre}, wait_{CTSText::kValue, CTSText::kCentre};
};

}  // namespace games
