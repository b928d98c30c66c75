// What a player asks for in a locker room.
#include "games/client/texts.h"
#include "games/lobby/locker/locker_room_dlg.h"
#include "outside/languages/english/lobby.h"

namespace games {

// ---- Offers

// The event that ends such a request is handled like any other, and in its turn: it may be another player's, and one
// that came before it may still wait.
void CLockerRoomDlg::PostOffer(std::string operation, Calls calls) {
  PostRequest(
      std::move(operation),
      [this, calls = std::move(calls)] {
        // The calls have to come first: the event put back on the next line is the one they ended
        // with.
        calls();
        api()->PushAPIMessage();
      },
      [this](bool succeeded) {
        Focus(entry_);
        if (succeeded) CheckMessage();
      });
}

void CLockerRoomDlg::OnClickLockerrmChallenge() {
  // The second check isn't made if the first fails, and nothing is sent unless both pass.
  if (HasTimeToPlay(text::kLockerNoTimeToChallenge) &&
      IsGameInstalled(proposal_->game, text::kLockerGameMissing, text::kLockerLauncherMissing))
    PostOffer("Challenge", [this] { api()->Challenge(proposal_->id, nickname()); });
}

void CLockerRoomDlg::OnClickLockerrmRetract() {
  PostOffer("Retract", [this] { api()->Retract(proposal_->id, nickname()); });
}

void CLockerRoomDlg::Decide(const std::string& challenger, bool accepts) {
  // The request copies the nickname, since callers pass a reference into players_ or to examined_,
  // either of which may change before it runs.
  if (accepts) return PostOffer("AcceptOffer", [=, this] { api()->Accept(proposal_->id, challenger); });
  PostOffer("RejectOffer", [=, this] { api()->Reject(proposal_->id, challenger); });
}

// ---- Leaving

void CLockerRoomDlg::OnClickLockerrmWithdraw() {
  // The handle is kept in a local variable because m_hWnd can't be read once the room object is
  // gone.
  const HWND window = m_hWnd;
  const int answer = ShowMessageBox(text::kLockerWithdrawQuestion, MessageStyle::kQuestion);
  if (!IsWindow(window)) return;  // The connection may have ended meanwhile, and the room with it.
  if (answer == IDNO) return Focus(entry_);
  PostRequest("Withdraw", [this] {
    // Only the id and the new status are filled in; the other fields keep their defaults.
    CTSProposal change;
    change.id = proposal_->id;
    change.status = CTSProposal::kWithdrawn;
    api()->UpdateObj(change);
    api()->Cancel();
    OnWithdrawn();
  });
  // Leaving is posted right behind the withdrawal, without waiting to hear whether that succeeded.
  ExitLocker();
}

// The window closes even when the service has refused.
void CLockerRoomDlg::ExitLocker() {
  PostRequest(
      "ExitLocker", [this] { api()->ExitLock(); },
      [this](bool) {
        StopTimer();
        SendQuit(kLeft);
      });
}

// ---- Chat

void CLockerRoomDlg::OnOK() { SendLine(entry_.TakeLine()); }

void CLockerRoomDlg::SendLine(const std::string& line) {
  if (line.empty()) return;
  // Remembered before sending, so OnTimer can repeat even a line that was refused.
  last_line_ = line;
  PostInBackground(
      "SendMessage",
      [=, this] {
        api()->SendLockerMessage(proposal_->id, nickname(), line);
        // The chat shows the line as the service returns it, not as it was typed.
        ProcessChatMessage();
      },
      [=, this](bool is_sent) {
        if (!is_sent) entry_.GiveBack(line);
      });
}

void CLockerRoomDlg::OnTimer(UINT timer) {
  const std::string lines[] = {"{F5}", "{F6}", "{F7}", last_line_};
  // Taking the request also clears it, so it is sent only once. Request 2 sends lines[1], "{F6}",
  // which AddChatLine finds at position 4 of its digits and shows as phrase 4 % 3 = 1, the second
  // one. An empty last_line_ is dropped by SendLine.
  const int request = std::exchange(state().pending_locker_request, 0);
  if (timer_id() && InRange(request, 1, std::ssize(lines))) SendLine(lines[request - 1]);
  LobbyDialog::OnTimer(timer);
}

// ---- Playing

void CLockerRoomDlg::OnClickLockerrmStart() {
  if (HasTimeToPlay(text::kLockerNoTimeToStart)) PostPlay(Play::kStart);
}

void CLockerRoomDlg::PostPlay(Play how) {
  PostRequest(
      "PlayGame", [=, this] { PlayGame(how); },
      [=, this](bool plays) {
        UpdateButtons();
        if (!plays) return proposal_->IsWorldGame() ? ExitLocker() : Focus(entry_);
        // Polling stays off during the game until OnQuit hears from the session.
        StopTimer();
        ClosePlayerDetails();
        DestroyChild(chained_child_);
        // SendMessage returns only after the main window has handled it, so the room's timer and
        // child windows are dealt with beforehand.
        AfxGetMainWnd()->SendMessage(kShowDialogMessage, kIdGameSession, how == Play::kJoin);
      });
}

void CLockerRoomDlg::FindGameFiles() {
  const CTSGame* game = settings().games.GetGame(proposal_->game);
  const int launcher = game ? settings().launcher_names.GetIndex(game->launcher) : -1;
  // The first reason that fits wins, and the test for a missing game has to lead because the
  // others read its fields. A game that names no launcher passes, and gets an empty command.
  const unsigned refusal = !game                                     ? text::kLockerUnknownGame
                           : !game->selected                         ? text::kLockerUnselectedGame
                           : !game->supported                        ? text::kLockerUnsupportedGame
                           : launcher < 0 && !game->launcher.empty() ? text::kLockerNoLauncher
                                                                     : 0u;
  if (refusal) {
    ShowMessageBox(ClientText(refusal, proposal_->game));
    // Throwing ends PlayGame before the service is told anything, and PostPlay then returns to the
    // entry or, for a world game, leaves the room.
    ThrowFailException();
  }
  game_path_ = game->path;
  launcher_ = launcher < 0 ? "" : settings().launcher_commands[launcher];
}

void CLockerRoomDlg::PlayGame(Play how) {
  FindGameFiles();
  // Only the player who pressed Start starts the game; those who follow the start event go
  // straight to PlayGame below.
  if (how == Play::kStart) {
    api()->LogEvent(this, "tsStart game");
    api()->StartGame();
  }
  proposal_->status = CTSProposal::kRunning;
  api()->LogEvent(this, how == Play::kJoin ? "tsJoin game" : "tsPlay game");
  how == Play::kJoin ? api()->JoinGame(proposal_->type) : api()->PlayGame(proposal_->type);
}

}  // namespace games
