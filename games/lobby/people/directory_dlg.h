// Shows the player's friends, or everybody who is on line, in pages of 100. It reports 1 when it is closed.
#pragma once

#include <optional>

#include "games/lobby/base/edit_boxes.h"
#include "games/lobby/base/lobby_dialog.h"

namespace games {

class CDirectoryDlg : public LobbyDialog {
 public:
  enum : unsigned {
    kClose = 1052,
    kPeople = 1054,
    kAdd = 1058,
    kOnlineOnly = 1065,
    kNewFriend = 1067,
    kRefresh = 1141,
    kBack = 1157,
    kForward,
  };

  explicit CDirectoryDlg(CWnd* parent) : LobbyDialog(parent, kDisableParentStyle | kDragStyle, kIdDirectory) {}
  const MessageMap& Messages() override;

 private:
  using Page = std::vector<CTSUser>;

  skin::Form Layout() override;
  bool OnInitDialog() override;
  LRESULT OnQuit(WPARAM child_id, LPARAM code);
  void OnCancel() override;

  void RefreshPlayers();
  void GetNextPage();
  void GetPagePlayers(Page& page);
  void GetPageFriends(Page& page);
  void LoadListBox();
  void UpdateAddButton();

  void OnClickDirectoryBackpage();
  void OnClickDirectoryNextpage();
  void OnClickDirectoryAdd();
  void SaveFriends();
  void OnClickDirectoryPlayers();

  std::vector<Page> pages_;  // those read so far; none is empty
  std::size_t current_page_ = 0, next_friend_ = 0;
  bool has_more_ = false;
  CTSUser browsed_;
  std::optional<CTSBrowser> browser_;  // of all players; it stays open between pages
  std::string examined_;               // the player whose details are open

  CTSListBox list_;
  CTSRadio online_only_;
  NicknameBox new_friend_;
  CTSButton add_;
  CTSBitmapButton refresh_{"Refresh"}, back_{"Back"}, forward_{"Forward"};
};

}  // namespace games
