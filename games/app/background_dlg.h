// The main window. It owns the other windows, and decides what follows when one of them reports that it has closed:
//
//   user selection -> channel selector -> connecting -> login, or a new user's details -> terms -> module check
//     -> game registration -> news -> notice board <-> locker room <-> game
//                                          ^-> chat area <-> chat room
//
// Quit closes the open windows one after the other, and then disconnects, which leads back to the channel selector.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "games/client/dialogs/ts_dialog.h"
#include "outside/skin/controls/animated_button.h"
#include "outside/skin/controls/status.h"
#include "outside/skin/controls/toolbar.h"

namespace games {

class CAboutDlg;
class CChannelInfoDlg;
class CClientApp;
class CContextHelp;
class CConnectingDlg;
class CHandleModules;
class CLockerRoomDlg;
class CNewsDlg;
class CNoticeBoardDlg;
class cPagerDlg;
class CQuormailDlg;

class CBackgroundDlg : public CTSDialog {
 public:
  enum : unsigned {
    kNewsButton = 1089,
    kHelpButton = 1090,
    kCompetitionsButton = 1091,
    kQuitButton = 1092,
    kOffersButton = 1094,
    kMaximiseButton = 1097,
    kMinimiseButton = 1098,
    kStatusControl = 1099,
    kToolbar = 1106,
    kCancelGameButton = 1143,
  };

  explicit CBackgroundDlg(CClientApp& app);
  ~CBackgroundDlg() override;

  [[nodiscard]] bool Start();  // shows the window with its first panel

  const MessageMap& Messages() override;
  bool LetsPlayerGoOn(HWND control) const override;
  void PaintBackground(HDC dc) override;

 private:
  // A page for the news window.
  struct Page {
    CTSDIALOG_ID id;
    std::string name;
    unsigned title;
    bool lock = true;  // it needs the connection
    LPARAM closing_code = 1;
  };
  static constexpr UINT kRegisterGamesRequest = kFirstRequestMessage;

  // ---- The window itself (background_dlg.cpp)

  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnTimer(UINT);
  void ShowFirstPanel();
  bool PreselectUser(const std::string& user, const std::string& channel);
  void Arrange();
  void PlaceControls();
  void ToggleSize();
  void FocusPanel();
  bool IsOpenOverThis(HWND window) const;
  void NoteTyping();
  bool ReturnToTyping();
  static void TypeOn();
  void OnMinimise();
  int OnMouseActivate(HWND, UINT, UINT);
  bool IsInBand(POINT client) const;
  int OnNcHitTest(POINT screen);
  void OnLButtonDblClk(UINT, POINT point);
  void OnSetFocus(HWND);
  void OnClose();
  void OnDestroy();
  LRESULT OnUpdateAccess(WPARAM on, LPARAM);
  void UpdateAccess(bool on = true);
  LRESULT OnEnableQuit(WPARAM on, LPARAM);
  void SetQuitButton(std::string_view name, unsigned tip);
  LRESULT OnStatus(WPARAM request, LPARAM value);
  void SwitchOffLights();
  void UpdateQuotaDisplay();
  void BookMinutes();

  // ---- Buttons and the windows that they open (background_dlg_tools.cpp)

  void OnPageButton(UINT id);
  void OnWhatsOn();
  void ShowOnlinePage(const Page& page, std::string_view log_name);
  void ShowNews(const Page& page);
  void CloseNews();
  void OnSetup();
  void OpenSetupHub(CTSDIALOG_ID page);
  void HoldForSetupHub();
  void OnClubs();
  void CloseClubs();
  void OnFriends();
  void OnAbout();
  void OnMail();
  void OnPager();
  bool RequireLogin(unsigned refusal);
  void ShowMail(const std::string& query);
  LRESULT OnPagerMessage(WPARAM message, LPARAM);
  LRESULT OnShowDialog(WPARAM id, LPARAM datum);
  void ShowHelpPage(LPARAM page);
  void ShowMailTo(std::string target);
  void ShowPagerTo(std::string_view target);

  // ---- What follows when a window has closed (background_dlg_reports.cpp)

