// One chat room: its lines, what its moderator says, and its visitors.
#pragma once

#include "games/lobby/base/chat_list.h"
#include "games/lobby/base/lobby_dialog.h"

namespace games {

// Keeps its own copy of the room, because the one passed in need not outlive the constructor. The
// parent learns from a Result where the player wants to go next.
class CChatRoomDlg : public LobbyDialog {
 public:
  // Numbered differently from CChatAreaDlg::Result: kToNoticeBoard is 1 here and 2 there, kLost is
  // 4 here and 0 there. A code of one must not be used as the other.
  enum Result : LPARAM { kToNoticeBoard = 1, kToNewProposal, kToChatArea, kLost };
  enum : unsigned {
    kChatLines = 13051,
    // This id and the next two must stay adjacent, since one command range, 13053 to 13055, leads
    // them to ExitChatRoom.
    kChatArea = 13053,
    kNewProposal = 13054,
    kNoticeBoard = 13055,
    kModeratorTalk = 13056,
    kVisitorList = 13057,
    kEntry = 13059,
  };

  CChatRoomDlg(CWnd* parent, const CTSChatRoom& room) : LobbyDialog(parent, kChildStyle, kIdChatRoom), room_(room) {}
  const MessageMap& Messages() override;
  bool LetsPlayerGoOn(HWND control) const override { return IsChild(entry_, control); }

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  bool OnEvent(mtype kind) override;
  void OnConnectionLost() override { SendQuit(kLost); }
  void OnOK() override;
  LRESULT OnQuit(WPARAM child_id, LPARAM code);

  void UpdateVisitors();
  void ListVisitors();
  void ProcessVisitors(CTSPLAYER_TYPE how);
  void ProcessChatMessage();
  void ExitChatRoom(UINT button);
  void OnClickChatroomVisitorlist();
  void OnClickLines(UINT list);

  const CTSChatRoom room_;
  CTSUserArray visitors_;  // one for each row
  CTSListBox visitor_list_;
  ChatList lines_, moderator_talk_;
  ChatEntry entry_;
  CTSText name_;
};

}  // namespace games
