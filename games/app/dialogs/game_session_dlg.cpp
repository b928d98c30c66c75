/*
 * Runs one game. PlayGame hands over the line through the API, starts the process and sets a watch
 * on it. The watch reports back with kGameOverMessage, which OnGameOver turns into the request for
 * EndGame; that ends the process, takes the line back, saves the result and quits. If the start
 * fails, PlayGame takes the line back itself and quits without EndGame.
 */
#include "games/app/dialogs/game_session_dlg.h"

#include "games/app/dialogs/connecting_dlg.h"
#include "games/client/api/client_api.h"
#include "outside/languages/english/app.h"
#include "outside/skin/pictures.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/program_search.h"

namespace games {
namespace {

enum : UINT {
  kPlayRequest = kFirstRequestMessage,
  kEndRequest,
  kGameOverMessage,  // from the watch's thread
};

// A launcher that ends without an error may have left the game running.
bool HasFailed(HANDLE process) {
  DWORD code = 0;
  // An exit code of 1 counts as failed. A code of 0, STILL_ACTIVE or a code that cannot be read
  // does not.
  return GetExitCodeProcess(process, &code) && code != 0 && code != STILL_ACTIVE;
}

}  // namespace

CGameSessionDlg::~CGameSessionDlg() {
  // The watch holds a function that reads the process handle, so it has to stop before the handle
  // is closed.
  watch_.Stop();
  if (process_) CloseHandle(process_);
}

const MessageMap& CGameSessionDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  On(kPlayRequest, &CGameSessionDlg::PlayGame),
                                  On(kEndRequest, &CGameSessionDlg::EndGame),
                                  On(kGameOverMessage, &CGameSessionDlg::OnGameOver),
                                  On(kCancelGameMessage, &CGameSessionDlg::OnCancelGame),
                              }};
  return map;
}

skin::Form CGameSessionDlg::Layout() {
  game_.SetCaption(proposal_.game);
  game_.SetForeColor(skin::color::kAccent);
  return WaitingForm(picture::kSkinRocket, {skin::Put(heading_, 0, text::kGameStarting), game_, status_,
                                            skin::Put(wait_, 0, text::kPleaseWait)});
}

bool CGameSessionDlg::OnInitDialog() {
  InitDialog();
  PostEvent(kPlayRequest);
  return true;
}

// The steps block the thread for seconds, so everything is painted first.
void CGameSessionDlg::SetStatus(unsigned text_id) {
  status_.SetCaption(LoadLangString(text_id));
  RedrawWindow(GetParent(), nullptr, RDW_ALLCHILDREN | RDW_UPDATENOW);
}

LRESULT CGameSessionDlg::PlayGame(WPARAM, LPARAM) {
  const auto play = [&] {
    try {
      SetStatus(text::kProcessingParameters);
      const std::vector<std::string> arguments = launch_.Arguments();
      SetStatus(UsesRouter() ? text::kConnectingToRouter : text::kSuspendingComms);
      api()->StartPlay(proposal_.play_value, UsesRouter());
      StartProcess(arguments);
      // Comes after StartProcess, so a start that throws leaves the state and the main window's
      // indicator as they were.
      SetGameRunning(true);
    } catch (const CTSGameException&) {
      // The process exists here if only the watch failed to start. It must not run on while the
      // line is taken back.
      if (process_) TerminateProcess(process_);
      SendQuit(TakeLineBack() ? kBackInLobby : kLineLost);
    } catch (const CTSException&) {
      // The result is ignored, because this path ends with kLineLost either way.
      TakeLineBack();
      SendQuit(kLineLost);
    }
  };
  return Request("PlayGame", play, WhenHeld::kGoOn);
}

// The other player may start the game while this one types in another program.
static std::vector<std::string> WithoutKeyboard(std::vector<std::string> arguments) {
  // A program that is not found is left unwrapped. Otherwise env itself would start, and the null
  // check on process_ would miss the failure.
  const std::string program = arguments.empty() ? "" : FindProgram(arguments[0]);
  if (program.empty()) return arguments;
  arguments[0] = program;
  // The arguments {"game", "5"} become env, the variable, the program found and "5". By desktop
  // convention, a startup time of 0 asks that the new window not take the focus.
  arguments.insert(arguments.begin(), {"env", "DESKTOP_STARTUP_ID=tessaril_TIME0"});
  return arguments;
}

