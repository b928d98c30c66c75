/*
 * Shows the progress of connecting and makes the connection. OnConnectRequest takes the lock on
 * the API and runs Connect, which sets up the line, connects, checks the service and the parental
 * limits, and yields a result for the main window. The Cancel button works during this through
 * cancelled_, which Connect hands to the API.
 */
#include "games/app/dialogs/connecting_dlg.h"

#include "games/app/session/connection_setup.h"
#include "games/client/api/api_lock.h"
#include "games/client/api/client_api.h"
#include "games/client/texts.h"
#include "outside/languages/english/app.h"
#include "outside/skin/pictures.h"

namespace games {
namespace {

// Waits without freezing the windows. The timer is removed before returning, as its callback
// refers to a local variable.
void PauseServingMessages(unsigned milliseconds) {
  bool over = false;
  const unsigned timer = SetThreadTimer(milliseconds, [&] { over = true; });
  PumpMessagesUntil([&] { return over; }, AfxPreTranslateMessage);
  KillTimer(0, timer);
}

}  // namespace

skin::Form WaitingForm(unsigned picture, skin::Items lines) {
  using namespace skin;
  constexpr int kPictureSize = 32;
  lines.insert(lines.begin(), {Space(), Row({Picture(picture, kPictureSize)}).Centre()});
  lines.push_back(Space());
  return {Form::Shape::kPopup, kMessageBox, Column(std::move(lines))};
}

const MessageMap& CConnectingDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnCommand(kCancelButton, &CConnectingDlg::OnCancelButton),
                                  On(kConnectRequest, &CConnectingDlg::OnConnectRequest),
                              }};
  return map;
}

skin::Form CConnectingDlg::Layout() {
  using namespace skin;
  return WaitingForm(picture::kSkinModem,
                     {step_, destination_, status_, Buttons({Put(cancel_, kCancelButton, text::kCancel)}).Centre()});
}

void CConnectingDlg::ShowProgress(unsigned step_text, Cancel cancel) {
  step_.SetCaption(LoadLangString(step_text));
  if (cancel == Cancel::kOffered) {
    // Cleared for each attempt that can be cancelled, or an earlier cancel would still count.
    cancelled_ = false;
    destination_.SetCaption(Destination());
    status_.SetCaption(LoadLangString(text::kPleaseWait));
  }
  cancel_.SetEnabled(cancel == Cancel::kOffered);
  ShowDialog(kIdProgress);
  SetCurrentDialog(this);
}

// Prefers the channel's name, falls back on the connection's if the program runs without channels,
// and is empty if neither is known.
std::string CConnectingDlg::Destination() const {
  std::string name = settings().channels.empty() ? "" : settings().channel;
  if (name.empty() && settings().HasOption(kOptionNoChannels)) name = settings().GetConnectionName();
  return name.empty() ? "" : ClientText(text::kConnectingTo, name);
}

void CConnectingDlg::SetStep(std::string_view text) {
  step_.SetCaption(text);
  // Paints at once, without waiting for the next paint message.
  step_.UpdateWindow();
}

void CConnectingDlg::OnCancelButton() {
  // A second press during the same attempt does nothing.
  if (!std::exchange(cancelled_, true)) tsAbort();
}

// The main window keeps the Quit button disabled until it has dealt with the result.
void CConnectingDlg::OnConnectRequest() {
  operation_ = "OnConnectRequest";
  // Stays as it is when Connect throws, so an exception is reported as not connected.
  Result result = kNotConnected;
  try {
    CTSApiLock lock(api(), this);
    if (!lock.Lock(kConnectRequest)) return;
    result = Connect();
  } catch (const CTSException&) {
    cancel_.SetEnabled(false);
  }
  SendQuit(result);
}

CConnectingDlg::Result CConnectingDlg::Connect() {
  const CTSProtocol* chosen = settings().GetConnection(app().selected_protocol);
  const std::string failure =
      chosen ? ConfigureLine(settings(), *chosen, app().event_log) : LoadLangString(text::kNoConnectionParameters);
  if (!failure.empty()) {
    ShowMessageBox(failure);
    // Ends in the handler of OnConnectRequest. The user has been told by then.
    ThrowFailException();
  }
  // A copy, so that nothing below depends on the pointer into the settings.
  const CTSProtocol connection = *chosen;
  api()->LogEvent(this, "Starting connection to " + connection.name);
  const std::string answer = api()->Connect(cancelled_, settings().modem.timeout);
  // From here on the line is up, so a refusal returns kFailedOnline instead of throwing, and there
  // is nothing left to cancel.
  state().SetState(CTSSTATE_STATE::kConnected);
  cancel_.SetEnabled(false);
  ShowSpeed(connection, answer);

  if (const int code = api()->CheckConnection(); code != ts_error::kOk) {
    ShowMessageBox(CTSClientApi::GetApiErrorString(code));
    return kFailedOnline;
  }
  const std::int64_t now = api()->GetServerTime();
  SendToMainWnd(kSetServerClock, LPARAM(&now));
  // Judged by the service's time, not by the clock of this computer.
  const std::string refusal = CheckParentalAccess(settings(), now);
  if (refusal.empty()) return kConnected;
  ShowMessageBox(refusal, MessageStyle::kTimedNotice);
  return kFailedOnline;
}

void CConnectingDlg::ShowSpeed(const CTSProtocol& connection, std::string_view answer) {
  constexpr unsigned kTimeToRead = 2000;
  // On a serial line the modem's answer tells the speed; otherwise the speed in the modem's
  // settings is taken.
  state().connect_speed = connection.IsSerial() ? ConnectSpeedOf(answer) : settings().modem.speed;
  const unsigned form = connection.IsSerial()       ? text::kConnectedAt
                        : connection.dialer.empty() ? text::kConnected
                                                    : text::kPortSpeed;
  status_.SetCaption(ClientText(form, state().connect_speed));
  // Holds up Connect for two seconds, so the checks of the service come after the user has seen
  // the speed.
  PauseServingMessages(kTimeToRead);
  api()->LogEvent(this, status_.GetCaption());
}

}  // namespace games