  LRESULT OnQuit(WPARAM id, LPARAM code);
  void OnQuitRequest();
  void OnUserChosen(LPARAM code);
  void OnChannelChosen(LPARAM code);
  void OnSetupClosed(LPARAM code);
  void OnChatRoomClosed(LPARAM code);
  void OnChatAreaClosed(LPARAM code);
  void OnNoticeBoardClosed(LPARAM code);
  void OnLockerRoomClosed(LPARAM code);
  void OnGameOver(LPARAM code);
  void OnToolClosed(CTSDIALOG_ID id);
  bool StartCardRegistration();

  // ---- From connecting to disconnecting (background_dlg_session.cpp)

  void Connect();
  void OnConnectEnded(LPARAM code);
  void ShowNewUserDetails();
  void OnNewUserDetailsClosed(LPARAM code);
  void AutoLogin(bool forget_password);
  void OnLoginClosed(LPARAM code);
  void ShowTermsAndConditions();
  void OnTermsClosed(LPARAM code);
  LRESULT OnModuleVersions(WPARAM code, LPARAM);
  void OnModuleHandlerClosed(LPARAM code);
  void RegisterGames();
  void RegisterWithServer();
  void EnterLobby();
  void ShowLockerRoom(LPARAM proposal);
  void StartGameSession(bool join);
  void CancelGame();
  void OnQuitButton();
  void OnCallBackClosed(LPARAM code);
  void QuitOpenWindows();
  void Disconnect();
  void OnDisconnected();

  // ---- Helpers

  void ShowPanel(CTSDialog* panel);  // replaces the main panel by this new dialog
  void ShowUserSelection();
  void ShowChannelSelector();
  void Activate(CTSDialog* dialog);  // makes it current, and shows it with the focus once no page is on view
  static void PostQuit(const CTSDialog* dialog, WPARAM id = 0, LPARAM code = 0);
  bool Is(CTSSTATE_STATE wanted) const { return state().GetState() == wanted; }
  void Log(std::string_view event);
  void LogFailure(std::string_view error);
  template <class Panel>
  Panel& Made(std::unique_ptr<Panel>& panel) {
    if (!panel) (panel = std::make_unique<Panel>(this))->Create();
    return *panel;
  }
  // The member is set before the window is made, since the window may report while it starts.
  template <class Dialog>
  void Open(Dialog*& member, std::type_identity_t<Dialog>* dialog) {
    member = dialog;
    if (!dialog->Create()) member = nullptr;
  }

  CClientApp& client_;
  std::optional<RECT> normal_place_;  // where the user left the window before it shrank or was maximised
  std::vector<HWND> typed_in_;        // what was in use when a game or a page covered the panel, the last one first
  int booked_minutes_ = 0;            // of this connection, already added to the used quota

  CTSAnimatedButton news_button_{"News"}, help_button_{"Help"}, offers_button_{"Offers"};
  CTSAnimatedButton competitions_button_{"Competitions"}, quit_button_{"Quit"};
  CTSBitmapButton maximise_{"Maximise"}, minimise_{"Minimise"};
  CTSConnectionStatus status_;
  CTSToolbar toolbar_;
  CTSButton cancel_game_;

  // Panels are made once, and shown and hidden. The first four exist from the start.
  std::unique_ptr<CConnectingDlg> progress_;
  std::unique_ptr<cPagerDlg> pager_;
  std::unique_ptr<CNewsDlg> news_;
  std::unique_ptr<CNoticeBoardDlg> board_;
  std::unique_ptr<CQuormailDlg> mail_;
  std::unique_ptr<CAboutDlg> about_;
  std::unique_ptr<CContextHelp> context_help_;
  std::unique_ptr<CChannelInfoDlg> channel_info_;
  std::unique_ptr<CHandleModules> module_handler_;  // only during the check

  // The others delete themselves with their windows; null while they are closed.
  CTSDialog* main_panel_ = nullptr;  // the user selection, the channel selector, a new user's details or the chat area
  CTSDialog *setup_hub_ = nullptr, *debug_ = nullptr, *directory_ = nullptr, *clubs_ = nullptr;
  CTSDialog *login_ = nullptr, *chat_room_ = nullptr, *game_session_ = nullptr;
  CTSDialog *call_back_ = nullptr, *disconnect_ = nullptr;
  CLockerRoomDlg* locker_room_ = nullptr;
};

}  // namespace games