void CGameSessionDlg::StartProcess(const std::vector<std::string>& arguments) {
  SetStatus(text::kProcessingPath);
  const std::string folder = launch_.Folder();
  std::string line;
  for (const std::string& argument : arguments) line += " " + argument;
  api()->LogEvent(this, "Start game path: " + (folder.empty() ? "none" : folder));
  api()->LogEvent(this, "Start game line:" + line);
  SetStatus(text::kCreatingProcess);
  // Handing over the line has taken seconds. The report that the player has gone elsewhere meanwhile may still wait.
  MSG message;
  // Nothing is removed from the queue. The call only lets waiting reports in, so that
  // GetActiveWindow below gives an up-to-date answer.
  PeekMessage(&message, 0, WM_PAINT, WM_PAINT, PM_NOREMOVE);
  process_ = CreateProcess(GetActiveWindow() ? arguments : WithoutKeyboard(arguments), folder);
  if (!process_) {
    ShowMessageBox(text::kGameNotStarted);
    ThrowGameException();
  }

  SetStatus(text::kStartingWaitThread);
  // This function and the check in game hold copies of the handles, not the dialog, so the watch's
  // thread touches none of its members.
  const auto ended = [window = m_hWnd](bool took_line) { ::PostMessage(window, kGameOverMessage, took_line); };
  const GameWatch::Game game{tsGetCommsOwner, [process = process_] { return HasFailed(process); }};
  if (!watch_.Start(game, std::chrono::seconds(state().game_start_wait), app().event_log, ended)) {
    ShowMessageBox(text::kGameNotAwaited);
    ThrowGameException();
  }
}

void CGameSessionDlg::SetGameRunning(bool running) {
  state().SetState(running ? CTSSTATE_STATE::kInGame : CTSSTATE_STATE::kLoggedIn);
  SendToMainWnd(kSetGameIndicator, running);
  ::SendMessage(parent_window(), kLayoutMessage, true);
}

LRESULT CGameSessionDlg::OnGameOver(WPARAM took_line, LPARAM) { return PostEvent(kEndRequest, took_line); }

// Nothing else would bring the main window back to its size.
LRESULT CGameSessionDlg::EndGame(WPARAM took_line, LPARAM) {
  const auto end = [&] {
    // Read before TerminateProcess, after which the exit code would no longer be the game's own.
    const bool failed = HasFailed(process_);
    TerminateProcess(process_);  // if it is still running
    heading_.SetCaption(LoadLangString(text::kGameEnding));
    SetGameRunning(false);
    SetActiveWindow(parent_window());  // Whoever has gone on to another program keeps the keyboard there.
    const bool back = TakeLineBack();
    if (back) {
      SetStatus(text::kRetrievingResult);
      api()->SaveGameResult(proposal_.id, state().nickname);
    }
    SetStatus(text::kCheckingSession);
    // A program that ended with code 1 without taking the line gives kGameNotStarted; one that
    // ended with 0, or was still running, gives kGameTookNoLine.
    if (!took_line) ShowMessageBox(failed ? text::kGameNotStarted : text::kGameTookNoLine, MessageStyle::kNotice);
    SendQuit(back ? kBackInLobby : kLineLost);
  };
  // The game has to end even while another window holds the API, hence kGoOn.
  return Request("EndGame", end, WhenHeld::kGoOn);
}

// Turns an exception into false, because PlayGame calls this inside its catch blocks, where
// another throw would skip SendQuit.
bool CGameSessionDlg::TakeLineBack() {
  SetStatus(UsesRouter() ? text::kLeavingRouter : text::kResumingComms);
  try {
    api()->EndPlay(UsesRouter());
    return true;
  } catch (const CTSException&) {
    return false;
  }
}

}  // namespace games
