/*
 * Turns the script file that a ScriptFile names into a CompiledScript. The text is read whole, and
 * a ScriptCompiler fills a fresh result by reference, which is handed out if the compile succeeds
 * and dropped otherwise. A configuration run goes further: questions are asked during the compile,
 * then the numbered parameters are queued as setting changes, and last the sign-up server has to
 * be accepted.
 */
#include "duvariv/script/script_file.h"

#include "core/file/path_names.h"
#include "duvariv/script/script_changes.h"
#include "duvariv/script/script_compiler.h"
#include "duvariv/shell/settings/configuration.h"

namespace duvariv {
namespace {

void AddParameters(CompiledScript& script) {
  // The clearing must stand in front of the new values. Otherwise a script with two parameters
  // would leave the third of an earlier run in place.
  script.changes.push_back({SettingChange::Kind::kClear, "DIAL", script.provider});
  for (int number = 1;; ++number) {
    const std::string name = ParameterName(number);
    const ScriptText* value = script.variables.ScriptVariable(name);
    // The first gap ends the list: with PARAMETER1 and PARAMETER3 set, only PARAMETER1 is stored.
    if (!value) return;
    script.changes.push_back({SettingChange::Kind::kSet, "DIAL", script.provider, name, *value});
  }
}

}  // namespace

std::string_view ServerOf(std::string_view variable) {
  if (EqualsNoCase(variable, "POPUSER") || EqualsNoCase(variable, "POPPASSWORD")) return "POPSERVER";
  return EqualsNoCase(variable, "NEWSUSER") || EqualsNoCase(variable, "NEWSPASSWORD") ? "NEWSSERVER" : "";
}

bool CompiledScript::HoldsAnswer(std::string_view variable) const {
  const auto answer = answers.find(std::string(variable));
  // A SET that changes the variable after the question makes this false, as the answer is compared
  // with the present value.
  return answer != answers.end() && answer->second == variables.ValueOf(variable);
}

std::optional<std::string> ReadScriptText(const Configuration& configuration, std::string_view name) {
  const std::string path = configuration.folder() + std::string(name);
  XFile file;
  DWORD error = 0;
  if (name.empty() || !file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error))
    return std::nullopt;
  return file.ReadAll();
}

std::optional<CompiledScript> ScriptFile::Compile(RunMode mode, const Call& call) const {
  return Compile(mode, call, {});
}

std::optional<CompiledScript> ScriptFile::Compile(RunMode mode, const Call& call,
                                                  const StartValues& start_values) const {
  // The header and a check can be had while the site is closed.
  const bool needs_site = mode != RunMode::kHeader && mode != RunMode::kCheck;
  const std::optional<std::string> text = ReadScriptText(configuration_, name_);
  if (!text || (needs_site && !configuration_.site.IsOpen())) return std::nullopt;
  CompiledScript script;
  ScriptCompiler compiler({configuration_, user_, call, start_values, mode, script}, name_, *text);
  if (!compiler.Compile()) return std::nullopt;
  return script;
}

std::optional<CompiledScript> ScriptFile::RunConfiguration(const StartValues& start_values) const {
  std::optional<CompiledScript> script = Compile(RunMode::kConfigure, Call(), start_values);
  if (!script) return std::nullopt;
  AddParameters(*script);
  if (!AcceptSignUpServer(configuration_, *script, user_)) return std::nullopt;
  return script;
}

}  // namespace duvariv
