#include "duvariv/dial/windows/dial_dialog.h"

#include "core/app/window_messages.h"
#include "duvariv/dial/connections/strings.h"
#include "duvariv/dial/windows/connection_commands.h"
#include "duvariv/dial/windows/script_dialogs.h"
#include "duvariv/dial/windows/strings.h"
#include "duvariv/shell/text/unattended.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {
namespace {

using namespace layout;
using State = DialSession::State;

constexpr unsigned kTimer = 1, kTimerPeriod = 100;
constexpr int kUrgentSeconds = 6;  // less than this of the countdown is shown in the first colour
constexpr COLORREF kFirstColor = RGB(176, 24, 16), kSecondColor = RGB(24, 72, 160);

// What follows the details' line is cut off with the window while they are hidden.
const DialogTable kTable{
    DialDialog::kDialog,
    "Connect to the Internet",
    Row{Label{"C&onnection:"}, Combo{DialDialog::kConnections}},
    Row{Space{}, Button{DialDialog::kNew, "&New..."}, Button{DialDialog::kEdit, "&Edit..."},
        Button{DialDialog::kRemove, "Remo&ve..."}},
    Group{"", Label{DialDialog::kModemLabel, ""}.Plain().Grow(), Label{DialDialog::kPopLabel, ""}.Plain().Grow(),
          Row{Label{DialDialog::kStatusLine, ""}.Width(34), Label{DialDialog::kRedialLine, ""}.Right().Grow()}},
    Row{Button{IDOK, "&Connect"}.Default(), Button{DialDialog::kRedialNow, "&Redial now!"},
        Button{DialDialog::kCloseStop, "C&lose"}, Space{}, Button{DialDialog::kDetails, "<< De&tails"}},
    Custom{DialDialog::kDetailsTop, "Static", "", SS_ETCHEDHORZ}.Grow(),
    Row{Check{DialDialog::kDelay, "Dial &after:"}, Edit{DialDialog::kDelaySeconds}.Width(6), Label{"seconds"}, Space{},
        Button{DialDialog::kStartStop, "&Start"}},
    Row{Label{"Redial co&unt"}, Edit{DialDialog::kRetries}.Width(6), Space{}, Label{"&Idle timeout"},
        Edit{DialDialog::kIdleTimeout}.Width(6), Label{"seconds"}},
    Row{Check{DialDialog::kDebugScript, "Show each ste&p"}, Space{},
        Check{DialDialog::kAutoExit, "E&xit after disconnect"}},
    Edit{DialDialog::kStatusText}.Lines(8).Width(66).ReadOnly(),
};

// A control that is given its own text again would flicker.
void Retitle(HWND control, const std::string& text) {
  if (GetWindowText(control) != text) SetWindowText(control, text);
}

}  // namespace

DialDialog::DialDialog(HWND owner, Configuration& configuration, DialSession& session, Mode mode)
    : XModalDialog(kDialog, owner),
      configuration_(configuration),
      session_(session),
      mode_(mode),
      settings_(DialSettings::Read(configuration.settings())) {
  retries_.SetText(std::to_string(settings_.retries));
  idle_timeout_.SetText(std::to_string(settings_.timeout));
  delay_seconds_.SetText(std::to_string(settings_.dial_delay));
  delay_.SetCheck(settings_.delays);
  auto_exit_.SetCheck(settings_.auto_exit);
}

const MessageMap& DialDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(),
                              {
                                  On(WM_TIMER, &DialDialog::OnTimer),
                                  On(WM_CLOSE, &DialDialog::OnClose),
                                  On(wm::kCloseDialog, &DialDialog::OnCancel),
                                  On(WM_CTLCOLOR, &DialDialog::OnCtlColor),
                                  OnCommand(kCloseStop, &DialDialog::OnCloseOrStop),
                                  OnCommand(kStartStop, &DialDialog::OnStartOrStop),
                                  OnCommand(kRedialNow, &DialDialog::OnRedialNow),
                                  OnCommand(kDetails, &DialDialog::OnDetails),
                                  OnCommand(kDelay, &DialDialog::ShowState),
                                  OnControl(kDelaySeconds, EN_CHANGE, &DialDialog::ShowState),
                                  OnCommandRange(kNew, kRemove, &DialDialog::OnMaintain),
                                  OnControl(kConnections, CBN_SELCHANGE, &DialDialog::OnConnectionChosen),
                              }};
  return map;
}

