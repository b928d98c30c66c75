// QuorWgl's main window: a frame around the browser, with the buttons that launch a game and that leave.
//
// launcher_dialog.cpp has the window and the call to the service, launcher_dialog_launches.cpp what pages start.
#pragma once

#include <list>
#include <memory>
#include <optional>

#include "games/launchers/settings/launch_settings.h"
#include "games/launchers/windows/process_watch.h"
#include "games/launchers/windows/webster.h"
#include "outside/line/game_line.h"
#include "outside/skin/skin.h"
#include "platform/lines/ras.h"

namespace games {

class LauncherDialog : public skin::Dialog, private CWebster::Events {
 public:
  enum : unsigned {
    kBrowser = 1000,
    kTitleLine = 1002,
    kBackButton = 1003,
    kPrintButton = 1004,
    kForwardButton = 1006,
    kStatusLine = 1007,
    kAddressBox = 1008,
    kLaunchButton = 1009,
    kEndButton = 1010,
    kReloadButton = 1013,
  };

  explicit LauncherDialog(std::span<const std::string> arguments);  // without the program's name
  ~LauncherDialog() override;

  const MessageMap& Messages() override;

 private:
  enum : UINT {
    kHelperEndedMessage = WM_APP + 1,
    kStartPageMessage,
    kStartMessage,
    kCallResultMessage,    // wParam: whether it is up
    kCallProgressMessage,  // the state and the error
    kUnrealEndedMessage,
  };
  static constexpr unsigned kRefreshTimer = 102;

  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override {}
  int OnHitTest(POINT);
  void OnBack() { browser_.GoBack(); }
  void OnForward() { browser_.GoForward(); }
  void OnReload() { browser_.Reload(); }
  void OnPrint();
  void OnRefreshTimer();
  void OnEnd();
  void ShowStatus(unsigned text_id) { status_.SetCaption(LoadString(text_id)); }

  void OnStart();
  void OnStartPage();
  bool Dial();
  LRESULT OnCallProgress(WPARAM state, LPARAM error);
  LRESULT OnCallResult(WPARAM is_up, LPARAM);
  void HangUp();

  bool BeforeNavigate(std::string& address) override;
  bool WantsFile(const std::string& address) override { return !settings_.HelperOf(address).empty(); }
  void OnStatus(CWebster::Status status) override;
  void OnPageShown() override;
  void OnFileSaved(const std::string& address, const std::string& path) override;
  void OnFetched(const std::string& path) override;

  void OnLaunch();
  void EndLaunch();
  void RunHelper(const std::string& command, const std::string& file);
  void OnHelperEnded();
  void StartUnreal(std::string address);
  void OnUnrealEnded();
  void Download(const std::string& address);
  void SetRefreshTimer();

  LaunchSettings settings_;
  // The games client ends this program once it has the line back, so the line outlives all that needs tidying up.
  const std::unique_ptr<outside::GameLine> line_;
  HRASCONN call_ = 0;  // only one that this program has made

  CWebster browser_{*this};
  CTSText title_, status_;
  CTSBitmapButton back_{"Back"}, forward_{"Forward"}, print_{"Print"}, reload_{"Refresh"};
  CTSEditBox address_box_;
  CTSButton launch_, end_;
  std::string typed_address_;

  bool game_running_ = false;   // a launch or Unreal is under way
  bool launches_page_ = false;  // the launch ends when its page has loaded
  std::list<ProcessWatch> helpers_;
  std::optional<ProcessWatch> unreal_;
};

}  // namespace games
