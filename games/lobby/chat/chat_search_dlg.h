// Sets the chat area's filter. It reports 1 for SEARCH and 0 for CANCEL.
#pragma once

#include "games/client/dialogs/ts_dialog.h"
#include "games/lobby/base/edit_boxes.h"
#include "games/lobby/chat/room_filter.h"

namespace games {

// Stores no filter, only controls, so filter() has to be called before the dialog is destroyed, as
// CChatAreaDlg::OnQuit does.
class CChatSearchDlg : public CTSDialog {
 public:
  enum : unsigned {
    kSearch = 13030,
    kCancel,
    kOfficialOnly = 13033,
    kPlayersOnly,
    kName = 13036,
    kModerator,
    kAllRooms
  };

  CChatSearchDlg(CWnd* parent, const RoomFilter& filter);
  RoomFilter filter() const;
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  void OnSearch() { SendQuit(1); }
  void OnCancel() override { SendQuit(0); }

  // The common group number makes the three one choice, on which filter() relies.
  CTSRadio all_{1}, official_{1}, players_{1};
  CTSEditBox name_;
  NicknameBox moderator_;
};

}  // namespace games
