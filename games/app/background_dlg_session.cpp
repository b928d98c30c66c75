// A connection from its start to its end.
//
// From Connect on, one outstanding call is counted, which keeps Quit disabled. It is released when the login window
// asks for the user's time, and at the latest in the lobby or after disconnecting.
#include "games/app/background_dlg.h"
#include "games/app/client_app.h"
#include "games/app/session/connection_setup.h"
#include "games/app/session/game_registration.h"
#include "games/app/session/login_check.h"
#include "games/app/windows.h"
#include "games/client/api/api_lock.h"
#include "games/client/api/client_api.h"
#include "games/client/texts.h"
#include "outside/languages/english/app.h"

namespace games {

// ---- Connecting

void CBackgroundDlg::Connect() {
  if (!Is(CTSSTATE_STATE::kOffline)) return;  // a second click came before the first was served
  const bool serial = app().selected_protocol == kSerialProtocol;
  // An empty text from CheckModem means no fault. Other protocols have no modem to check and skip
  // the call.
  if (const std::string fault = serial ? CheckModem(settings()) : ""; !fault.empty()) {
    ShowMessageBox(fault, MessageStyle::kNotice);
    // After a fault the user needs a panel to go on from, so one is shown if none is open.
    if (!main_panel_) ShowChannelSelector();
    return;
  }
  // Set before the request is posted, so that a further call of Connect stops at its first line.
  state().SetState(CTSSTATE_STATE::kConnecting);
  UpdateAccess();
  EnableQuit(QuitCount::kHold);
  DestroyChild(main_panel_);
  progress_->ShowProgress(serial ? text::kDialling : text::kConnecting, CConnectingDlg::Cancel::kOffered);
  // Posted and not called, so Connect returns to the message loop first. The outcome comes back
  // later through OnQuit to OnConnectEnded.
  progress_->PostMessage(CConnectingDlg::kConnectRequest);
}

// Three outcomes: a failure with the line already up needs a full Disconnect; no connection at all
// needs only the state, the panel and the hold put back; anything else goes on towards the login.
void CBackgroundDlg::OnConnectEnded(LPARAM code) {
  if (code == CConnectingDlg::kFailedOnline) return Disconnect();
  if (code == CConnectingDlg::kNotConnected) {
    state().SetState(CTSSTATE_STATE::kOffline);
    progress_->HideDialog();
    settings().channels.empty() ? ShowUserSelection() : ShowChannelSelector();
    UpdateAccess();
    return EnableQuit(QuitCount::kRelease);
  }
  if (settings().channels.empty())
    SetQuitButton("Disconnect", text::kDisconnectTip);
  else
    SetQuitButton("Channels", text::kBackToChannelsTip);
  UpdateQuotaDisplay();  // the server's clock may have begun a new day or week
  ReadTessarilGames(settings().games);
  // A new user fills in the details first, and AutoLogin follows from OnNewUserDetailsClosed.
  state().new_user ? ShowNewUserDetails() : AutoLogin(false);
}

// ---- Logging in

void CBackgroundDlg::ShowNewUserDetails() {
  progress_->HideDialog();
  UpdateAccess(false);
  ShowPanel(new CYourDetsDlg(this, true));
}

// After a cancel new_user stays set, which makes OnDisconnected show the user selection even when
// there are channels.
void CBackgroundDlg::OnNewUserDetailsClosed(LPARAM cancelled) {
  if (!main_panel_) return;
  DestroyChild(main_panel_);
  if (cancelled) {
    Log("Disconnecting after YourDetails");
    return Disconnect();
  }
  // Cleared before the login, or OnLoginClosed would ask for the details once more.
  state().new_user = false;
  AutoLogin(true);
}

// Tries the password stored for the nickname and opens the login window if there is none or it is
// refused. With forget_password the stored password is wiped but still used this once.
void CBackgroundDlg::AutoLogin(bool forget_password) {
  progress_->ShowProgress(text::kLoggingIn);
  const int user = settings().user_names.GetIndex(state().nickname);
  // A negative index means the nickname is not in the list. The password is a copy, so clearing
  // the stored one below does not touch it.
  const std::string password = user < 0 ? "" : settings().user_passwords[std::size_t(user)];
  if (user >= 0 && forget_password) {
    settings().user_passwords[std::size_t(user)].clear();
    if (!settings().Save()) ShowMessageBox(text::kNewUserNotSaved);
  }
  if (!password.empty()) {
    const LoginResult result = CheckLogin(app(), state().nickname, password);
    if (result.logged_in) {
      // A failed save is only logged; the login itself stands.
      if (!settings().Save()) LogFailure("Failed updating client ID in registry");
      return ShowTermsAndConditions();
    }
    if (!result.message.empty()) ShowMessageBox(result.message, MessageStyle::kNotice);
  }
  EnableQuit(QuitCount::kRelease);
  progress_->HideDialog();
  // The second argument is true if a stored password was tried and did not get the user in.
  Open(login_, new CLoginDlg(this, !password.empty()));
  Activate(login_);
}

void CBackgroundDlg::OnLoginClosed(LPARAM code) {
  if (!login_) return;
  DestroyChild(login_);
  if (code == CLoginDlg::kGivenUp) {
    Log("Disconnecting after Login");
    return Disconnect();
  }
  // Balances the release in AutoLogin: the user is done, and the program works on by itself again.
  EnableQuit(QuitCount::kHold);
  // If the login window has left new_user set, the details come first and lead back to AutoLogin.
  state().new_user ? ShowNewUserDetails() : ShowTermsAndConditions();
}

// ---- From the login to the lobby

void CBackgroundDlg::ShowTermsAndConditions() {
  operation_ = "ShowTermsAndConditions";
  progress_->HideDialog();
  // One news window serves the pages, and ShowNews refuses a second one. The terms could then not
  // be put to the user, so the login cannot go on.
  if (news_->IsOnView()) {
    Log("Disconnecting after finding News already shown on Login");
    return Disconnect();
  }
  SetCurrentDialog(nullptr);
  const PageNames& pages = settings().pages;
  ShowNews({kIdTerms, settings().billing == kBillingCard ? pages.card_terms : pages.terms, text::kTermsPageTitle});
}

void CBackgroundDlg::OnTermsClosed(LPARAM accepted) {
  if (!news_->IsOnView()) return;
  news_->Hide();
  if (!accepted) {
    Log("Disconnecting after TANC rejected");
    return Disconnect();
  }
  progress_->ShowProgress(text::kCheckingModules);
  // The work goes on in OnModuleVersions, which gets its progress as codes.
  LoadVersionModule(Made(module_handler_));
}

// Messages that arrive after the handler has been dropped are ignored. Ready modules lead to
// registering the games, failed ones to disconnecting, and those still to be checked bring up the
// handler's window.
LRESULT CBackgroundDlg::OnModuleVersions(WPARAM code, LPARAM) {
  if (!module_handler_) return 0;
  if (code == kModulesFailed) {
    // 0 stands for no restart, so this only drops the handler and disconnects.
    OnModuleHandlerClosed(0);
  } else if (code == kModulesReady) {
    module_handler_.reset();
    if (!settings().ReadGames()) ShowMessageBox(text::kGamesNotReloaded);
    progress_->ShowProgress(text::kRegisteringGames);
    // Posted, so that this handler returns before RegisterGames begins its long work.
    PostMessage(kRegisterGamesRequest);
  } else if (code == kModulesToCheck) {
    module_handler_->ShowDialog(kIdModuleVersions);
    CheckVersions(*module_handler_);
  }
  return 0;
}

// Only the value 1 asks for a restart. The flag then travels on: OnDisconnected sees it and calls
// OnQuitButton, and CClientApp::ExitInstance starts the program again.
void CBackgroundDlg::OnModuleHandlerClosed(LPARAM restart) {
  module_handler_.reset();
  if (restart == 1) state().restart_on_exit = true;
  Disconnect();
}

void CBackgroundDlg::RegisterGames() {
  operation_ = "RegisterGames";
  // The lock lives in this block, so it is gone before either Disconnect or the way into the
  // lobby. Failures inside arrive as exceptions and end the session.
  try {
    CTSApiLock lock(api(), this);
    // If the lock is not granted, the method leaves with nothing registered and nothing shown.
    if (!lock.Lock(kRegisterGamesRequest)) return;
    RegisterWithServer();
  } catch (const CTSException&) {
    return Disconnect();
  }
  progress_->HideDialog();
  SetCurrentDialog(nullptr);
  if (settings().HasOption(kOptionSkipNews) || client_.HasArgument("/nn"))
    EnterLobby();
  else
    ShowNews({.id = kIdNews, .name = settings().pages.news, .title = text::kNewsPageTitle, .closing_code = 0});
}

// Throws to give up, which RegisterGames turns into a disconnection. A failed save or single
// refused games are shown to the user and do not stop the login.
void CBackgroundDlg::RegisterWithServer() {
  settings().last_user = state().nickname;
  if (!settings().Save()) ShowMessageBox(text::kLastUserNotSaved);
  Log("Registering games");
  // Channels exist but none is current, so there would be no games to register.
  if (!settings().channels.empty() && !settings().GetChannel()) {
    ShowMessageBox(text::kNoChannelGames);
    ThrowFailException();
  }
  const CTSStringArray refused = RegisterSelectedGames(
      app(), [&](const std::string& game) { progress_->SetStep(ClientText(text::kRegisteringGame, game)); });
  // A broken link has been reported already, and is no refusal of the games.
  if (api()->CheckConnection() != ts_error::kOk && !refused.empty()) ThrowFailException();
  if (!refused.empty()) ShowListBox(LoadLangString(text::kGamesRefused), refused);
  Log("Downloading system variables");
  progress_->SetStep(LoadLangString(text::kDownloadingCapabilities));
  ReadServerCapabilities(app());
}

void CBackgroundDlg::EnterLobby() {
  news_->Hide();
  if (!Is(CTSSTATE_STATE::kConnected)) return;  // a second click on the page's button
  // Neither a panel nor the board may be up yet, as the board is about to become the current
  // dialog.
  if (main_panel_ || board_->IsOnView()) {
    LogFailure("Applet already loaded, can't load noticeboard");
    return Disconnect();
  }
  // Leaving kConnected is what makes the check above stop a second call.
  state().SetState(CTSSTATE_STATE::kLoggedIn);
  EnableQuit(QuitCount::kReset);
  UpdateAccess();
  SetCurrentDialog(board_.get());
  board_->Show(CNoticeBoardDlg::ShowType::kDiaryIfAny);
}

// ---- Games

// The notice board stays on view meanwhile; only its window is hidden.
void CBackgroundDlg::ShowLockerRoom(LPARAM proposal) {
  // The parameter is the address of a shared_ptr held by the sender. It must stay valid until it
  // has been read here, so the message has to be sent, not posted.
  if (!board_->IsOnView() || locker_room_) return;
  Open(locker_room_,
       new CLockerRoomDlg(this, *reinterpret_cast<const std::shared_ptr<CTSProposal>*>(proposal), board_->dialog_id()));
  board_->ShowWindow(SW_HIDE);
  Activate(locker_room_);
}

// Clears the screen for the game and hides the locker room. What is merely hidden here comes back
// in OnGameOver; the news page, clubs and directory are closed for good.
void CBackgroundDlg::StartGameSession(bool join) {
  if (!locker_room_ || game_session_) return;
  // These three are made on first use and may still be null, unlike the pager.
  if (mail_) mail_->Hide();
  if (about_) about_->Hide();
  if (context_help_) context_help_->Hide();
  CloseNews();
  CloseClubs();  // They would cover the cancel button.
  DestroyChild(directory_);
  // Comes after CloseNews and CloseClubs, since both return to the place noted earlier.
  NoteTyping();
  // Until the game gives the line back.
  if (pager_->IsOnView()) pager_->ShowWindow(SW_HIDE);
  if (setup_hub_) setup_hub_->ShowWindow(SW_HIDE);
  UpdateAccess(false);
  EnableQuit(QuitCount::kHold);
  cancel_game_.SetEnabled(true);
  SwitchOffLights();  // the offers have led to this game
  const CTSProposal& proposal = locker_room_->proposal();
  // Filled from the locker room, the settings and the player. The join flag comes from the sender
  // of the kIdGameSession request.
  const GameLaunch launch{.game_path = locker_room_->game_path(),
                          .launch_template = locker_room_->launcher(),
                          .port_name = settings().modem.port_name,
                          .proposer = proposal.proposer,
                          .nickname = state().nickname,
                          .players = locker_room_->taken(),
                          .connect_speed = state().connect_speed,
                          .player_id = app().player.id,
                          .proposer_id = locker_room_->proposer_id(),
                          .join = join,
                          .world_game = proposal.IsWorldGame(),
                          .parameters = locker_room_->parameters()};
  // Hidden and not destroyed, because OnGameOver returns to it and sends it the result.
  locker_room_->ShowWindow(SW_HIDE);
  Open(game_session_, new CGameSessionDlg(this, proposal, launch));
}

// The message box handles messages while it waits, so the game can end behind the question. That
// is why the state is tested again after the answer.
void CBackgroundDlg::CancelGame() {
  if (!Is(CTSSTATE_STATE::kInGame) || ShowMessageBox(text::kAskCancelGame, MessageStyle::kQuestion) == IDNO) return;
  if (!Is(CTSSTATE_STATE::kInGame)) return;  // it has ended meanwhile
  if (!IsWindowValid(game_session_)) {
    ShowMessageBox(text::kGameNotCancelled);
    return;
  }
  // One request is enough; StartGameSession enables the button again for the next game.
  cancel_game_.SetEnabled(false);
  game_session_->PostMessage(CGameSessionDlg::kCancelGameMessage);
}

// ---- Leaving

void CBackgroundDlg::OnQuitButton() {
  if (call_back_) return;
  if (!state().IsOnline()) CloseNews();
  // The offer needs all four: the user is in the lobby, has a call-back number and a CHAP
  // password, and has not switched the offer off. During the login the state is not yet kLoggedIn,
  // so Quit acts directly.
  const bool offer_call_back = Is(CTSSTATE_STATE::kLoggedIn) && !app().player.callback_number.empty() &&
                               !settings().GetChapPassword().empty() && !settings().HasOption(kOptionNoCallBack);
  if (!offer_call_back) return QuitOpenWindows();
  EnableWindow(false);
  Open(call_back_, new CCallBackDlg(this));
}

void CBackgroundDlg::OnCallBackClosed(LPARAM code) {
  if (!call_back_) return;
  // Must come before the child is destroyed: Windows cannot activate a disabled owner and would
  // bring another program to the front.
  EnableWindow();
  DestroyChild(call_back_);
  // With another code, such as kStay, the window closes and the session goes on.
  if (code == CCallBackDlg::kGoOn) QuitOpenWindows();
}

// The board gets the quit first if it is on view, then the panel, and this window only if neither
// is there.
void CBackgroundDlg::QuitOpenWindows() {
  if (board_->IsOnView())
    PostQuit(board_.get());
  else
    PostQuit(main_panel_ ? main_panel_ : this);
}

// Ends the session in two halves. This one closes what depends on the connection and opens the
// window that takes the line down; when that reports, OnDisconnected prepares for the next
// connection. A call while offline or already disconnecting is only logged.
void CBackgroundDlg::Disconnect() {
  operation_ = "Disconnect";
  if (!state().IsOnline()) return LogFailure("not connected");
  if (disconnect_) return LogFailure("already disconnecting");
  SwitchOffLights();
  BookMinutes();
  // Leftovers are cleared and counted for the log; they do not hold up the disconnection.
  if (const unsigned count = api()->ResetBrowsers()) LogFailure(std::to_string(count) + " unfreed browsers");
  if (const unsigned count = api()->ResetMessageQueue()) LogFailure(std::to_string(count) + " unused API messages");

  news_->Hide();
  if (mail_) mail_->Hide();
  pager_->EndSession();
  board_->Hide();
  progress_->HideDialog();
  // Closes the call-back offer as if the user had stayed: this window is enabled again, but no
  // quit is passed on.
  OnCallBackClosed(CCallBackDlg::kStay);
  DestroyChild(locker_room_);
  // setup_hub_ is not among them: it may stay open when the line is lost, and OnDisconnected deals
  // with it.
  for (CTSDialog** dialog : {&directory_, &clubs_, &chat_room_, &main_panel_, &login_}) DestroyChild(*dialog);

  state().SetState(CTSSTATE_STATE::kOffline);
  UpdateAccess(false);
  EnableQuit(QuitCount::kHold);
  Open(disconnect_, new CDisconnectDlg(this));
  SetCurrentDialog(disconnect_);
}

void CBackgroundDlg::OnDisconnected() {
  DestroyChild(disconnect_);
  status_.RestartConnectionClock();
  booked_minutes_ = 0;
  UpdateQuotaDisplay();
  EnableQuit(QuitCount::kReset);
  UpdateAccess(!setup_hub_);
  // The exchange stands first so that new_user is cleared whether there are channels or not. A
  // user whose registration broke off starts again at the user selection.
  if (std::exchange(state().new_user, false) || settings().channels.empty())
    ShowUserSelection();
  else
    ShowChannelSelector();
  if (setup_hub_) {  // The line was lost while it was open.
    // The reset above also dropped the hub's hold on Quit, and the panel just shown is still
    // enabled. This puts both right, so it must follow them.
    HoldForSetupHub();
    if (setup_hub_->IsWindowEnabled()) {
      setup_hub_->SetFocus();
      TypeOn();
    }
  }
  if (state().restart_on_exit) OnQuitButton();
}

}  // namespace games
