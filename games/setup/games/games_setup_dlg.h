// The setup page that lists the user's games with their paths. It also registers games with the server.
#pragma once

#include "games/setup/hub_page.h"

namespace games {

// Some games have a launcher's name in place of a path, since the launcher knows where they are.
enum class PathKind { kOwn, kDirectPlay, kWorld };
PathKind KindOfPath(std::string_view path);

class CGamesSetupDlg : public HubPage {
 public:
  enum : unsigned { kGamesList = 3009, kFindButton = 3033, kAddButton = 3036 };

  explicit CGamesSetupDlg(CWnd* hub) : HubPage(hub, kIdGamesSetup) {}
  const MessageMap& Messages() override;

  // Both do nothing unless the player is logged in.
  void RegisterGame(std::string_view code) { OnRegisterRequest(true, settings().games.GetIndex(code)); }
  void UnRegisterGame(std::string_view code) { OnRegisterRequest(false, settings().games.GetIndex(code)); }

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnOK() override { CloseDialog(); }
  void ListGames();
  std::string ShownPath(const CTSGame& game) const;
  std::string GetSelectedGame() const;

  LRESULT OnRegisterRequest(WPARAM add, LPARAM index);
  LRESULT OnQuit(WPARAM child, LPARAM);
  void OnClickGamessetupSelgameslist();
  void OnClickGamessetupAddGame();
  void OnClickFindGames();

  CTSListBox list_;
  CTSStringArray codes_;  // by row
};

}  // namespace games
