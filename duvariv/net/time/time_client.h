// Asks a time server for the time by UDP, every 15 seconds until it answers, and says how the clock compares. It lives
// on the windows' thread.
#pragma once

#include <memory>
#include <string>

#include "core/app/tick_timer.h"
#include "duvariv/net/session/reporter.h"
#include "duvariv/net/session/socket_session.h"

namespace duvariv {

class TimeClient {
 public:
  explicit TimeClient(Reporter& reporter) : reporter_(reporter) {}

  struct Options {
    std::string server;
    bool set_clock = false;
    bool at_once = false;  // If not, the first request waits for the first tick.
  };
  // A check that is under way goes on, unless this one is wanted at once.
  void StartTimeCheck(Options options);
  void StopTimeChecks();
  bool IsBusy() const { return session_ != nullptr; }

 private:
  void OnTimeEvent(SessionEvent event);
  void OnTimeTick();
  void OnTimeReply();
  void SendRequest();

  Reporter& reporter_;
  Options options_;
  std::unique_ptr<SocketSession> session_;
  core::TickTimer timer_;
  DWORD request_tick_ = 0;
  bool awaits_reply_ = false;
  int requests_left_ = 0;
};

}  // namespace duvariv
