// The games client's program.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "games/client/ts_app.h"

namespace games {

class CBackgroundDlg;

class CClientApp : public CTSApp {
 public:
  CClientApp();
  ~CClientApp() override;

  bool InitInstance() override;
  int ExitInstance() override;
  const MessageMap& Messages() override;

  // Tells the user when the list is incomplete. The program goes on in any case.
  void LoadGamesAndChannels();

  bool HasArgument(std::string_view option) const;
  std::string ArgumentAfter(std::string_view option) const;  // "" when there is none

 private:
  // These have told the user why when they return false.
  bool CheckSurroundings();
  bool LoadSettings();
  bool LoadLanguage();

  bool RebuildSettings() { return settings.Save() && settings.Load(); }
  void OnHelp();

  HANDLE instance_mark_ = nullptr;  // null when another client is running
  std::unique_ptr<CBackgroundDlg> main_window_;
};

}  // namespace games
