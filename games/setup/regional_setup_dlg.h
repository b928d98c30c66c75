// The setup page that chooses the language. The client speaks it from its next start.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CRegionalSetupDlg : public CTSDialog {
 public:
  enum : unsigned { kLanguageList = 1096 };

  explicit CRegionalSetupDlg(CWnd* hub) : CTSDialog(hub, kNotCentredStyle | kDragStyle, kIdRegionalSetup) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnLanguage();

  CTSListBox languages_;
};

}  // namespace games
