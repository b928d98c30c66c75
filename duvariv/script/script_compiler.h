// One pass over a script, for ScriptFile. Each section has a source file of its own: script_compiler.cpp (the file as a
// whole), script_compiler_dial.cpp and script_compiler_configure.cpp.
#pragma once

#include "duvariv/script/script_file.h"
#include "duvariv/script/script_lexer.h"

namespace duvariv {

class SelectStatement;

// kEnd is the end of the file, or an error after which nothing more is read.
enum class Keyword {
  kAbandon,
  kAsk,
  kCase,
  kConfigure,
  kContinue,
  kCountry,
  kCslip,
  kDial,
  kEndJump,
  kEndSelect,
  kEnd,
  kFail,
  kFetch,
  kFtp,
  kGoto,
  kHangUp,
  kIdent,
  kIni,
  kIf,
  kJump,
  kLabel,
  kModemInit,
  kNoCharge,
  kNote,
  kPop,
  kPpp,
  kProtocol,
  kPulse,
  kReport,
  kRepeat,
  kReset,
  kSave,
  kSelect,
  kSend,
  kSendEcho,
  kSet,
  kShow,
  kSlip,
  kTag,
  kText,
  kTone,
  kWait,
  kWww,
};

inline std::string ParameterName(int number) { return "PARAMETER" + std::to_string(number); }

class ScriptCompiler {
 public:
  struct Job {
    Configuration& configuration;
    ScriptUser& user;
    const ScriptFile::Call& call;
    const StartValues& start_values;
    RunMode mode;
    CompiledScript& result;
  };

  ScriptCompiler(const Job& job, std::string file_name, std::string_view text);
  [[nodiscard]] bool Compile();

 private:
  // ---- The file
  // While a script is checked, and on the way to a GOTO's label, lines are parsed and nothing is made of them.
  bool IsOnlyParsing() const { return job_.mode == RunMode::kCheck || goto_label_.has_value(); }
  bool IsCreating() const { return !IsOnlyParsing() && job_.mode == section_; }
  bool NextLine();
  Keyword NextKeyword();
  bool ReadDirective(Keyword keyword);
  bool CompileIdentity();
  void SetPredefinedVariables();
  Keyword CompileHeaderRest();
  bool BeginSection(Keyword keyword);
  void CompileLine(Keyword keyword);
  void CompileSet();
  bool Finish();

  // ---- The dial and abandon sections, and the modem file
  template <class Kind, class... Arguments>
  Kind* Add(Arguments&&... arguments);
  void AddAction(std::string trace, std::optional<std::string> argument, std::function<void(ScriptRuntime&)> action);
  void CompileShownText(Keyword keyword);
  bool CompileAction(Keyword keyword);
  bool CompileLineStatement(Keyword keyword);
  bool CompileControlStatement(Keyword keyword);
  bool CompileModem();
  bool CompileModemStatement(Keyword keyword);
  void CompileWait();
  void CompileSendEcho();
  void CompileFetch();
  void CompileProtocol();
  void OpenSelect(unsigned seconds, std::string message);
  void AddCase(std::string text);
  void CloseSelect();

  // ---- The configuration section
  void CompileAsk();
  bool ReadQuestion(ScriptQuestion& question);
  std::optional<std::string> Answer(const std::string& name, ScriptQuestion& question);
  bool IsForOtherServer(std::string_view password) const;
  void CompileIni();

  const Job job_;
  ScriptVariables& variables_;
  ScriptLexer lexer_;
  RunMode section_ = RunMode::kDial;
  std::optional<std::string> goto_label_;
  std::string configure_title_;
  std::vector<SelectStatement*> selects_;  // those that are open; null for one that isn't made
  bool expects_case_ = false, has_protocol_ = false, has_abandon_ = false, has_configure_ = false;
  bool is_stopped_ = false;
};

}  // namespace duvariv
