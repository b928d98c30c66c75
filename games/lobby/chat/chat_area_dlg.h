// Lists the chat rooms. Entering one asks the main window to open it; this window then waits, hidden, for its report.
#pragma once

#include "games/lobby/base/lobby_dialog.h"
#include "games/lobby/chat/room_filter.h"

namespace games {

class CChatAreaDlg : public LobbyDialog {
 public:
  enum Result : LPARAM { kLost, kToDiary, kToNoticeBoard, kToNewProposal };
  enum : unsigned {
    kRoomList = 13003,
    kCreate = 13004,
    kRefresh = 13008,
    kDiary = 13009,
    kSearch = 13011,
    kChatArea = 13015,
    kNoticeBoard = 13016,
    kUsers = 13026,
  };

  explicit CChatAreaDlg(CWnd* parent) : LobbyDialog(parent, kChildStyle, kIdChatArea) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  LRESULT OnQuit(WPARAM child_id, LPARAM code);
  void UpdateAccess(WPARAM enable, LPARAM) { EnableWindow(enable); }

  void Resume();
  void Refresh();
  void ShowFilter();
  void UpdateChatRooms();
  void AddChatRoom(const CTSChatRoom& room);
  void EnterChatRoom(const CTSChatRoom& room);
  void OnClickChatareaProps();
  void OpenDialog(UINT button);
  void Leave(UINT button) { SendQuit(button == kDiary ? kToDiary : kToNoticeBoard); }

  std::vector<CTSChatRoom> rooms_;  // one for each row
  RoomFilter filter_;
  CTSListBox list_;
  CTSBitmapButton refresh_{"Refresh"};
  CTSText users_, visitors_, room_count_, moderator_filter_, name_filter_, kind_filter_;
};

}  // namespace games
