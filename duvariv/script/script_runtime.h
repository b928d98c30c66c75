// Runs the compiled statements of a script, a step at each tick of the dial dialog's timer:
//
//   runtime.StartScript(trace);
//   at each tick:   runtime.ReadLine();   if (runtime.Step()) runtime.NextStatement(message);
//   until IsRunning() is false; flags.failed then says how it went
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "duvariv/script/script_line.h"
#include "duvariv/script/script_variables.h"
#include "platform/base/clock.h"

namespace duvariv {

class ScriptRuntime;
struct TcpIpSettings;

class Statement {
 public:
  virtual ~Statement() = default;
  virtual void Enter(ScriptRuntime& runtime) = 0;     // it has become the current one
  virtual bool Step(ScriptRuntime&) { return true; }  // true when it is complete
  virtual bool Skip(ScriptRuntime& runtime);          // true when it is to be passed over
};
using StatementList = std::vector<std::unique_ptr<Statement>>;

class ScriptRuntime {
 public:
  struct Surroundings {
    ScriptLine& line;
    ScriptListener& listener;
    TcpIpSettings& tcp_ip;
    std::function<DWORD()> ticks = GetTickCount;
  };

  ScriptRuntime(StatementList statements, Secrets secrets, Surroundings surroundings);

  bool IsEmpty() const { return statements_.empty(); }
  void StartScript(bool trace);
  void Stop();
  bool IsRunning() const { return current_.has_value(); }
  void ReadLine();
  bool Step();  // true when the current statement is complete or has failed
  // `failure` is the text that says that the script has failed for good.
  void NextStatement(unsigned failure);
  void FlushEcho();
  void ClosePort();  // Also leaves port mode.

  ScriptFlags flags;

  // ---- For the statements

  ScriptLine& line() const { return around_.line; }
  ScriptListener& listener() const { return around_.listener; }
  TcpIpSettings& tcp_ip() const { return around_.tcp_ip; }
  DWORD Deadline(unsigned seconds) const { return around_.ticks() + seconds * 1000; }
  bool HasPassed(DWORD deadline) const { return static_cast<std::int32_t>(around_.ticks() - deadline) >= 0; }

  // Until DIAL, the script talks to the universal modem's port.
  bool IsInPortMode() const { return port_mode_; }
  ModemPort* port() const { return port_.get(); }
  bool IsLineReachable() const { return port_mode_ || line().HasBuiltInScript(); }
  bool IsLineQuiet() const { return quiet_ticks_ >= kQuietTicks; }
  void DropReceived();  // Also counts the line as quiet.

  void NoteSent(std::string_view text);
  // The text from the line that a script has named as a failure. After the password, it refuses the login. It would do
  // so at each further call, which would be paid for in vain.
  void OnFailureText();

  const std::string& received() const { return received_; }
  void Consume(std::size_t count);

  // One line, with each argument in quotes behind the text, when the trace is on.
  void ScriptTrace(std::string_view text, std::optional<std::string_view> argument = std::nullopt);
  std::string Quote(std::string_view argument) const;
  void ShowText(std::string_view text);  // as a line of its own
  void Show(bool on);
  void Report(bool on);
  void SetRepeatPoint(unsigned count);

  Statement* jump_target = nullptr;
  std::optional<std::string> pending_label;  // of a JUMP that looks for its ENDJUMP
  ModemSetup modem_setup;

 private:
  static constexpr int kQuietTicks = 3;

  struct RepeatPoint {
    std::size_t index;
    unsigned count;  // 0: without end
    int show_level;
    bool reports;
  };

  void BeginAttempt();
  void EnterFrom(std::size_t index);
  void Repeat();
  void Output(std::string_view masked, bool to_log);
  void EndLogLine();

  const StatementList statements_;
  const Secrets secrets_;
  const Surroundings around_;
  std::optional<std::size_t> current_;
  std::optional<RepeatPoint> repeat_;
  bool traces_ = false, reports_ = false;
  int show_level_ = 0;  // the line's text is shown from 0 up

  bool port_mode_ = false;
  std::unique_ptr<ModemPort> port_;
  bool has_sent_password_ = false;
  int quiet_ticks_ = 0;
  std::string received_;
  std::string echo_;  // has arrived and hasn't been shown
  bool is_log_mid_line_ = false;
};

}  // namespace duvariv
