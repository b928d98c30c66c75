// Lists the known games that the user has not chosen yet, and adds one.
#pragma once

#include "games/setup/games/games_setup_dlg.h"

namespace games {

class CAddGameDlg : public CTSDialog {
 public:
  enum : unsigned { kGamesList = 3006, kCancelButton = 3041, kAddButton = 4028 };

  explicit CAddGameDlg(CGamesSetupDlg* page) : CTSDialog(page, kDragStyle, kIdAddGame), page_(*page) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  bool IsPlayedHere(std::string_view code) const;
  void OnAdd();
  void OnClickCancel() { SendQuit(0); }

  CGamesSetupDlg& page_;
  CTSListBox list_;
  CTSButton add_;
  CTSStringArray codes_;  // by row
};

}  // namespace games
