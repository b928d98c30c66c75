// Creates a chat room, or picks one of the official ones. It reports 1 when there is a room to enter.
#pragma once

#include "games/lobby/base/edit_boxes.h"
#include "games/lobby/base/lobby_dialog.h"

namespace games {

class CChatCreateDlg : public LobbyDialog {
 public:
  enum : unsigned { kName = 13042, kCreate = 13044, kCancel, kExisting, kModerated, kLimit };

  explicit CChatCreateDlg(CWnd* parent) : LobbyDialog(parent, kDisableParentStyle | kDragStyle, kIdChatCreate) {}
  const CTSChatRoom& result() const { return result_; }
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void RefreshRoomNames();
  void OnNameChanged();
  void OnExistingChosen();
  void OnCreate();
  void OnCancel() override { SendQuit(0); }

  std::vector<CTSChatRoom> rooms_;
  CTSChatRoom result_;
  CTSEditBox name_;
  CTSListBox existing_;
  CTSRadio moderated_;
  TwoDigitBox limit_;
  CTSButton create_;
};

}  // namespace games
