// The configuration section. Its questions are asked while it is compiled; what it stores is only collected.
#include <algorithm>

#include "duvariv/script/script_compiler.h"
#include "duvariv/script/strings.h"
#include "duvariv/shell/settings/configuration.h"

namespace duvariv {

// ReadQuestion comes first in the condition because it moves the lexer over the lines of the
// question and reports their errors, which is needed even where nothing is created. After it, an
// answer goes to three places: the answers, the script variable and, with SAVE, the collected
// changes.
void ScriptCompiler::CompileAsk() {
  const std::string name = lexer_.Word();
  const bool saves = lexer_.AcceptWord("SAVE");
  lexer_.ExpectLineEnd();
  ScriptQuestion question{.title = configure_title_};
  if (!ReadQuestion(question) || !IsCreating() || lexer_.has_failed()) return;
  const bool has_field = question.type > ScriptQuestion::Type::kNoYes;
  if (IsPasswordName(name) && has_field)
    question.type = ScriptQuestion::Type::kPassword;  // The start value must not stand on the screen.

  const std::optional<std::string> answer = Answer(name, question);
  // No answer means that the question was cancelled. That stops the compile without an error
  // message.
  if (!answer) {
    is_stopped_ = true;
    return;
  }
  job_.result.answers[name] = *answer;
  // Answer has updated the start value in the question, so this compares with what the field
  // showed. The test of `kept` is needed as well: if the field showed "abc" and the user left it,
  // Answer may return the script's own "xyz", which differs from "abc" though nobody typed it.
  if (question.type == ScriptQuestion::Type::kPassword && !answer->empty() && *answer != question.start_value &&
      !job_.result.kept.contains(name))
    job_.result.entered_passwords.push_back(*answer);
  // The variable must be set before the change is collected, which reads it back to get the text
  // together with its secret mark.
  variables_.SetScriptVariable(name, {*answer, question.type == ScriptQuestion::Type::kPassword});
  if (saves && !(answer->empty() && job_.configuration.account.is_from_wizard))
    job_.result.changes.push_back(
        {SettingChange::Kind::kSet, "ACCESS", job_.result.provider, name, *variables_.ScriptVariable(name)});
}

// The quoted lines come first. The first line without a quote ends them, stays current and must
// hold FETCH, then optionally EMPTY, the type and optionally a label.
bool ScriptCompiler::ReadQuestion(ScriptQuestion& question) {
  // In the order of ScriptQuestion::Type, from 1.
  static constexpr std::string_view kTypes[] = {"NONE",  "YESNO",  "NOYES", "TEXT",  "PTEXT",
                                                "LOCAL", "DOMAIN", "IPDOT", "SERVER"};
  while (NextLine() && lexer_.AtQuote()) {
    question.lines.push_back(lexer_.ShownString());
    lexer_.ExpectLineEnd();
  }
  if (!lexer_.AcceptWord("FETCH")) {
    lexer_.Error(text::kFetchExpected);
    lexer_.DropLine();
    return false;
  }
  question.may_be_empty = lexer_.AcceptWord("EMPTY");
  const std::string type = lexer_.Word();
  question.label = lexer_.OptionalString().value_or(ScriptText()).text;
  const auto known = std::ranges::find(kTypes, type);
  if (known == std::end(kTypes)) {
    lexer_.Error(text::kUnknownFetchType, type);
    return false;
  }
  // "TEXT" is at index 3 and becomes type 4, so a new type has to be put at the same place in the
  // table and in the enumeration.
  question.type = static_cast<ScriptQuestion::Type>(known - kTypes + 1);
  return true;
}

// An account from the wizard gets its answers without a question: the variable's value or, failing
// that, the default button of a yes/no question. Otherwise the start value is built up in steps,
// each of which may replace the one before, and then the user is asked.
std::optional<std::string> ScriptCompiler::Answer(const std::string& name, ScriptQuestion& question) {
  using enum ScriptQuestion::Type;
  const Configuration& configuration = job_.configuration;
  const std::string value = variables_.ValueOf(name);
  if (configuration.account.is_from_wizard)
    return !value.empty() ? value : question.type == kYesNo ? "YES" : question.type == kNoYes ? "NO" : "";

  const std::string& provider = job_.result.provider;
  question.start_value = question.type == kPassword ? configuration.site.Read().GetString("ACCESS", provider, name)
                                                    : configuration.settings().GetString("ACCESS", provider, name);
  const ScriptText* variable = variables_.ScriptVariable(name);
  // A secret value may fill the field of a password only, since other fields would show it.
  if (question.start_value.empty() && variable && (question.type == kPassword || !variable->is_secret))
    question.start_value = value;
  // Remembered before the value set now takes its place, because an unchanged login has to go back
  // to the script as this one.
  const std::string own = question.start_value;
  if (const auto set_now = job_.start_values.find(name); set_now != job_.start_values.end()) {
    question.start_value = set_now->second;
    question.may_be_empty = question.may_be_empty || set_now->second.empty();  // what is set now will do
  }
  if (question.type == kPassword && IsForOtherServer(name)) question.start_value.clear();
  std::optional<std::string> answer = job_.user.Ask(question);
  // The same variable can be asked for twice, and a mark from the first time must not outlive a
  // new answer.
  job_.result.kept.erase(name);
  const bool is_unchanged = answer && !answer->empty() && *answer == question.start_value;
  // With "new" set now and "old" as the script's last answer, leaving "new" in the field yields
  // "old" and marks the name as kept. Typing anything else yields what was typed.
  if (is_unchanged && !ServerOf(name).empty() && job_.start_values.contains(name)) {
    job_.result.kept.insert(name);
    answer = own;
  }
  return answer;
}

// Whether the script or an answer has just named another server than the one whose password is known.
bool ScriptCompiler::IsForOtherServer(std::string_view password) const {
  const bool is_of_server = !ServerOf(password).empty();
  const std::string server(is_of_server ? ServerOf(password) : "POPSERVER");
  const ScriptText* const named = variables_.ScriptVariable(server);
  const std::string given = job_.configuration.settings().GetString("ACCESS", job_.result.provider, server);
  const auto set_now = job_.start_values.find(server);
  // What is set now goes before what is stored. If "a" is stored, nothing is set now and the
  // script names "c", the password counts as foreign. If "b" is set now, the script's "c" counts
  // only when the user has answered it himself.
  const std::string known = set_now != job_.start_values.end() ? set_now->second : given;
  if (!named || EqualsNoCase(named->text, known)) return false;
  // A script doesn't undo that the user has chosen another server since.
  if (!known.empty() && !EqualsNoCase(known, given) && !job_.result.HoldsAnswer(server)) return false;
  // Without a server, the password is one that another user of the installation has for his own.
  return !known.empty() || is_of_server;
}

// Reads `[section sub]*`, `[section sub]key=value` or `[section sub]key+value`. The sub name may
// be empty, the section may not.
void ScriptCompiler::CompileIni() {
  const auto fail = [&](unsigned message) {
    lexer_.Error(message);
    lexer_.DropLine();
  };
  SettingChange change;
  bool is_named_by_secret = false;  // Names are stored and logged in the clear.
  const auto read_name = [&](std::string_view signs) {
    ScriptText name = lexer_.Name(signs);
    is_named_by_secret |= name.is_secret;
    return std::move(name.text);
  };
  if (!lexer_.Accept('[')) return fail(text::kOpenBracketExpected);
  change.section = read_name("]");
  change.sub = read_name("]");
  if (change.section.empty() || !lexer_.Accept(']')) return fail(text::kCloseBracketExpected);

  if (lexer_.Accept('*')) {
    change.kind = SettingChange::Kind::kClear;
  } else {
    change.key = read_name("=+");
    const bool adds = lexer_.Accept('+');
    if (change.key.empty() || (!adds && !lexer_.Accept('='))) return fail(text::kIniEntryMissing);
    change.kind = adds ? SettingChange::Kind::kAdd : SettingChange::Kind::kSet;
    // A missing value is no error: `key=` sets an empty text.
    change.value = lexer_.OptionalString().value_or(ScriptText());
  }
  // A change with a secret in one of its names is left out without an error.
  if (IsCreating() && !is_named_by_secret) job_.result.changes.push_back(std::move(change));
}

}  // namespace duvariv
