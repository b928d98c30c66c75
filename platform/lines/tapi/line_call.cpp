/*
 * Runs one telephone call on a thread of its own. Start launches Run, which dials, reports the
 * states, waits in AwaitEnd and hangs up; Drop raises the flag that ends the wait, and Finish also
 * joins the thread. Other threads see the progress through connected_, under the mutex, and the
 * atomic idle_.
 */
#include "platform/lines/tapi/line_call.h"

#include <poll.h>

#include "platform/lines/ras.h"
#include "platform/lines/tapi/tapi.h"

namespace {

DWORD DisconnectMode(DWORD error) {
  switch (error) {
    case ERROR_SUCCESS:
    case ERROR_USER_DISCONNECTION:
      return LINEDISCONNECTMODE_NORMAL;
    case ERROR_LINE_BUSY:
      return LINEDISCONNECTMODE_BUSY;
    case ERROR_NO_ANSWER:
    case ERROR_NO_CARRIER:
      return LINEDISCONNECTMODE_NOANSWER;
    case ERROR_NO_DIALTONE:
      return LINEDISCONNECTMODE_NODIALTONE;
    default:
      return LINEDISCONNECTMODE_UNAVAIL;
  }
}

}  // namespace

void LineCall::Start(std::string number, LONG request, Report report) {
  // Reported before the thread exists, so that the reply precedes the first call state.
  report(LINE_REPLY, DWORD(request), 0);
  thread_ = std::thread([this, number = std::move(number), report = std::move(report)] { Run(number, report); });
}

void LineCall::Finish() {
  Drop();
  // Not joinable when never started or already joined, so the destructor may call this again. The
  // call's own thread must not: it would join itself.
  if (thread_.joinable()) thread_.join();
}

HANDLE LineCall::NewPort() {
  // Held while the port is made, so SetConnected(false) waits for it and no port is added after
  // that.
  std::lock_guard lock(mutex_);
  return connected_ ? AddCommPort(modem_.terminal(), modem_.rate()) : nullptr;
}

void LineCall::Run(const std::string& number, const Report& report) {
  report(LINE_CALLSTATE, LINECALLSTATE_DIALING, 0);
  const DWORD error = modem_.Dial(number);
  if (error == ERROR_SUCCESS) {
    SetConnected(true);
    report(LINE_CALLSTATE, LINECALLSTATE_CONNECTED, 0);
    AwaitEnd();
    SetConnected(false);
  }
  if (error == ERROR_LINE_BUSY) report(LINE_CALLSTATE, LINECALLSTATE_BUSY, 0);
  // A call ended by Drop goes to idle without this state.
  if (!stop_.raised()) report(LINE_CALLSTATE, LINECALLSTATE_DISCONNECTED, DisconnectMode(error));
  modem_.HangUp();
  // Set after the modem has hung up but before the report, so that whoever hears of it can make
  // the next call on the line.
  idle_ = true;
  report(LINE_CALLSTATE, LINECALLSTATE_IDLE, 0);
}

void LineCall::AwaitEnd() {
  // No events are asked of the terminal: poll reports a hang-up or an error anyway, and arriving
  // data doesn't wake the thread.
  pollfd watched[] = {{stop_.fd(), POLLIN, 0}, {modem_.terminal()->fd(), 0, 0}};
  while (!PollUntil(watched, modem_.NextCarrierCheck()) && !modem_.CarrierLost()) {
  }
}

void LineCall::SetConnected(bool connected) {
  std::lock_guard lock(mutex_);
  connected_ = connected;
}
