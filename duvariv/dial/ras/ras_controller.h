// Places and supervises one connection's calls through remote access. Used on the windows' thread only.
#pragma once

#include <atomic>

#include "duvariv/costs/call_log.h"
#include "duvariv/dial/connections/dialler.h"
#include "duvariv/dial/ras/dial_checks.h"
#include "outside/larksmm/smm_link.h"
#include "platform/lines/ras.h"

namespace duvariv {

// Serves one CallOrder over any number of attempts, each of which first hangs up the one before.
// The configuration, the call log and the line state are held by reference, so their owners must
// outlive the controller.
class RasController : public DialController {
 public:
  // `line_state` is what the dial module has reported last.
  RasController(Configuration& configuration, CallLog& calls, WPARAM& line_state, CallOrder order)
      : configuration_(configuration), calls_(calls), line_state_(line_state), order_(std::move(order)) {}
  ~RasController() override;

  std::unique_ptr<ModemPort> OpenModemPort() override;
  void StoreModemSetup(const ModemSetup& setup) override;

  // Stops the monitoring only; a call that is up stays up.
  void Reset() override { is_monitoring_ = false; }
  void EnterCallPhase() override { is_monitoring_ = false; }
  void Dial(ScriptFlags& flags) override;
  bool CheckProgress(ScriptFlags& flags) override;
  bool OnConnected() override;
  void StartHangUp(ScriptFlags& flags) override;
  bool PollHangUp(ScriptFlags& flags) override;
  bool HangUp() override;

  // Until Prepare has succeeded the answer is yes, since the entry's kind isn't known yet.
  bool HasBuiltInScript() const override { return !prepared_ || prepared_->uses_built_in_script; }
  // A link alone isn't enough: the dial module must also have reported a state since Dial set it
  // to zero.
  bool IsLineOpen() const override { return link_ && line_state_ != 0; }
  std::string ReadLine() override;
  void SendToLine(std::string_view& bytes) override;
  bool EndLineScript() override { return link_ && link_->Finish(); }

  bool LineIsUp() override;
  bool IsMonitoring() const override { return is_monitoring_; }
  void SetMonitoring(bool on) override { is_monitoring_ = on; }
  std::optional<LineCounters> Statistics() override;

 private:
  HWND Owner() const;
  bool Prepare();
  bool PollStatus(ScriptFlags& flags);
  bool TakeProjection();
  void ForgetCall();

  Configuration& configuration_;
  CallLog& calls_;
  // Refers to the dialler's own field, so what SetLineState stores there is seen here at once.
  WPARAM& line_state_;
  const CallOrder order_;
  std::optional<PreparedEntry> prepared_;
  HRASCONN connection_ = 0;
  std::shared_ptr<std::atomic<bool>> has_outcome_;  // the notifier sets it, on its own thread
  // Present only for a built-in script, from Dial until the call is connected or forgotten.
  std::optional<outside::SmmLink> link_;
  // is_hanging_up_ holds from an accepted hang-up until ForgetCall.
  bool is_hanging_up_ = false, is_monitoring_ = false;
};

}  // namespace duvariv