bool DialDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  full_height_ = Height(GetWindowRect());
  FillConnections();
  ShowDetails();
  CenterWindow();
  if (mode_ == Mode::kHangUp) {
    SetWindowText(LoadString(text::kHangUpTitle));
    end_code_ = IDOK;
    session_.StartHangUp();
    FollowSession();
  } else if (mode_ == Mode::kAutomatic) {
    PostMessage(WM_COMMAND, IDOK);
  } else if (settings_.delays) {
    StartCountdown();
  }
  ::SetFocus(GetDlgItem(IDOK));
  return false;
}

// ---- Connections

void DialDialog::FillConnections() {
  connections_.ResetContent();
  for (const std::string& name : ListConnections(configuration_)) connections_.AddString(name);
  connections_.SetCurSel(std::max(connections_.FindStringExact(-1, CurrentConnectionName(configuration_)), 0));
  OnConnectionChosen();
}

void DialDialog::OnConnectionChosen() {
  selected_.Load(configuration_, connections_.GetLBText(connections_.GetCurSel()));
  SetCurrentConnectionName(configuration_, selected_.name);
  const DialUpEntry entry =
      selected_.is_direct ? DialUpEntry() : configuration_.dialler->FindEntry(selected_.name).value_or(DialUpEntry());
  SetDlgItemText(m_hWnd, kModemLabel,
                 selected_.is_direct ? LoadString(text::kDirectConnection) : FormatRes(text::kUsingModem, entry.modem));
  const std::string& pop = selected_.point_of_presence.empty() ? selected_.name : selected_.point_of_presence;
  SetDlgItemText(m_hWnd, kPopLabel, selected_.is_direct ? "" : FormatRes(text::kToDialPop, pop, entry.number));
  ShowState();
}

void DialDialog::OnMaintain(UINT button) {
  if (button == kNew) NewConnection(m_hWnd);
  if (button == kEdit) EditConnection(m_hWnd, selected_.name);
  if (button == kRemove) AskToRemoveConnection(m_hWnd, selected_.name);
  FillConnections();
}

bool DialDialog::TakeRequest(const std::string& connection) {
  if (session_.state() != State::kIdle || is_in_session_ || !IsWindowEnabled()) return false;
  if (const int index = connections_.FindStringExact(-1, connection); index >= 0 && !connection.empty()) {
    connections_.SetCurSel(index);
    OnConnectionChosen();
  }
  PostMessage(WM_COMMAND, IDOK);
  return true;
}

// ---- The fields

void DialDialog::GetInvalidControl(InvalidField& invalid) {
  constexpr long kShortestDirectDelay = 2;
  const ControlBinding::NumberRule any{text::kDialTitle, text::kNumberWanted, text::kNumberWanted, 0,
                                       DialSettings::kLargest};
  const ControlBinding::NumberRule direct{text::kDialTitle, text::kDirectDelayTooShort, text::kNumberWanted,
                                          kShortestDirectDelay, DialSettings::kLargest};
  if (delay_.GetCheck()) delay_seconds_.RequireNumber(invalid, selected_.is_direct ? direct : any);
  if (!selected_.is_direct) {
    retries_.RequireNumber(invalid, any);
    idle_timeout_.RequireNumber(invalid, any);
  }
  if (invalid.id && !settings_.shows_details) OnDetails();
}

