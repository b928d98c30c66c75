// What follows when a window reports that it has closed.
#include "games/app/background_dlg.h"
#include "games/app/session/start_program.h"
#include "games/app/windows.h"
#include "games/client/api/client_api.h"
#include "outside/languages/english/app.h"

namespace games {

// The id says which window has closed and the code is that window's own result, so the same number
// means different things in different cases. Each handler must judge the code by its own window's
// constants. The reports may come late, after the window has gone for another reason, which is why
// many handlers first test that it is still there.
LRESULT CBackgroundDlg::OnQuit(WPARAM id, LPARAM code) {
  operation_ = "OnQuit";
  switch (id) {
    case kIdNone:
      OnQuitRequest();
      break;
    case kIdUserSetup:
      OnUserChosen(code);
      break;
    case kIdChannelSetup:
      OnChannelChosen(code);
      break;
    case kIdProgress:
      OnConnectEnded(code);
      break;
    case kIdNewUserDetails:
      OnNewUserDetailsClosed(code);
      break;
    case kIdLogin:
      OnLoginClosed(code);
      break;
    case kIdTerms:
      OnTermsClosed(code);
      break;
    case kIdModuleVersions:
      OnModuleHandlerClosed(code);
      break;
    // RegisterGames opens the news page with closing_code 0, so closing it leads on into the
    // lobby. A nonzero code just takes the page away and brings back what was under it.
    case kIdNews:
      code ? CloseNews() : EnterLobby();
      break;
    case kIdNoticeBoard:
    case kIdDiary:
      OnNoticeBoardClosed(code);
      break;
    // These windows belong to the board, so their result is handed on to it with the same id and
    // code.
    case kIdNewProposal:
    case kIdSearchOptions:
      PostQuit(board_.get(), id, code);
      break;
    case kIdChatArea:
      OnChatAreaClosed(code);
      break;
    case kIdChatRoom:
      OnChatRoomClosed(code);
      break;
    case kIdLockerRoom:
      OnLockerRoomClosed(code);
      break;
    case kIdGameSession:
      OnGameOver(code);
      break;
    case kIdSetupHub:
      OnSetupClosed(code);
      break;
    case kIdCallBack:
      OnCallBackClosed(code);
      break;
    case kIdDisconnect:
      OnDisconnected();
      break;
    default:
      OnToolClosed(CTSDIALOG_ID(id));
  }
  return 0;
}

// Cases that break run the access and focus steps at the end; those that return skip them.
// CloseNews, for one, updates the access itself.
void CBackgroundDlg::OnToolClosed(CTSDIALOG_ID id) {
  switch (id) {
    case kIdOffers:
    case kIdCompetitions:
    case kIdHelp:
    case kIdWhatsOn:
      return CloseNews();
    case kIdClubs:
      CloseClubs();
      break;
    case kIdDirectory:
      DestroyChild(directory_);
      break;
    case kIdAbout:
      about_->Hide();
      break;
    case kIdMail:
      mail_->Hide();
      break;
    case kIdPager:
      pager_->Hide();
      break;
    case kIdContextHelp:
      return context_help_->Hide();
    case kIdChannelInfo:
      // Hidden and not destroyed, so the request is still there to be read for the asker's window
      // and the answer it wants.
      channel_info_->Hide();
      ::PostMessage(channel_info_->request().asker, kQuitMessage, id, channel_info_->request().answer);
      return;
    case kIdDebug:
      // Undoes what OnAbout did when it opened the debug window: the log is switched off and the
      // API is detached from it before the window goes.
      app().event_log.EnableLogging(false);
      api()->EnableDebugging(nullptr);
      return DestroyChild(debug_);
    default:
      return DestroyChild(main_panel_);
  }
  // Access is given back only if neither the directory nor the setup hub is still open.
  UpdateAccess(!directory_ && !setup_hub_);
  // Focus is moved only when this window is active and the focus is nowhere or on the window
  // itself. A control that already has it keeps it.
  if (GetActiveWindow() == m_hWnd && (!GetFocus() || GetFocus() == m_hWnd)) OnSetFocus(0);
}

// Takes one step back per call: an open login window is asked to quit first, then an online
// session is disconnected, and only when offline with no disconnection under way is the window
// destroyed.
void CBackgroundDlg::OnQuitRequest() {
  // The user chose Quit just before. The progress window still waits for the connection, and has a button to cancel it.
  if (Is(CTSSTATE_STATE::kConnecting)) return;
  if (login_) return PostQuit(login_);
  progress_->HideDialog();
  if (state().IsOnline()) {
    Log("Disconnecting before quitting");
    return Disconnect();
  }
  // The line is still up until that window has done its work.
  if (disconnect_) return;
  if (!settings().SaveWindow()) LogFailure("Failed to save the window's size");
  DestroyWindow();
}

// ---- Before connecting

void CBackgroundDlg::OnUserChosen(LPARAM code) {
  // Without channels there is nothing to select, so the connection starts at once.
  if (code == CUserSetupDlg::kContinue) return settings().channels.empty() ? Connect() : ShowChannelSelector();
  // If the card program cannot be started, the panel stays open for another choice. Every other
  // code ends here by removing the panel and asking this window to quit.
  if (code == CUserSetupDlg::kRegisterCard && !StartCardRegistration()) return;
  DestroyChild(main_panel_);
  PostQuit(this);
}

void CBackgroundDlg::OnChannelChosen(LPARAM code) {
  if (code == CChannelSetup::kConnect) return Connect();
  if (code == CChannelSetup::kLeaveForCard) {
    DestroyChild(main_panel_);
    return PostQuit(this);
  }
  // The next panel is then chosen by OnDisconnected, once the line is down.
  if (state().IsOnline()) return Disconnect();
  EnableQuit(QuitCount::kReset);
  ShowUserSelection();
  UpdateAccess();
  // A pending restart passes straight through: the quit goes to the user selection just shown.
  if (state().restart_on_exit) OnQuitButton();
}

// Lifts what HoldForSetupHub did, the count on Quit and the disabled panel, and then decides what
// comes next: card registration, the first user selection, or word to the offline panel that the
// settings may have changed.
void CBackgroundDlg::OnSetupClosed(LPARAM register_card) {
  if (!setup_hub_) return;
  DestroyChild(setup_hub_);
  UpdateAccess();
  UpdateQuotaDisplay();
  EnableQuit(QuitCount::kRelease);
  if (main_panel_) main_panel_->EnableWindow();
  if (register_card && StartCardRegistration()) {
    // The code must fit the panel that receives it. OnChannelChosen takes kLeaveForCard as leaving
    // for good, where other codes would lead back to the user selection.
    const bool from_channels = main_panel_ && main_panel_->dialog_id() == kIdChannelSetup;
    PostQuit(main_panel_ ? main_panel_ : this, 0, from_channels ? CChannelSetup::kLeaveForCard : CChannelSetup::kLeave);
  } else if (!main_panel_ && std::exchange(state().setup_first, false)) {
    // setup_first was cleared as it was read, so closing the hub again does not repeat this on its
    // account.
    ShowUserSelection();
    if (main_panel_) main_panel_->PostMessage(CUserSetupDlg::kOfferCardMessage);
  } else if (Is(CTSSTATE_STATE::kOffline)) {
    PostQuit(main_panel_, kIdSetupHub);
  }
  FocusPanel();
}

bool CBackgroundDlg::StartCardRegistration() {
  Log("Launching credit card billing applet: " + settings().card_applet_path);
  if (StartProgram(settings().card_applet_path)) return true;
  ShowMessageBox(text::kCardProgramMissing);
  return false;
}

// ---- In the lobby

void CBackgroundDlg::OnNoticeBoardClosed(LPARAM code) {
  if (!board_->IsOnView()) return;
  if (code == CNoticeBoardDlg::kToChatArea) {
    ShowPanel(new CChatAreaDlg(this));
    return board_->Hide();
  }
  board_->Hide();
  // A locker room that is still open gets the quit first. When it reports back, OnLockerRoomClosed
  // finds the board no longer on view and disconnects.
  if (locker_room_)
    PostQuit(locker_room_);
  else
    Disconnect();
}

// The room goes before the area it was opened from. Unless the link was lost, the code picks what
// the board opens with; codes not named here give the plain board.
void CBackgroundDlg::OnChatAreaClosed(LPARAM code) {
  if (!main_panel_) return;
  DestroyChild(chat_room_);
  DestroyChild(main_panel_);
  if (code == CChatAreaDlg::kLost) return Disconnect();
  SetCurrentDialog(board_.get());
  using Type = CNoticeBoardDlg::ShowType;
  board_->Show(code == CChatAreaDlg::kToDiary         ? Type::kDiary
               : code == CChatAreaDlg::kToNewProposal ? Type::kNewProposal
                                                      : Type::kBoard);
}

void CBackgroundDlg::OnChatRoomClosed(LPARAM code) {
  if (!chat_room_) return;
  // A chat room needs the chat area beneath it to return to. Without that panel there is no way
  // back, so the session is ended.
  if (!main_panel_ || main_panel_->dialog_id() != kIdChatArea) {
    LogFailure("Chat Area not present after leaving chat room");
    return Disconnect();
  }
  switch (code) {
    case CChatRoomDlg::kToNoticeBoard:
      // The room is not destroyed here: OnChatAreaClosed does that when the area closes in its
      // turn.
      return PostQuit(main_panel_, kIdChatRoom, CChatAreaDlg::kToNoticeBoard);
    case CChatRoomDlg::kToNewProposal:
      return PostQuit(main_panel_, kIdChatRoom, CChatAreaDlg::kToNewProposal);
    case CChatRoomDlg::kToChatArea:
      // The area takes over before the room is destroyed; otherwise Windows would pick the next
      // active window itself.
      Activate(main_panel_);
      DestroyChild(chat_room_);
      return PostQuit(main_panel_, kIdChatRoom);
    default:
      // Other codes mean leaving altogether, so the quit is passed on to the windows that remain.
      DestroyChild(chat_room_);
      QuitOpenWindows();
  }
}

void CBackgroundDlg::OnLockerRoomClosed(LPARAM lost) {
  if (!locker_room_) return;
  // If the board is on view and lost is nonzero, this is false: the board is not activated, and
  // below it gets kIdNone in place of kIdLockerRoom, a request to quit and not a return.
  const bool back_to_board = board_->IsOnView() && !lost;
  if (back_to_board) Activate(board_.get());
  DestroyChild(locker_room_);
  if (board_->IsOnView())
    PostQuit(board_.get(), back_to_board ? kIdLockerRoom : kIdNone);
  else
    Disconnect();
}

// The counterpart of StartGameSession: it shows again what was hidden there, releases the hold on
// Quit and gives the toolbar back.
void CBackgroundDlg::OnGameOver(LPARAM code) {
  if (!game_session_) return;
  BookMinutes();
  DestroyChild(game_session_);
  // IsOnView still holds because StartGameSession hid just the window. Showing it without
  // activation leaves the front to the locker room.
  if (pager_->IsOnView()) pager_->ShowWindow(SW_SHOWNOACTIVATE);
  if (setup_hub_) setup_hub_->ShowWindow(SW_SHOWNOACTIVATE);
  Activate(locker_room_);
  if (ReturnToTyping()) TypeOn();
  PostQuit(locker_room_, kIdGameSession, code);
  EnableQuit(QuitCount::kRelease);
  UpdateAccess();
}

}  // namespace games
