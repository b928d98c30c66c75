// The statements of the dial and abandon sections, and of the universal modem's file.
#include <algorithm>

#include "duvariv/script/control_statements.h"
#include "duvariv/script/line_statements.h"
#include "duvariv/script/script_compiler.h"
#include "duvariv/script/strings.h"

namespace duvariv {

// The list in the result owns the statement, and the pointer returned is for linking statements to
// each other. It is null whenever nothing is being created, so callers have to test it before use.
template <class Kind, class... Arguments>
Kind* ScriptCompiler::Add(Arguments&&... arguments) {
  if (!IsCreating()) return nullptr;
  auto statement = std::make_unique<Kind>(std::forward<Arguments>(arguments)...);
  Kind* added = statement.get();
  job_.result.statements.push_back(std::move(statement));
  return added;
}

void ScriptCompiler::AddAction(std::string trace, std::optional<std::string> argument,
                               std::function<void(ScriptRuntime&)> action) {
  Add<ActionStatement>(std::move(trace), std::move(argument), std::move(action));
}

void ScriptCompiler::CompileShownText(Keyword keyword) {
  const std::string shown = lexer_.String().text;
  if (keyword == Keyword::kNote) return AddAction("NOTE", shown, nullptr);
  // The text is captured by value, as the action runs long after the line was read.
  AddAction("TEXT", shown, [shown](ScriptRuntime& runtime) { runtime.ShowText(shown); });
}

// False after an error that leaves the rest of the line without meaning.
bool ScriptCompiler::CompileAction(Keyword keyword) {
  // `has_protocol_` is set only when a ProtocolStatement was really made, so this error can't come
  // up while a script is checked. IsCreating also spares lines that a GOTO passes over.
  if (section_ == RunMode::kDial && has_protocol_ && IsCreating()) {
    lexer_.Error(text::kActionAfterProtocol);
    return false;
  }
  if (keyword == Keyword::kDial) {
    // Noted in every mode and section, since a mere check has to find it out too.
    job_.result.can_dial = true;
    if (IsCreating() && job_.call.modem_file) {
      // The modem file gets a compiler of its own but the same job, so its statements land in the
      // same list, in front of the CallStatement added below.
      ScriptCompiler modem(job_, kModemFileName, *job_.call.modem_file);
      // A new compiler starts in the dial section. Without this, one made for the abandon section
      // would create nothing.
      modem.section_ = section_;
      is_stopped_ = !modem.CompileModem();
    }
    if (section_ == RunMode::kDial) Add<CallStatement>(CallStatement::Kind::kDial);
  } else if (keyword == Keyword::kHangUp) {
    Add<CallStatement>(CallStatement::Kind::kHangUp);
  } else if (keyword == Keyword::kProtocol) {
    // RESET is accepted here but makes no statement; only in the modem file does it have an
    // effect. The two functions called after it read nothing from the line unless the keyword is
    // theirs.
    CompileProtocol();
  } else if (keyword != Keyword::kReset && !CompileLineStatement(keyword) && !CompileControlStatement(keyword)) {
    lexer_.Error(text::kUnknownCommand);
    return false;
  }
  return true;
}

// These two return false for a keyword that isn't theirs.
bool ScriptCompiler::CompileLineStatement(Keyword keyword) {
  switch (keyword) {
    case Keyword::kSend:
      // An empty text is valid and sends nothing, so it gets no statement.
      if (std::string sent = lexer_.String().text; !sent.empty()) Add<SendStatement>(std::move(sent));
      return true;
    case Keyword::kSendEcho:
      CompileSendEcho();
      return true;
    case Keyword::kWait:
      CompileWait();
      return true;
    case Keyword::kSelect: {
      // Read in a statement of its own because C++ doesn't fix the order in which arguments are
      // evaluated, and the number stands in front of the text.
      const unsigned seconds = lexer_.Number();
      OpenSelect(seconds, lexer_.String().text);
      // The next keyword has to be CASE. The loop that reads the keywords tests the flag and
      // clears it.
      expects_case_ = true;
      return true;
    }
    case Keyword::kCase:
      AddCase(lexer_.String().text);
      return true;
    case Keyword::kEndSelect:
      CloseSelect();
      return true;
    case Keyword::kFetch:
      CompileFetch();
      return true;
    default:
      return false;
  }
}

bool ScriptCompiler::CompileControlStatement(Keyword keyword) {
  switch (keyword) {
    case Keyword::kJump: {
      const std::string label = lexer_.Word();
      // JUMP acts at run time: the action leaves the label in the runtime, and nothing here looks
      // whether it exists.
      AddAction("JUMP " + label, {}, [label](ScriptRuntime& runtime) { runtime.pending_label = label; });
      return true;
    }
    case Keyword::kEndJump:
      Add<EndJumpStatement>(lexer_.Word());
      return true;
    case Keyword::kNoCharge:
      AddAction("NOCHARGE", {}, [](ScriptRuntime& runtime) { runtime.listener().OnNoCharge(); });
      return true;
    case Keyword::kFail:
      AddAction("FAIL", {}, [](ScriptRuntime& runtime) { runtime.flags.failed = true; });
      return true;
    case Keyword::kShow: {
      const bool on = lexer_.Boolean();
      AddAction(on ? "SHOW ON" : "SHOW OFF", {}, [on](ScriptRuntime& runtime) { runtime.Show(on); });
      return true;
    }
    case Keyword::kReport: {
      const bool on = lexer_.Boolean();
      AddAction(on ? "REPORT ON" : "REPORT OFF", {}, [on](ScriptRuntime& runtime) { runtime.Report(on); });
      return true;
    }
    case Keyword::kRepeat: {
      const unsigned count = lexer_.Number();
      AddAction("REPEAT " + std::to_string(count), {},
                [count](ScriptRuntime& runtime) { runtime.SetRepeatPoint(count); });
      return true;
    }
    default:
      return false;
  }
}

// `WAIT 5` becomes a plain delay of 5. `WAIT 30 "CONNECT" FAIL "BUSY"` becomes a match with one
// text for success and one for failure. A `*` between the texts is skipped.
void ScriptCompiler::CompileWait() {
  const auto read_texts = [&] {
    std::vector<std::string> texts;
    for (;;) {
      // Each round takes at least one character, and anything but a quote or `*` ends the list, so
      // the loop ends at the end of the line at the latest.
      if (lexer_.AtQuote())
        texts.push_back(lexer_.String().text);
      else if (!lexer_.Accept('*'))
        return texts;
    }
  };
  const unsigned seconds = lexer_.Number();
  std::vector<std::string> successes = read_texts(), failures;
  if (lexer_.AcceptWord("FAIL")) {
    failures = read_texts();
  } else if (!lexer_.AtLineEnd()) {
    lexer_.Error(text::kFailExpected);
    lexer_.DropLine();
  }
  if (successes.empty() && failures.empty())
    Add<DelayStatement>(seconds);
  else
    Add<MatchStatement>(seconds, std::move(successes), failures);
}

// A short form for a SEND and a SELECT with a single empty CASE. "ls\r" is sent as it stands, and
// then "ls" is waited for, without the carriage return. A text that doesn't end in one makes no
// statements.
void ScriptCompiler::CompileSendEcho() {
  std::string sent = lexer_.String().text;
  const unsigned seconds = lexer_.Number();
  std::string message = lexer_.String().text;
  if (!sent.ends_with('\r')) return;
  Add<SendStatement>(sent);
  sent.pop_back();
  if (sent.empty()) return;  // there is no echo to wait for
  OpenSelect(seconds, std::move(message));
  AddCase(std::move(sent));
  CloseSelect();
}

// Null is pushed too, so that a nested SELECT that isn't made still has an entry for its ENDSELECT
// to take off.
void ScriptCompiler::OpenSelect(unsigned seconds, std::string message) {
  selects_.push_back(Add<SelectStatement>(seconds, std::move(message)));
}

void ScriptCompiler::AddCase(std::string text) {
  if (selects_.empty()) return lexer_.Error(text::kCaseOutsideSelect);
  SelectStatement* select = selects_.back();
  // The CaseStatement gets its copy of the text before the original is moved into the SELECT. If
  // either statement wasn't made, there is nothing to link.
  if (Statement* body = select ? Add<CaseStatement>(*select, text) : nullptr) select->AddCase(std::move(text), body);
}

// A SELECT that was made gets its end even where a GOTO passes over it.
void ScriptCompiler::CloseSelect() {
  if (selects_.empty()) return lexer_.Error(text::kEndSelectOutsideSelect);
  // This bypasses Add, which would give null during a GOTO. A CaseStatement without a text marks
  // the end.
  if (SelectStatement* select = selects_.back())
    select->SetEnd(job_.result.statements.emplace_back(std::make_unique<CaseStatement>(*select, std::nullopt)).get());
  selects_.pop_back();
}

void ScriptCompiler::CompileFetch() {
  static constexpr std::pair<std::string_view, FetchStatement::Target> kTargets[] = {
      {"IP", &TcpIpSettings::address},
      {"GATEWAY", &TcpIpSettings::gateway},
      {"DNS1", &TcpIpSettings::first_name_server},
      {"DNS2", &TcpIpSettings::second_name_server},
  };
  const unsigned seconds = lexer_.Number();
  const std::string name = lexer_.Word();
  const auto target = std::ranges::find_if(kTargets, [&](const auto& known) { return known.first == name; });
  // The name is checked while compiling, so a misspelt address is reported before anything is
  // dialled.
  if (target == std::end(kTargets)) return lexer_.Error(text::kUnknownAddress);
  Add<FetchStatement>(seconds, name, target->second);
}

// The options are tried one after another and so must stand in this order: authentication, ASYNC,
// PFC, ACFC, GETIP. SLIP needs no assignment, being the default of LinkOptions.
void ScriptCompiler::CompileProtocol() {
  LinkOptions link;
  if (lexer_.AcceptWord("CSLIP")) {
    link.protocol = LinkOptions::Protocol::kCslip;
  } else if (lexer_.AcceptWord("PPP")) {
    link.protocol = LinkOptions::Protocol::kPpp;
    // When PAP matches, CHAP isn't tried, which leaves the next word to be read as the user.
    if (const bool is_pap = lexer_.AcceptWord("PAP"); is_pap || lexer_.AcceptWord("CHAP")) {
      link.authentication = is_pap ? LinkOptions::Authentication::kPap : LinkOptions::Authentication::kChap;
      link.user = lexer_.Name().text;
      link.password = lexer_.Name().text;
    }
    // ASYNC, PFC and ACFC are checked for their form, and their values are dropped.
    lexer_.AcceptWord("ASYNC");
    for (const std::string_view option : {"PFC", "ACFC"}) {
      if (!lexer_.AcceptWord(option)) continue;
      if (!lexer_.Accept('=')) lexer_.Error(text::kEqualsExpected);
      lexer_.Boolean();
    }
    link.gets_address = lexer_.AcceptWord("GETIP");
  } else if (!lexer_.AcceptWord("SLIP")) {
    lexer_.Error(text::kUnknownProtocol);
    lexer_.DropLine();
  }
  // In other sections, or while only parsing, the line has been checked by now and leaves no trace
  // in the result.
  if (section_ != RunMode::kDial || !Add<ProtocolStatement>()) return;
  // Has to come before the move below, which takes the password out of `link`. From here on it is
  // masked in error messages.
  variables_.AddSecret(link.password);
  job_.result.link = std::move(link);
  has_protocol_ = true;
}

// ---- The universal modem

bool ScriptCompiler::CompileModem() {
  // The modem file sees ISDN as NO. The variables are held by reference and outlive this compiler,
  // so the former value is put back after the last line.
  const std::string isdn = variables_.ValueOf("ISDN");
  variables_.SetScriptVariable("ISDN", {"NO"});
  for (Keyword keyword = NextKeyword(); keyword != Keyword::kEnd; keyword = NextKeyword()) {
    // The flag is cleared with every keyword, so it concerns just the one that follows SELECT.
    if (std::exchange(expects_case_, false) && keyword != Keyword::kCase) lexer_.Error(text::kCaseExpected);
    // Dropping the rest keeps ExpectLineEnd from reporting a second error for the same line.
    if (!CompileModemStatement(keyword)) lexer_.DropLine();
    lexer_.ExpectLineEnd();
  }
  variables_.SetScriptVariable("ISDN", {isdn});
  return Finish();
}

bool ScriptCompiler::CompileModemStatement(Keyword keyword) {
  if (keyword == Keyword::kIdent) return false;  // the installation puts this line in front
  if (keyword == Keyword::kSet) {
    CompileSet();
  } else if (keyword == Keyword::kNote || keyword == Keyword::kText) {
    CompileShownText(keyword);
  } else if (keyword == Keyword::kReset) {
    Add<ResetStatement>(lexer_.Number());
  } else if (keyword == Keyword::kModemInit) {
    // No operator gives '\0', which is reported. The first one found is taken, and the text after
    // it is the operand.
    const char operation = lexer_.Accept('=') ? '=' : lexer_.Accept('+') ? '+' : lexer_.Accept('*') ? '*' : '\0';
    if (!operation) {
      lexer_.Error(text::kModemInitOperator);
      return false;
    }
    const std::string value = lexer_.String().text;
    AddAction(std::string("MODEMINIT ") + operation, value,
              [=](ScriptRuntime& runtime) { ChangeModemSetup(runtime.modem_setup, operation, value); });
  } else if (!CompileLineStatement(keyword) && !CompileControlStatement(keyword)) {
    lexer_.Error(text::kUnknownModemCommand);
    return false;
  }
  return true;
}

}  // namespace duvariv
