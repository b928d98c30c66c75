// Shows one of the user's games. The user can change its path, or take it off the list.
#pragma once

#include "games/setup/games/games_setup_dlg.h"

namespace games {

class CGameInfoDlg : public CTSDialog {
 public:
  enum : unsigned {
    kNameBox = 3038,
    kChangeButton = 3039,
    kOkButton = 3040,
    kRatingText = 12005,
    kPathBox = 12016,
    kCancelButton = 12027,
    kRemoveButton = 12028,
  };

  CGameInfoDlg(CGamesSetupDlg* page, std::string code)
      : CTSDialog(page, kDragStyle, kIdGameInfo), page_(*page), code_(std::move(code)) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  CTSGame& game() const { return settings().games.GetOrAddGame(code_); }
  void OnChange();
  void OnOK() override;
  void OnRemove();
  void OnClickCancel() { SendQuit(0); }

  CGamesSetupDlg& page_;
  const std::string code_;
  CTSEditBox name_, path_;
};

}  // namespace games
