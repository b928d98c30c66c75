// The lobby panel that lists the service's clubs. It deletes itself with its window.
#pragma once

#include "games/client/dialogs/ts_dialog.h"
#include "games/client/objects/club.h"

namespace games {

class CClubsDlg : public CTSDialog {
 public:
  enum : unsigned { kClubList = 100, kRefreshButton, kCloseButton, kPageButton };

  explicit CClubsDlg(CWnd* parent) : CTSDialog(parent, kChildStyle, kIdClubs) { close_.LeaveKeyboard(); }
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnRefresh();
  LRESULT ListClubs(WPARAM, LPARAM);
  void ShowSelectedClub();
  // Sends the caption on view, which is the selected club's name. The text for an empty list can't
  // be sent, because the button is disabled then.
  void OnPageButton() { ShowPager(kClubMark, name_.GetCaption()); }
  void OnCloseButton() { SendQuit(0); }

  // In the order of the rows in list_. ShowSelectedClub uses the row number as an index here, so
  // both must change together.
  std::vector<CTSClub> clubs_;
  CTSListBox list_;
  CTSButton page_, close_;
  CTSBitmapButton refresh_{"Refresh"};
  CTSText name_{CTSText::kHeading}, owner_name_, description_{CTSText::kNote};
};

}  // namespace games
