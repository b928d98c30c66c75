/*
 * Moves the program between offline and online and keeps tools, background work, dial session and
 * line watch in step. ToggleOnline, Disconnect and OnDialFailed each try to take
 * transition_guard_, so only one change runs at a time, although dialogs and waiting boxes handle
 * messages in between. Going online runs the dial dialog, starts the watch and then the work.
 * Going offline takes these down in reverse: tools and work first, then the open connections, and
 * the line last.
 */
#include "duvariv/dial/windows/online_state.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/app/user_rights.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/windows/line_watch.h"
#include "duvariv/dial/windows/strings.h"
#include "duvariv/net/session/dispatcher.h"
#include "duvariv/net/session/session_task.h"
#include "duvariv/shell/app/online_work.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/documents/connection_doc.h"
#include "duvariv/shell/frame/main_frame.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/shell/text/unattended.h"
#include "duvariv/signup/windows/sign_up.h"
#include "platform/base/sync.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/busy_box.h"

namespace duvariv {
namespace {

using Tool = ConnectionDoc::Tool;

// Returns a list of its own, so CloseTools can close documents while it goes through it.
std::vector<ConnectionDoc*> ActiveTools(Tool tool) {
  std::vector<ConnectionDoc*> documents = IdDocument::All<ConnectionDoc>();
  std::erase_if(documents, [&](ConnectionDoc* document) { return document->tool() != tool || !document->IsActive(); });
  return documents;
}

}  // namespace

OnlineState::OnlineState(Configuration& configuration, CallLog& calls, OnlineWork& work)
    : configuration_(configuration),
      work_(work),
      session_(configuration, calls, [this](std::string_view text) { ShowLine(text); }) {
  SocketSession::SetActivityNotice([this] { NetworkActivity(); });
}

// The notice holds a pointer to this object and is set for all sockets, so it has to be withdrawn
// here.
OnlineState::~OnlineState() {
  SocketSession::SetActivityNotice(nullptr);
  if (online_mutex_) CloseHandle(online_mutex_);
}

// ---- Requests

void OnlineState::ToggleOnline(Request request) {
  // Only tries the lock. A dialog or box of the running transition may have brought the call here,
  // and waiting for that transition would never end.
  const std::unique_lock guard(transition_guard_, std::try_to_lock);
  if (!guard) {
    if (request == Request::kAutomatic && HasGivenUp()) dial_dialog_->TakeRequest("");
  } else if (!is_online_) {
    GoOnline(request);
  } else if (request == Request::kByUser) {
    GoOffline();
  }
}

// Takes the guard only after the question. If it were held meanwhile, OnDialFailed would turn away
// the news of a dropped line.
void OnlineState::Disconnect(Tools tools) {
  // The question may wait for long. Meanwhile the line can still drop, or be hung up because it is idle.
  if (!is_online_ || IsInTransition() || (tools == Tools::kAskFirst && !MayCloseTools())) return;
  const std::unique_lock guard(transition_guard_, std::try_to_lock);
  if (guard && is_online_) GoOffline();
}

// Looks at is_online_ again after the question, because the state can change while it is open. A
// toggle by the user would otherwise take down the connection that has just been made.
bool OnlineState::RequireOnline(unsigned title) {
  if (!is_online_ && !is_closing_ &&
      AlertChoiceId(0, MB_ICONEXCLAMATION, true, title, AlertRequest(text::kMustBeConnected), text::kConnectNow) ==
          kAlertFirst &&
      !is_online_)
    ToggleOnline(Request::kByUser);
  return is_online_;
}

// True means that the request was carried out here, not that the program is online. False means
// that another request is still under way or that an open dial dialog was asked instead.
bool OnlineState::OnConnectRequest(const std::string& connection) {
  std::unique_lock guard(request_guard_, std::try_to_lock);
  if (!guard) return false;
  GetMainFrame()->RestoreWindow();
  if (dial_dialog_) {
    is_request_handed_over_ = dial_dialog_->TakeRequest(connection);
    // Gives up the lock object but leaves the mutex locked. ReleaseConnectRequest unlocks it after
    // the dialog.
    if (is_request_handed_over_) guard.release();  // until the dialog ends
    return false;
  }
  // A connection without an access script doesn't become the current one; the toggle then uses the
  // one already set.
  if (!is_online_ && !AccessScriptOf(configuration_, connection).empty())
    SetCurrentConnectionName(configuration_, connection);
  ToggleOnline(Request::kAutomatic);
  return true;
}

void OnlineState::ReleaseConnectRequest() {
  if (std::exchange(is_request_handed_over_, false)) request_guard_.unlock();
}

// The flag is set before the questions, so that nothing goes online or asks for a redial while
// they are open. It stays set only if the user agreed and the line is really down; otherwise the
// program goes on as before.
bool OnlineState::OnAppClosing() {
  is_closing_ = true;
  const bool may_close = MayCloseTools();
  if (may_close && !is_online_) {
    CloseTools();
    AwaitWork();  // The user may have gone offline without waiting for it.
  }
  if (may_close) Disconnect(Tools::kCloseUnasked);
  is_closing_ = may_close && !is_online_;
  return is_closing_;
}

// The program has been told to quit, so no message loop would wait any more.
void OnlineState::OnSessionEnding(std::chrono::milliseconds most) {
  using Clock = std::chrono::steady_clock;
  // The wait is cut into short turns, so that the deadline and messages from other threads get
  // their due in between.
  constexpr std::chrono::milliseconds kTurn{50};
  is_closing_ = true;  // No question will be asked any more.
  work_.Stop();
  for (const Clock::time_point end = Clock::now() + most; work_.IsBusy() && Clock::now() < end;) {
    GetDispatcher().WaitForWork(kTurn);
    GetDispatcher().RunPending();
    MSG next;
    PeekMessage(&next, 0, 0, 0, PM_NOREMOVE);  // Serves what other threads have sent, and may wait for.
  }
}

// ---- Going online

bool OnlineState::MayGoOnline() {
  if (is_closing_ || !work_.IsOpen() || !GetUserRights().Check(kConnect, text::kNotAllowedTitle)) return false;
  configuration_.tcp_ip = TcpIpSettings::FromSystem();
  return true;
}

// A pending sign-up dials without asking, even if the user started it, and then runs alone:
// neither the usual work nor the saving of settings follows.
void OnlineState::GoOnline(Request request) {
  const bool is_automatic = request == Request::kAutomatic || configuration_.IsSignUpPending();
  if (!MayGoOnline() || !RunDialDialog(is_automatic ? DialDialog::Mode::kAutomatic : DialDialog::Mode::kAsk)) return;
  SetOnline();
  LogTimedId(text::kStartedLine);
  if (configuration_.IsSignUpPending()) return GetSignUp().StartRegProtocol();  // nothing else runs on this connection
  configuration_.settings().DeleteKey("PATHS", "", "Preset");
  StartOnlineWork();
  const Unattended unattended;
  configuration_.settings().Save();
}

void OnlineState::StartOnlineWork() {
  const BusyCursor busy;
  work_.Start();
}

void OnlineState::StopOnlineWork() {
  GetSignUp().CancelAllRegProtocols();
  work_.Stop();
}

bool OnlineState::RunDialDialog(DialDialog::Mode mode) {
  // The old watch refers to the session's controller and would report a dropped line while the
  // dialog dials or hangs up.
  watch_.reset();
  DialDialog dialog(CWnd::GetSafeOwner(), configuration_, session_, mode);
  dial_dialog_ = &dialog;
  const bool is_done = dialog.RunModal();
  // The dialog is a local object, so the pointer must not outlive its run. ShowLine and
  // OnConnectRequest would otherwise still use it.
  dial_dialog_ = nullptr;
  ReleaseConnectRequest();
  if (session_.state() != DialSession::State::kConnected || !is_done) {
    session_.End();
    UseProviderOfCurrentConnection(configuration_);
    return false;
  }
  WatchLine();
  return true;
}

void OnlineState::WatchLine() {
  // The user can cancel the waiting, but by telephone it costs, and a line that has dropped brings no answer.
  constexpr Seconds kStopDelayByModem{10}, kStopDelay{600};
  const DialSettings settings = DialSettings::Read(configuration_.settings());
  // Null for a connection without a modem. That has no line to watch, no automatic exit, and 600
  // instead of 10 seconds for delayed stops.
  DialController* controller = session_.controller();
  SessionTask::SetStopDelay(controller ? kStopDelayByModem : kStopDelay);
  exits_after_disconnect_ = controller && settings.auto_exit && !configuration_.IsSignUpPending();
  if (controller)
    watch_ = std::make_unique<LineWatch>(GetMainWindow(), *controller,
                                         configuration_.IsSignUpPending() ? 0 : settings.timeout);
}

void OnlineState::SetOnline() {
  is_online_ = true;
  // Nobody owns the mutex; that it exists is the sign. It is there before other programs are told.
  online_mutex_ = CreateMutex(false, kOnlineMutex);
  GetInterApp().Post(kOnline);
  GetMainFrame()->RefreshDashboard();
}

// ---- Going offline

void OnlineState::GoOffline() {
  // Closes an open idle prompt and keeps a new one from appearing during the waits below. The
  // watch itself stays until the line has been hung up.
  if (watch_) watch_->StopIdleWatch();
  CloseTools();
  StopOnlineWork();
  if (DialController* controller = session_.controller(); controller && controller->LineIsUp()) {
    // A server may be about to say that it has a message. Without that answer it would be sent again.
    constexpr DWORD kPatience = 10'000;
    // The unsigned difference holds even when the tick count wraps: from 0xFFFFFF00 to 0x100 it
    // gives 0x200, or 512 ms.
    AwaitConnections(
        [start = GetTickCount()] { return SocketSession::CountOpen() == 0 || GetTickCount() - start >= kPatience; });
    RunDialDialog(DialDialog::Mode::kHangUp);
  }
  watch_.reset();
  session_.End();
  EndOnline();
  if (std::exchange(exits_after_disconnect_, false) && !is_closing_) AutomaticShutdown();
}

// Asks once for each kind of tool, however many are open, and the first answer other than yes ends
// it. Pings are closed later without a question.
bool OnlineState::MayCloseTools() {
  for (const auto& [tool, warning] : {std::pair{Tool::kFinger, text::kActiveFingers},
                                      {Tool::kTelnet, text::kActiveTelnets},
                                      {Tool::kTraceroute, text::kActiveTraceroutes}})
    if (!ActiveTools(tool).empty() &&
        AlertAskId(0, text::kDisconnectTitle, LoadString(warning) + LoadString(text::kSureToDisconnect)) != IDYES)
      return false;
  return true;
}

void OnlineState::CloseTools() {
  for (const Tool tool : {Tool::kFinger, Tool::kTelnet, Tool::kTraceroute, Tool::kPing})
    for (ConnectionDoc* document : ActiveTools(tool)) document->OnCloseDocument();
}

// Shows the box only if there is something to wait for. The user can cancel it, so callers can't
// rely on the condition being met afterwards.
void OnlineState::AwaitConnections(const std::function<bool()>& have_ended) {
  if (have_ended()) return;
  BusyBox box(GetMainWindow(), GetMainWindow(), LoadString(text::kDisconnectTitle),
              LoadString(text::kClosingConnections), kCancellable, 1);
  box.WaitUntil(have_ended);
}

void OnlineState::AwaitWork() {
  AwaitConnections([this] { return !work_.IsBusy() && SocketSession::CountOpen() == 0; });
}

// The program still counts as online while the last work ends. The mutex is closed before other
// programs hear that the line is gone.
void OnlineState::EndOnline() {
  AwaitWork();
  is_online_ = false;
  CloseHandle(std::exchange(online_mutex_, nullptr));
  LogTimedId(text::kDisconnectedLine);
  GetInterApp().Post(kOffline);
  GetMainFrame()->RefreshDashboard();
}

// The watch may report the same drop at several ticks. The first report removes watch_, and later
// ones then return at once. A watch exists only together with a controller, so the pointer is
// checked by way of it.
void OnlineState::OnDialFailed() {
  const std::unique_lock guard(transition_guard_, std::try_to_lock);
  DialController* controller = session_.controller();
  if (!guard || !watch_ || !controller->IsMonitoring()) return;
  watch_.reset();
  StopOnlineWork();
  // The call ends before the question, which may stay open for long.
  controller->HangUp();
  controller->EnterCallPhase();
  GetCallLog().EndCall();
  LogTimedId(text::kLineHasDropped);
  // A sign-up has ended with the line. Its wizard returns, and dials again if need be.
  while (!is_closing_ && !configuration_.IsSignUpPending() &&
         AlertAskId(0, text::kLineHasDropped, AlertRequest(text::kRedialQuestion)) == IDYES) {
    // A failed or cancelled attempt brings the question back. After a successful one only the work
    // has to start again, as is_online_ was never cleared.
    if (!RunDialDialog(DialDialog::Mode::kAutomatic)) continue;
    StartOnlineWork();
    return;
  }
  session_.End();
  GoOffline();
}

// First waits for the running work without a limit, then counts down 20 seconds. Cancelling either
// wait keeps the program open. The close is posted, so that going offline can finish first.
void OnlineState::AutomaticShutdown() {
  constexpr DWORD kCountdown = 20'000;
  const HWND owner = GetMainWindow();
  BusyBox box(owner, owner, LoadString(text::kShutdownTitle), LoadString(text::kWaitingForNews), kCancellable, 0);
  if (!box.WaitUntil([&] { return !work_.IsBusy(); })) return;
  box.SetText(LoadString(text::kShutdownCountdown), true);
  if (box.WaitUntil([start = GetTickCount()] { return GetTickCount() - start >= kCountdown; }))
    PostMessage(owner, WM_CLOSE);
}

// ---- The line

void OnlineState::NetworkActivity() {
  if (watch_) watch_->NetworkActivity();
}

unsigned OnlineState::IdleSecondsLeft() const { return watch_ ? watch_->IdleSecondsLeft() : 0; }

// Needs no check of the controller, since WatchLine creates a watch only if there is one.
std::optional<LineCounters> OnlineState::LineStatistics() const {
  return watch_ ? session_.controller()->Statistics() : std::nullopt;
}

void OnlineState::ShowLine(std::string_view text) {
  if (dial_dialog_)
    dial_dialog_->ShowLine(text);
  else
    LogPrint(text);
}

}  // namespace duvariv
