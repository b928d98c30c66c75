/*
 * Builds the main window and turns timer ticks, network wake-ups, line and sign-up events and
 * other programs' messages into calls on the program's global objects. Closing runs through the
 * tick: OnClose sets is_close_waiting_ when it can't go on yet, and OnTimer posts WM_CLOSE again
 * until it can. The end of a sign-up is parked and posted again in the same way. A telnet request
 * that arrives through OnKicker before the program has started is kept until OnStarted. The
 * dispatcher's wake-up is set at the end of Open and taken back in OnDestroy, since it posts to
 * this window's handle.
 */
#include "duvariv/shell/frame/main_frame.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/app/window_messages.h"
#include "duvariv/commands.h"
#include "duvariv/costs/tariff_cache.h"
#include "duvariv/dial/windows/online_state.h"
#include "duvariv/messages.h"
#include "duvariv/net/session/dispatcher.h"
#include "duvariv/shell/app/online_work.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/documents/id_document.h"
#include "duvariv/shell/documents/id_frame.h"
#include "duvariv/shell/documents/id_view.h"
#include "duvariv/shell/frame/menus.h"
#include "duvariv/shell/frame/pictures.h"
#include "duvariv/shell/frame/strings.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/shell/text/unattended.h"
#include "duvariv/signup/windows/sign_up.h"
#include "duvariv/tools/windows/tool_commands.h"
#include "outside/larksmm/smm_link.h"
#include "platform/base/resources.h"
#include "platform/base/sync.h"
#include "platform/frame/standard_commands.h"
#include "platform/frame/strings.h"
#include "platform/window/input_clock.h"
#include "platform/window/session_end.h"
#include "uikit/dialogs/open_dialogs.h"
#include "uikit/sign_on/handed_command.h"

