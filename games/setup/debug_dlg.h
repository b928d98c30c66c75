// The diagnostic window. Once a second it shows the client's state, and takes the new lines out of the event log.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CDebugDlg : public CTSDialog {
 public:
  enum : unsigned {
    kOutputList = 1129,
    kResetButton = 1130,
    kQueueList = 1135,
    kBrowsersList = 1136,
    kStateList = 1137,
    kMessagesList = 1140,
    kHelpIdsList = 1141,
    kOkButton = 1143,
  };
  static constexpr unsigned kRefreshTimer = 13;

  explicit CDebugDlg(CWnd* parent) : CTSDialog(parent, kDragStyle, kIdDebug) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  LRESULT OnTimer(WPARAM id, LPARAM);
  void OnClickDebugReset();
  void OnClickDebugOk() { SendQuit(0); }

  std::vector<std::pair<const char*, std::string>> StateRows() const;
  void ShowState();
  void ShowNumbers();
  void ShowLog();

  CTSListBox state_, browsers_, queue_, help_ids_, output_, messages_;
};

}  // namespace games
