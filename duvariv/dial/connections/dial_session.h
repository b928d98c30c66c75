// What stands behind the dial dialog: one connection, from the press of its button until it has been hung up.
//
//   idle -> dialling -> connected        the script runs, a step at each Tick
//           dialling -> hanging up -> idle        after a failure, or Stop
//           dialling -> redialling -> dialling    RedialNow
//
// A direct connection goes from idle to connected at once.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "duvariv/costs/call_log.h"
#include "duvariv/dial/connections/dialler.h"

namespace duvariv {

class DialSession : private ScriptListener {
 public:
  enum class State { kIdle, kDialling, kHangingUp, kRedialling, kConnected };

  struct Request {
    HWND owner = 0;  // of the dialler's alerts
    ConnectionEntry connection;
    DialSettings settings;
    bool traces = false;
  };

  // `show` takes the lines that say how the call is getting on.
  DialSession(Configuration& configuration, CallLog& calls, std::function<void(std::string_view)> show,
              std::function<DWORD()> ticks = GetTickCount);
  ~DialSession() override;

  // Stays idle when the script has errors, which the user is told of.
  void Connect(Request request, ScriptUser& user);
  void Redial();  // after the line has dropped; needs CanRedial()
  void RedialNow();
  void StartHangUp();
  // Every 100 ms while IsBusy().
  void Tick();
  // Hangs up if need be, and waits for that.
  void End();

  State state() const { return state_; }
  bool IsBusy() const { return state_ != State::kIdle && state_ != State::kConnected; }
  bool CanRedial() const { return script_ != nullptr; }
  unsigned attempt() const { return attempt_; }
  unsigned failure() const { return failure_; }  // the number of a text that says how the last try ended, or 0
  const ConnectionEntry* connection() const { return request_ ? &request_->connection : nullptr; }
  DialController* controller() const { return controller_.get(); }

 private:
  void ShowLine(std::string_view text) override;
  void ShowEcho(std::string_view text) override;
  void OnNoCharge() override { calls_.AbortCall(); }
  void OnNewAttempt() override;
  void OnTooManyRetries() override;

  void Show(unsigned text);
  bool TakeProvider(ScriptUser& user);
  void ConnectDirectly();
  bool PrepareDialling(ScriptUser& user);
  std::optional<unsigned> FindUniversalModem(ScriptFile::Call& call);
  void StartScript(unsigned message);
  void StepScript();
  void OnScriptEnded();
  void Forget();

  Configuration& configuration_;
  CallLog& calls_;
  const std::function<void(std::string_view)> show_;
  const std::function<DWORD()> ticks_;
  State state_ = State::kIdle;
  std::optional<Request> request_;
  std::unique_ptr<DialController> controller_;
  std::unique_ptr<ScriptRuntime> script_;
  unsigned attempt_ = 0, failure_ = 0;
  bool has_shown_failure_ = false, is_ticking_ = false;
  bool is_mid_line_ = false;  // what was shown last
};

}  // namespace duvariv