namespace duvariv {
namespace {

// In milliseconds, so a waiting close or sign-up end is tried about twice a second.
constexpr unsigned kTickTimer = 1, kTickPeriod = 500;
constexpr std::string_view kSection = "MAIN";

}  // namespace

// Registered messages get their numbers from Windows at run time, the same number for each program
// that registers the same text. The map is therefore built on the first call and then kept.
const MessageMap& MainFrame::Messages() {
  static const MessageMap map{
      CFrameWnd::Messages(),
      {
          On(WM_TIMER, &MainFrame::OnTimer),
          On(WM_CLOSE, &MainFrame::OnClose),
          On(WM_DESTROY, &MainFrame::OnDestroy),
          On(WM_ENDSESSION, &MainFrame::OnEndSession),
          On(WM_INITMENUPOPUP, &MainFrame::OnInitMenuPopup),
          On(WM_COMMANDHELP, &MainFrame::OnGuide),
          On(wm::kWindowBusy, &MainFrame::OnWindowBusy),
          On(msg::kNetworkWork, &MainFrame::OnNetworkWork),
          On(msg::kStarted, &MainFrame::OnStarted),
          On(msg::kLineDropped, &MainFrame::OnLineDropped),
          On(msg::kSignUpEnded, &MainFrame::OnSignUpEnded),
          On(msg::kIdleAnswer, &MainFrame::OnIdleAnswer),
          OnRegistered(RegisterWindowMessage(kFocusMessage), &MainFrame::OnFocusRequest),
          OnRegistered(RegisterWindowMessage(kInterAppMessage), &MainFrame::OnInterApp),
          OnRegistered(KickerMessage(), &MainFrame::OnKicker),
          OnRegistered(RegisterWindowMessage("LarkmoorDuvariv"), &MainFrame::OnConnectRequest),
          OnRegistered(RegisterWindowMessage("LarkmoorAutodial"), &MainFrame::OnAutodial),
          OnRegistered(RegisterWindowMessage(outside::kSmmMessage), &MainFrame::OnDialModuleState),

          OnCommand(ID_APP_EXIT, &MainFrame::OnExit),
          OnCommand(ID_APP_ABOUT, &MainFrame::OnAbout),
          OnCommand(command::kReadMail, &MainFrame::OnFileCommand),
          OnCommandRange(command::kCheckFiles, command::kCreateFiles, &MainFrame::OnFileCommand),
          OnCommandRange(command::kFinger, command::kTraceroute, &MainFrame::OnTool),
          OnCommand(command::kCallCosts, &MainFrame::OnCallCosts),
          OnCommand(command::kToggleOnline, &MainFrame::OnToggleOnline),
          OnCommand(command::kCollectMail, &MainFrame::OnCollectMail),
          OnCommand(command::kSendMail, &MainFrame::OnSendMail),
          OnCommand(command::kFetchNews, &MainFrame::OnFetchNews),
          OnCommand(command::kCheckTime, &MainFrame::OnCheckTime),
          OnCommand(command::kStopTransfers, &MainFrame::OnStopTransfers),
          OnCommandRange(command::kConnections, command::kOptions, &MainFrame::OnSettings),
          OnCommandRange(command::kFirstWindow, command::kLastWindow, &MainFrame::OnWindowEntry),
          OnUpdate(command::kToggleOnline, &MainFrame::OnUpdateToggleOnline),
          OnUpdate(command::kStopTransfers, &MainFrame::OnUpdateStopTransfers),
          OnUpdateRange(command::kCollectMail, command::kCheckTime, &MainFrame::OnUpdateWithFiles),
          OnUpdate(command::kProvider, &MainFrame::OnUpdateWithFiles),
          OnUpdate(command::kNewsServers, &MainFrame::OnUpdateWithFiles),
          OnUpdateRange(command::kFirstWindow, command::kLastWindow, &MainFrame::OnUpdateWindowEntry),
      }};
  return map;
}

// ---- Opening and closing

MainFrame::MainFrame() {
  m_pAccelTable = &MainKeys();
  m_hMenuDefault = MakeMainMenuBar();
}

MainFrame::~MainFrame() { DestroyMenu(m_hMenuDefault); }

bool MainFrame::PreCreateWindow(CREATESTRUCT& window) {
  window.class_name = AfxRegisterWndClass(CS_DBLCLKS, LoadCursor(IDC_ARROW), GetSysColorBrush(COLOR_WINDOW),
                                          LoadIcon(picture::kDuvariv));
  return true;
}

bool MainFrame::Open() {
  constexpr SIZE kUsualSize{860, 580};
  // Create makes the log view through this context. The view is found again further down as the
  // frame's first pane, where it gets its lines and title.
  CCreateContext log{.m_NewView = [] { return new IdView; }};
  if (!Create({.name = LoadString(text::kProgramTitle),
               .style = WS_OVERLAPPEDWINDOW,
               .x = CW_USEDEFAULT,
               .cx = kUsualSize.cx,
               .cy = kUsualSize.cy,
               .menu = m_hMenuDefault,
               .parameter = &log}))
    return false;
  // MainButtons() gives the number of the button table, which Create loads and Activate then
  // selects. The single indicator 0 is the plain text pane, where SetMessageText shows its prompt.
  const unsigned tables[] = {MainButtons()}, panes[] = {0};
  // The frame exists by now, so when one of the bars fails, it has to be taken down again before
  // the caller hears false.
  if (!buttons_.Create(*this, tables) || !dashboard_.Create(*this) || !status_.Create(m_hWnd)) {
    DestroyWindow();
    return false;
  }
  buttons_.Activate(tables[0]);
  status_.SetIndicators(panes);
  SetMessageText(LoadString(text::kIdlePrompt));
  FromHandle<IdView>(GetDlgItem(AFX_IDW_PANE_FIRST))->SetLines(GetLog(), LoadString(text::kLogTitle));
  InitialUpdateFrame(nullptr, false);
  RecalcLayout();
  // The position is looked up under the same section in which OnDestroy and OnEndSession save it.
  ActivateFrame(RestorePosition(*this, GetConfiguration().settings(), kSection));

  SetTimer(kTickTimer, kTickPeriod);
  // Posting makes the pending work run from the message loop, not inside whoever calls the wake.
  // Only the handle is captured, which stays valid until OnDestroy takes the callback away.
  GetDispatcher().SetWake([window = m_hWnd] { ::PostMessage(window, msg::kNetworkWork); });
  return true;
}

// The kept request comes last, because HandleRequest opens nothing until HasStarted() is true. The
// exchange empties the member, so the request can't run twice.
void MainFrame::OnStarted() {
  RefreshDashboard();
  FinishStart();
  HandleRequest(std::exchange(early_request_, ""));
}

// While a transition or a long operation is under way further up the stack, the closing waits for its end. Once the
// line is down, it also waits until the user has read what went wrong, since a program that ends by itself takes its
// log along.
void MainFrame::OnClose() {
  // Each attempt decides afresh. If the flag stayed set, the tick would go on posting WM_CLOSE
  // after the user had refused to close a document.
  is_close_waiting_ = false;
  if (dynamic_cast<IdView*>(GetActiveView()) == nullptr) return CFrameWnd::OnClose();  // ends the print preview
  const auto must_be_read = [] { return !GetOnlineState().IsOnline() && GetOnlineWork().HasUnreadWarnings(); };
  // A modal dialog disables its owner, so a disabled frame means that one is open. Unread warnings
  // count only when offline: while online, the line is hung up first, and the question is asked
  // again after that. With the flag set here, the next tick posts WM_CLOSE, at most half a second
  // later.
  is_close_waiting_ = GetOnlineState().IsInTransition() || is_busy_ || !IsWindowEnabled() || must_be_read();
  if (is_close_waiting_) {
    // Once the dialogs have gone and the frame is enabled again, a later attempt can get past the
    // test above.
    CloseAllDialogs();
    return;
  }
  // Nothing is hung up while a document wants to stay. A dialog of one may open while the line is being hung up.
  const auto may_close = [] { return std::ranges::all_of(IdDocument::All(), &IdDocument::SaveModified); };
  // The documents are asked first, and the first refusal ends both the asking and the attempt, so
  // OnAppClosing isn't reached. Neither refusal sets the flag, so the program stays open until
  // somebody closes it anew.
  if (!may_close() || !GetOnlineState().OnAppClosing()) return;
  is_close_waiting_ = must_be_read();  // The hanging up itself can fail to write something.
  // OnAppClosing has agreed by now, so staying open needs CancelClosing. For unread warnings the
  // tick tries again; for a document that refuses, it doesn't.
  if (is_close_waiting_ || !may_close()) return GetOnlineState().CancelClosing();
  DestroyWindow();
}

void MainFrame::OnEndSession(WPARAM is_ending, LPARAM) {
  constexpr std::chrono::seconds kTimeToClose{1};  // for the files, which close last
  // Windows also sends this message with zero when the session goes on after all.
  if (!is_ending) return;
  const Unattended unattended;
  // Once this handler returns, Windows may end the process without WM_DESTROY, so the position is
  // stored and the settings are saved here, before time is spent on the line.
  SavePosition(*this, GetConfiguration().settings(), kSection);
  GetConfiguration().settings().Save();
  // The line gets the grace period less one second. A grace of 5 seconds, for example, would leave
  // it 4.
  GetOnlineState().OnSessionEnding(kSessionEndGrace - kTimeToClose);
}

void MainFrame::OnDestroy() {
  const Unattended unattended;  // The views save their widths.
  // The wake goes first, so that network work arriving during the teardown isn't posted to a
  // vanishing window.
  GetDispatcher().SetWake(nullptr);
  SavePosition(*this, GetConfiguration().settings(), kSection);
  // The qualified name calls the base class's version directly, past any override. The documents
  // go before the frame does.
  for (IdDocument* document : IdDocument::All()) document->CDocument::OnCloseDocument();
  CFrameWnd::OnDestroy();
}

void MainFrame::RestoreWindow() {
  ActivateFrame();
  // If a dialog is open, it's the last active popup and comes to the front, rather than the
  // disabled frame behind it. Without one, the function returns the frame itself.
  SetForegroundWindow(GetLastActivePopup(m_hWnd));
}

// ---- Time and the network

void MainFrame::OnTimer(UINT timer) {
  if (timer != kTickTimer) return CFrameWnd::OnTimer(timer);
  RunTickTimers();
  RefreshDashboard();
  // Zero stands for nothing waiting. The member is cleared before the message goes out; if the
  // line is still in transition, OnSignUpEnded parks the outcome again for the next tick.
  if (waiting_sign_up_end_) PostMessage(msg::kSignUpEnded, std::exchange(waiting_sign_up_end_, 0));
  // OnClose clears the flag and sets it again if it still has to wait, so one posted message per
  // tick is enough.
  if (is_close_waiting_) PostMessage(WM_CLOSE);
}

void MainFrame::OnNetworkWork() { GetDispatcher().RunPending(); }

// This is a plain flag, not a count: after two messages that say busy, a single one that says idle
// clears it.
void MainFrame::OnWindowBusy(WPARAM is_busy, LPARAM) { is_busy_ = is_busy; }

bool MainFrame::IsUserTyping() const {
  constexpr DWORD kPause = 2000;
  const HWND active = GetActiveWindow();
  // GetActiveWindow gives null while another program is in front, which counts as not typing. A
  // key pressed 1500 ms ago counts as typing, one pressed 2000 ms ago no longer does.
  return active && active != m_hWnd && GetTickCount() - input::LastKeyTime() < kPause;
}

// The line's watch calls every second. The call has ended, but the question whether to redial may wait. After it, the
// window that was in use gets the keyboard back.
void MainFrame::OnLineDropped() {
  // While the typing goes on, each call from the watch ends here, and EndCall may come several
  // times for one drop. The first call after a pause goes on to OnDialFailed.
  if (IsUserTyping()) return GetCallLog().EndCall();
  const HWND in_use = GetActiveWindow();
  GetOnlineState().OnDialFailed();
  // The window may have been closed, or there may have been none, while OnDialFailed ran. The
  // keyboard is given back only if the main window holds it now, so a window that the user has
  // since chosen keeps it.
  if (::IsWindow(in_use) && GetActiveWindow() == GetMainWindow()) SetActiveWindow(in_use);
}

// A sign-up that has ended with the line waits until the program is offline.
void MainFrame::OnSignUpEnded(WPARAM outcome, LPARAM) {
  // The outcome is only stored here, and the tick posts it anew until the transition is over. A
  // sign-up that ends with kClose goes through WM_CLOSE, and so through the checks in OnClose.
  if (GetOnlineState().IsInTransition())
    waiting_sign_up_end_ = outcome;
  else if (GetSignUp().Finish(static_cast<SignUpOutcome>(outcome)) == SignUp::Next::kClose)
    PostMessage(WM_CLOSE);
}

void MainFrame::OnIdleAnswer(WPARAM disconnects, LPARAM) {
  if (disconnects)
    GetOnlineState().Disconnect(OnlineState::Tools::kCloseUnasked);
  else
    GetOnlineState().NetworkActivity();
}

void MainFrame::RefreshDashboard() {
  using enum DashboardFacts::Link;
  const OnlineState& online = GetOnlineState();
  // The first match wins: a line that is being hung up shows as such, even if it still exists.
  const DashboardFacts::Link link = online.IsHangingUp()  ? kHangingUp
                                    : online.IsDialling() ? kDialling
                                    : online.HasLine()    ? kOnline
                                                          : kOffline;
  // Offline, the dashboard shows the last call, otherwise the current one. Until the start is
  // finished, the files count as present, so that work which hasn't been opened yet isn't shown as
  // lacking them.
  DashboardFacts facts{.link = link,
                       .connection = CurrentConnectionName(GetConfiguration()),
                       .call = link == kOffline ? GetCallLog().last_call() : GetCallLog().CurrentCall(),
                       .counters = online.LineStatistics(),
                       .idle_seconds_left = online.IdleSecondsLeft(),
                       .has_files = GetOnlineWork().IsOpen() || !HasStarted(),
                       .transfers = GetOnlineWork().status()};
  if (facts.call) facts.call->cost = GetTariffs().CallCost(*facts.call);
  // A call under way gets its running time from the call log, with anything below zero shown as 0.
  // The last call keeps the duration it was recorded with.
  if (facts.call && link != kOffline) facts.call->duration = std::max(GetCallLog().ElapsedSeconds(), 0);
  dashboard_.Show(DescribeDashboard(facts));
  // Under a dialog, the buttons wouldn't follow.
  if (HasStarted()) buttons_.SendMessage(WM_IDLEUPDATECMDUI, true);
}

void MainFrame::OnInitMenuPopup(HMENU menu, UINT position, bool system) {
  // The menu is filled before the base class enables and disables the items, so
  // OnUpdateWindowEntry sees the new entries.
  if (menu == WindowMenuOf(m_hMenuDefault)) FillWindowMenu(menu);
  CFrameWnd::OnInitMenuPopup(menu, position, system);
}

// ---- Other programs

// The program has been started again. If this one is still there only because nobody has read what went wrong, it goes
// online in place of the other, which may have been started for that at night.
void MainFrame::OnFocusRequest(WPARAM, LPARAM) {
  RestoreWindow();
  OnlineState& online = GetOnlineState();
  // During a transition, the && stops before the exchange, and a waiting close stays waiting.
  // Otherwise the second start calls it off.
  const bool was_closing = !online.IsInTransition() && std::exchange(is_close_waiting_, false);
  if (HasStarted() && (was_closing || online.HasGivenUp())) GoOnlineAtStart();
}

void MainFrame::OnInterApp(WPARAM notice, LPARAM datum) {
  // The inter-app object sees each notice first, and only one that it accepts can count as waiting
  // mail.
  if (GetInterApp().OnMessage(m_hWnd, static_cast<DWORD>(notice), datum) && notice == kMailWaits)
    GetOnlineWork().OnMailWaits();
}

LRESULT MainFrame::OnKicker(WPARAM number, LPARAM) {
  const auto is_ours = [](std::string_view text) { return ParseTelnetRequest(text).has_value(); };
  const std::string request = TakeHandedCommand(static_cast<DWORD>(number), is_ours);
  if (HasStarted()) return HandleRequest(request);
  // The sender hears false, yet the request is kept. Only one fits: a later request replaces it.
  early_request_ = request;
  return false;
}

bool MainFrame::HandleRequest(const std::string& request) {
  const std::optional<TelnetRequest> telnet = ParseTelnetRequest(request);
  if (telnet && HasStarted()) OpenTelnet(*telnet);
  return telnet && HasStarted();
}

void MainFrame::OnConnectRequest(WPARAM, LPARAM) {
  // Unlike a telnet request, this one isn't kept when it comes too early.
  if (HasStarted()) GetOnlineState().OnConnectRequest("");
}

// The asking program waits for the event, however this ends.
void MainFrame::OnDialModuleState(WPARAM state, LPARAM) { GetConfiguration().dialler->SetLineState(state); }

void MainFrame::OnAutodial(WPARAM entry, LPARAM) {
  Dialler* dialler = GetConfiguration().dialler;
  // Without a dialler the entry has no name, and the request goes out with an empty one, as in
  // OnConnectRequest.
  if (HasStarted())
    GetOnlineState().OnConnectRequest(dialler ? dialler->DialUpEntryName(m_hWnd, static_cast<unsigned>(entry)) : "");
  // The event is opened, not created, so null means that no program has made it and there is
  // nobody to tell. It's also set before the program has started, when no connection is requested,
  // so that the asking program doesn't hang.
  if (const HANDLE done = OpenEvent("LarkmoorAutodialDone")) {
    SetEvent(done);
    CloseHandle(done);
  }
}

}  // namespace duvariv