bool DialDialog::SaveSettings() {
  if (!Validate()) return false;
  if (!selected_.is_direct) {
    settings_.retries = ParseNumber(retries_.GetText());
    settings_.timeout = ParseNumber(idle_timeout_.GetText());
  }
  settings_.auto_exit = auto_exit_.GetCheck();
  settings_.delays = delay_.GetCheck();
  if (settings_.delays) settings_.dial_delay = ParseNumber(delay_seconds_.GetText());
  settings_.Write(configuration_.settings());
  const Unattended unattended;  // a call that nobody watches goes ahead
  configuration_.settings().Save();
  return true;
}

void DialDialog::OnDetails() {
  settings_.shows_details = !settings_.shows_details;
  configuration_.settings().SetBool(kConnectionSection, "", "Details", settings_.shows_details);
  ShowDetails();
}

void DialDialog::ShowDetails() {
  const bool shown = settings_.shows_details;
  SetDlgItemText(m_hWnd, kDetails, FormatRes(text::kDetailsButton, shown ? "<< " : "", shown ? "" : " >>"));
  const int top = ::GetWindowRect(GetDlgItem(kDetailsTop)).top;
  for (HWND control = GetTopWindow(); control; control = ::GetWindow(control, GW_HWNDNEXT))
    if (::GetWindowRect(control).top >= top) ::ShowWindow(control, shown ? SW_SHOWNA : SW_HIDE);
  const RECT window = GetWindowRect();
  const int border = window.bottom - ClientToScreen({0, GetClientRect().bottom}).y;
  SetWindowPos(0, 0, 0, Width(window), shown ? full_height_ : top - window.top + border,
               SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// ---- Dialling

void DialDialog::OnOK() {
  if (session_.IsBusy() || is_in_session_) return;
  countdown_start_.reset();
  ShowState();
  const bool redials = mode_ == Mode::kAutomatic && session_.CanRedial();
  if (!redials && !SaveSettings()) return;
  if (selected_.name.empty()) {
    AlertWarnId(m_hWnd, text::kDialTitle, AlertRequest(text::kNoConnectionSelected));
    return;
  }
  if (selected_.access_script.empty()) return OnMaintain(kEdit);

  status_text_.Clear();
  is_in_session_ = true;
  ScriptDialogs errors(m_hWnd, [this](std::string_view error) { ShowLine(error); });
  if (redials)
    session_.Redial();
  else
    session_.Connect({m_hWnd, selected_, settings_, debug_script_.GetCheck() != 0}, errors);
  is_in_session_ = false;
  FollowSession();
}

void DialDialog::OnTimer(UINT) {
  if (countdown_start_ && SecondsLeft() < 0) return OnOK();
  if (std::exchange(is_in_session_, true)) return;
  session_.Tick();
  is_in_session_ = false;
  FollowSession();
}

// Ends the dialog when the session has come to where it should.
void DialDialog::FollowSession() {
  if (end_code_ && session_.state() != State::kIdle) session_.StartHangUp();
  if (session_.IsBusy() || countdown_start_)
    SetTimer(kTimer, kTimerPeriod);
  else
    KillTimer(kTimer);
  // While the line is being hung up, only the details' button can have the focus.
  const bool was_hanging_up = !::IsWindowEnabled(GetDlgItem(kCloseStop));
  ShowState();
  if (was_hanging_up && session_.state() == State::kIdle) SendMessage(WM_NEXTDLGCTL, GetDlgItem(IDOK), true);
  if (session_.state() == State::kConnected)
    EndDialog(IDOK);
  else if (session_.state() == State::kIdle && end_code_)
    EndDialog(*end_code_);
}

void DialDialog::OnRedialNow() {
  if (is_in_session_) return;
  session_.RedialNow();
  FollowSession();
}

void DialDialog::OnCancel() {
  countdown_start_.reset();
  if (!end_code_) end_code_ = IDCANCEL;
  if (!is_in_session_) FollowSession();
}

void DialDialog::OnClose() {
  if (session_.IsBusy() || SaveSettings()) OnCancel();
}

void DialDialog::OnCloseOrStop() {
  if (!countdown_start_ && !session_.IsBusy()) return OnClose();
  if (is_in_session_) return;
  countdown_start_.reset();
  if (session_.IsBusy()) session_.StartHangUp();
  FollowSession();
}

// ---- The countdown

void DialDialog::OnStartOrStop() {
  if (countdown_start_ || session_.IsBusy()) return OnCloseOrStop();
  if (SaveSettings()) StartCountdown();
}

void DialDialog::StartCountdown() {
  countdown_start_ = GetTickCount();
  FollowSession();
}

int DialDialog::SecondsLeft() const {
  return static_cast<int>(settings_.dial_delay) - static_cast<int>((GetTickCount() - *countdown_start_) / 1000);
}

// ---- What is shown

void DialDialog::ShowLine(std::string_view text) {
  std::string lines(text);
  std::erase(lines, '\r');
  if (m_hWnd) status_text_.AppendText(lines);
}

void DialDialog::ShowState() {
  if (!full_height_) return;  // the controls are still being filled
  const bool counts = countdown_start_.has_value(), idle = !counts && !session_.IsBusy();
  const bool dialled = !selected_.is_direct, dialling = session_.state() == State::kDialling;
  const bool delays = IsDlgButtonChecked(m_hWnd, kDelay);
  for (const auto& [control, enabled] : std::initializer_list<std::pair<unsigned, bool>>{
           {IDOK, idle || counts},
           {kRedialNow, dialling},
           {kConnections, idle},
           {kNew, idle},
           {kEdit, idle && !selected_.name.empty()},
           {kRemove, idle && connections_.GetCount() > 1},
           {kRetries, idle && dialled},
           {kIdleTimeout, idle && dialled},
           {kAutoExit, idle && dialled},
           {kDebugScript, (idle || counts) && dialled},
           {kDelay, idle},
           {kDelaySeconds, idle && delays},
           {kStartStop, counts || (idle && delays && !GetDlgItemText(m_hWnd, kDelaySeconds).empty())},
           {kCloseStop, session_.state() != State::kHangingUp}})
    ::EnableWindow(GetDlgItem(control), enabled);
  if (const HWND focus = GetFocus(); IsWindowEnabled() && (!focus || !::IsWindowEnabled(focus)))
    ::SetFocus(GetNextDlgTabItem(m_hWnd, GetDlgItem(kRedialNow), false));
  Retitle(GetDlgItem(kStartStop), LoadString(counts ? text::kStopButton : text::kStartButton));
  Retitle(GetDlgItem(kCloseStop), LoadString(idle ? text::kCloseButton : text::kStopButton));
  ShowStatusLines();
}

void DialDialog::ShowStatusLines() {
  // In the order of DialSession::State.
  static constexpr unsigned kStates[] = {text::kStatusInactive, text::kStatusDialling, text::kStatusHangingUp,
                                         text::kStatusRedialling, text::kStatusConnecting};
  Retitle(GetDlgItem(kStatusLine), countdown_start_ ? FormatRes(text::kStatusCountdown, std::max(SecondsLeft(), 0))
                                                    : LoadString(kStates[static_cast<int>(session_.state())]));
  std::string attempt = session_.failure() ? LoadString(session_.failure()) : "";
  if (session_.state() == State::kDialling && session_.attempt() > 1)
    attempt = FormatRes(text::kAttemptNumber, session_.attempt()) +
              (settings_.retries > 0 ? FormatRes(text::kAttemptOf, settings_.retries) : "");
  Retitle(GetDlgItem(kRedialLine), attempt);
}

HBRUSH DialDialog::OnCtlColor(HDC dc, HWND control, UINT kind) {
  const HBRUSH brush = XModalDialog::OnCtlColor(dc, control, kind);
  const bool is_urgent = countdown_start_ && SecondsLeft() < kUrgentSeconds;
  if (control == GetDlgItem(kStatusLine)) SetTextColor(dc, is_urgent ? kFirstColor : kSecondColor);
  if (control == GetDlgItem(kRedialLine)) SetTextColor(dc, kFirstColor);
  return brush;
}

}  // namespace duvariv
