// The main window: buttons, the dashboard and the log. It drives the program's timers, serves the network's events,
// and hears from the other programs.
#pragma once

#include <string>

#include "duvariv/shell/frame/main_view.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/status_bar.h"
#include "uikit/bars/button_bar.h"

namespace duvariv {

// A second start of the program broadcasts this, and ends.
inline constexpr char kFocusMessage[] = "LarkmoorDuvarivFocus";

class MainFrame : public CFrameWnd {
 public:
  MainFrame();
  ~MainFrame() override;

  [[nodiscard]] bool Open();
  void RestoreWindow();  // Also brings it to the front.
  void RefreshDashboard();
  // In another window, such as a telnet session. A warning that nobody has asked for waits until the user pauses, since
  // a modal box takes the keyboard. The games client's pager needs no wait: it isn't modal, and opens without the
  // keyboard. LARKMOOR's question about changes in a mailbox waits until the user comes back to that.
  bool IsUserTyping() const;
  const MainView& dashboard() const { return dashboard_; }
  // What another program, or the command line, wants done. False when it means nothing here.
  bool HandleRequest(const std::string& request);

  const MessageMap& Messages() override;
  bool PreCreateWindow(CREATESTRUCT& window) override;

 private:
  void OnTimer(UINT timer);
  void OnClose();
  void OnDestroy();
  void OnEndSession(WPARAM is_ending, LPARAM);
  void OnInitMenuPopup(HMENU menu, UINT position, bool system);
  void OnNetworkWork();
  void OnStarted();
  void OnLineDropped();
  void OnSignUpEnded(WPARAM outcome, LPARAM);
  void OnIdleAnswer(WPARAM disconnects, LPARAM);
  void OnWindowBusy(WPARAM is_busy, LPARAM);

  void OnFocusRequest(WPARAM, LPARAM);
  void OnInterApp(WPARAM notice, LPARAM datum);
  LRESULT OnKicker(WPARAM number, LPARAM);
  void OnConnectRequest(WPARAM, LPARAM);
  void OnDialModuleState(WPARAM state, LPARAM);
  void OnAutodial(WPARAM entry, LPARAM);

  // ---- main_frame_commands.cpp
  void OnExit() { PostMessage(WM_CLOSE); }
  void OnToggleOnline();
  void OnUpdateToggleOnline(CCmdUI& ui);
  void OnCollectMail();
  void OnSendMail();
  void OnFetchNews();
  void OnCheckTime();
  void OnStopTransfers();
  void OnUpdateStopTransfers(CCmdUI& ui);
  void OnUpdateWithFiles(CCmdUI& ui);
  void OnFileCommand(UINT command);
  void OnTool(UINT command);
  void OnSettings(UINT command);
  void OnWindowEntry(UINT command);
  void OnUpdateWindowEntry(CCmdUI& ui);
  void OnCallCosts();
  void OnGuide();
  void OnAbout();

  ButtonBar buttons_;
  MainView dashboard_;
  CStatusBar status_;
  bool is_close_waiting_ = false, is_busy_ = false;
  WPARAM waiting_sign_up_end_ = 0;
  std::string early_request_;  // A request that came while the program was still starting.
};

}  // namespace duvariv
