// The statements that steer the call and the script itself.
#pragma once

#include "duvariv/script/script_runtime.h"

namespace duvariv {

// Prints its trace line, does one thing, and is complete.
class ActionStatement : public Statement {
 public:
  using Action = std::function<void(ScriptRuntime&)>;
  ActionStatement(std::string trace, std::optional<std::string> argument, Action action)
      : trace_(std::move(trace)), argument_(std::move(argument)), action_(std::move(action)) {}
  void Enter(ScriptRuntime& runtime) override { runtime.ScriptTrace(trace_, argument_); }
  bool Step(ScriptRuntime& runtime) override;

 private:
  const std::string trace_;
  const std::optional<std::string> argument_;
  const Action action_;
};

class EndJumpStatement : public Statement {
 public:
  explicit EndJumpStatement(std::string label) : label_(std::move(label)) {}
  void Enter(ScriptRuntime& runtime) override { runtime.ScriptTrace("ENDJUMP " + label_); }
  bool Skip(ScriptRuntime& runtime) override;

 private:
  const std::string label_;
};

class CallStatement : public Statement {
 public:
  enum class Kind { kDial, kHangUp };
  explicit CallStatement(Kind kind) : kind_(kind) {}
  void Enter(ScriptRuntime& runtime) override;
  bool Step(ScriptRuntime& runtime) override;

 private:
  const Kind kind_;
};

// Hands the line over to the network protocol, and waits until that is up.
class ProtocolStatement : public Statement {
 public:
  void Enter(ScriptRuntime& runtime) override;
  bool Step(ScriptRuntime& runtime) override { return runtime.line().CheckProgress(runtime.flags); }
};

// MODEMINIT: "=" sets the init string, "+" adds to it, "*" sets one "name=value".
void ChangeModemSetup(ModemSetup& setup, char operation, const std::string& text);

}  // namespace duvariv
