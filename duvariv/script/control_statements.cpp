/*
 * Starts calls, ends them and hands the line to the protocol, and keeps the modem setup that goes
 * with them. Enter starts the work on the line, Step tells when it is complete, and failures go
 * into runtime.flags.
 */
#include "duvariv/script/control_statements.h"

namespace duvariv {

bool ActionStatement::Step(ScriptRuntime& runtime) {
  if (action_) action_(runtime);
  return true;
}

bool EndJumpStatement::Skip(ScriptRuntime& runtime) {
  // Only its own label ends the jump; with another one pending, the jump goes on past here.
  if (runtime.pending_label == label_) runtime.pending_label.reset();
  return Statement::Skip(runtime);
}

void CallStatement::Enter(ScriptRuntime& runtime) {
  runtime.ScriptTrace(kind_ == Kind::kDial ? "DIAL" : "HANGUP");
  // Asked before ClosePort, after which the port may be gone.
  const bool used_port = runtime.port() != nullptr;
  runtime.ClosePort();
  if (used_port) runtime.line().StoreModemSetup(runtime.modem_setup);
  runtime.line().EnterCallPhase();
  if (kind_ == Kind::kDial)
    runtime.line().Dial(runtime.flags);
  else
    runtime.line().StartHangUp(runtime.flags);
}

bool CallStatement::Step(ScriptRuntime& runtime) {
  ScriptLine& line = runtime.line();
  return line.CheckProgress(runtime.flags) || !line.HasBuiltInScript() || line.IsLineOpen();
}

void ProtocolStatement::Enter(ScriptRuntime& runtime) {
  runtime.ScriptTrace("PROTOCOL");
  if (runtime.line().HasBuiltInScript() && !runtime.line().EndLineScript()) runtime.flags.failed = true;
}

void ChangeModemSetup(ModemSetup& setup, char operation, const std::string& text) {
  if (operation == '=') setup.init = text;
  if (operation == '+') setup.init += text;
  const std::size_t equals = text.find('=');
  if (operation != '*' || equals == text.npos) return;
  // The "=" stays in the name, so "S7=60" replaces "s7=45" but leaves "S70=1" alone.
  const std::string_view name = std::string_view(text).substr(0, equals + 1);
  std::erase_if(setup.settings, [&](const std::string& known) { return StartsWithNoCase(known, name); });
  setup.settings.push_back(text);
}

}  // namespace duvariv
