/*
 * Reads a script and gathers from it what one kind of run needs, as given by job_.mode. Compile
 * reads IDENT and TAG, fills in the predefined variables, reads COUNTRY and POP, and then takes
 * the sections keyword by keyword; Finish reports what was left open. NextKeyword carries out IF,
 * GOTO and LABEL itself while it reads, so they never reach CompileLine, which drops the lines of
 * sections that don't belong to the run. Once is_stopped_ is set, no further line is read.
 */
#include "duvariv/script/script_compiler.h"

#include <algorithm>

#include "duvariv/script/strings.h"
#include "duvariv/shell/settings/configuration.h"

namespace duvariv {
namespace {

// In the order of Keyword.
constexpr std::string_view kKeywords[] = {
    "ABANDON",   "ASK",    "CASE",   "CONFIGURE", "CONTINUE", "COUNTRY", "CSLIP",  "DIAL",     "ENDJUMP",
    "ENDSELECT", "",       "FAIL",   "FETCH",     "FTP",      "GOTO",    "HANGUP", "IDENT",    "INI",
    "IF",        "JUMP",   "LABEL",  "MODEMINIT", "NOCHARGE", "NOTE",    "POP",    "PPP",      "PROTOCOL",
    "PULSE",     "REPORT", "REPEAT", "RESET",     "SAVE",     "SELECT",  "SEND",   "SENDECHO", "SET",
    "SHOW",      "SLIP",   "TAG",    "TEXT",      "TONE",     "WAIT",    "WWW"};
// NextKeyword casts an index in the table to a Keyword. This catches a missing entry, but not two
// that have changed places.
static_assert(std::size(kKeywords) == static_cast<std::size_t>(Keyword::kWww) + 1);

std::string YesOrNo(bool yes) { return yes ? "YES" : "NO"; }

}  // namespace

ScriptCompiler::ScriptCompiler(const Job& job, std::string file_name, std::string_view text)
    : job_(job),
      variables_(job.result.variables),
      lexer_(std::move(file_name), text, variables_,
             [this](const std::string& error) { job_.user.ReportError(error); }) {}

bool ScriptCompiler::Compile() {
  if (!CompileIdentity()) return false;
  // The end of the header shows only in the first keyword behind it, which is then already read,
  // so the loop below starts with that one.
  Keyword keyword = CompileHeaderRest();
  if (job_.mode == RunMode::kHeader) return !lexer_.has_failed();
  for (; keyword != Keyword::kEnd; keyword = NextKeyword()) {
    if (keyword != Keyword::kAbandon && keyword != Keyword::kConfigure)
      CompileLine(keyword);
    else if (!BeginSection(keyword))
      break;
  }
  return Finish();
}

bool ScriptCompiler::Finish() {
  if (is_stopped_) return false;
  if (goto_label_) lexer_.Error(text::kLabelNotFound, *goto_label_);
  if (!selects_.empty()) lexer_.Error(text::kEndSelectNotFound);
  return !lexer_.has_failed();
}

// ---- From line to line

bool ScriptCompiler::NextLine() {
  using enum ScriptLexer::Unset;
  return !is_stopped_ && lexer_.NextLine(IsOnlyParsing() ? kPlaceholder : IsCreating() ? kError : kEmpty);
}

Keyword ScriptCompiler::NextKeyword() {
  // The rest of the line is read first, because a command may follow a true IF on the same line.
  while (!is_stopped_ && (!lexer_.AtLineEnd() || NextLine())) {
    const std::string word = lexer_.Word();
    const auto known = std::ranges::find(kKeywords, word);
    // The table holds an empty entry, which an empty word would match.
    if (word.empty() || known == std::end(kKeywords)) {
      lexer_.Error(text::kCommandNotRecognised);
      is_stopped_ = true;
    } else if (const auto keyword = static_cast<Keyword>(known - kKeywords); !ReadDirective(keyword)) {
      return keyword;
    }
  }
  return Keyword::kEnd;
}

bool ScriptCompiler::ReadDirective(Keyword keyword) {
  if (keyword == Keyword::kIf) {
    // Without a "=" the left side is compared with OK. A false condition drops the rest of the
    // line, and a true one leaves it for NextKeyword: in "IF OK DIAL", DIAL is the next keyword.
    const std::string left = ToUpper(lexer_.Name("=").text);
    if (left != (lexer_.Accept('=') ? ToUpper(lexer_.Name().text) : "OK")) lexer_.DropLine();
    return true;
  }
  if (keyword != Keyword::kGoto && keyword != Keyword::kLabel) return false;
  std::string label = lexer_.Word();
  lexer_.ExpectLineEnd();
  // The file is read once from top to bottom, so a GOTO only reaches a label further down. If
  // there is none, the label stays pending and Finish reports it.
  if (keyword == Keyword::kLabel && goto_label_ == label) goto_label_.reset();
  if (keyword == Keyword::kGoto && !IsOnlyParsing()) goto_label_ = std::move(label);
  return true;
}

// ---- The header

bool ScriptCompiler::CompileIdentity() {
  // The cast below keeps characters above 0x7F, which would be negative as a signed char and turn
  // into blanks.
  const auto read = [&](Keyword keyword, unsigned missing, std::string& value) {
    if (NextKeyword() == keyword) value = lexer_.OptionalString().value_or(ScriptText()).text;
    // The settings would find "HOME\n" as "HOME", which is another provider.
    std::ranges::replace_if(
        value, [](char c) { return static_cast<unsigned char>(c) < ' ' || c == '\x1A'; }, ' ');
    CollapseBlanks(value, Blanks::kSingle);
    if (value.empty() && !is_stopped_) lexer_.Error(missing);
    if (!value.empty()) lexer_.ExpectLineEnd();
    return !value.empty();
  };
  if (!read(Keyword::kIdent, text::kMissingIdent, job_.result.title) ||
      !read(Keyword::kTag, text::kMissingTag, job_.result.provider))
    return false;
  // Comes after TAG, since the login and the parameters are looked up by the provider's name.
  SetPredefinedVariables();
  return true;
}

void ScriptCompiler::SetPredefinedVariables() {
  const Configuration& configuration = job_.configuration;
  const AccessAccount& account = configuration.account;
  const ProfileStore& settings = configuration.settings();
  const ProfileStore site = configuration.site.Read();
  const std::string& provider = job_.result.provider;
  const auto set = [&](std::string_view name, std::string value) {
    variables_.SetScriptVariable(name, {std::move(value)});
  };
  set("TAG", provider);
  set("POPNAME", job_.call.connection);
  set("ISDN", YesOrNo(job_.call.is_isdn));
  set("REPEAT", std::to_string(job_.call.repeat));
  set("TIMEOUT", std::to_string(configuration.IsSignUpPending() ? 0 : job_.call.timeout));
  set("ORGANIZATION", site.GetString("INFO", "", "Organization"));
  set("FULLNAME", configuration.FullName());
  set("SEATNAME", configuration.SeatName());

  // A pending sign-up goes before the wizard's account. A wizard login with a domain is cut at its
  // first ".", so "user.example" becomes "user".
  if (configuration.IsSignUpPending()) {
    set("LOGIN", settings.GetString("SIGNUP", "", "Login"));
    set("PASSWORD", settings.GetString("SIGNUP", "", "Password"));
  } else if (account.is_from_wizard) {
    set("LOGIN", account.domain.empty() ? account.login : account.login.substr(0, account.login.find('.')));
    set("PASSWORD", account.password);
  } else {  // by the script's own provider, which must never be told another one's password
    set("LOGIN", site.GetString("ACCESS", provider, "Login"));
    set("PASSWORD", site.GetString("ACCESS", provider, "Password"));
  }
  if (account.is_from_wizard) {
    set("DOMAIN", account.domain);
    set("FORWARD", YesOrNo(!account.domain.empty()));
  }

  // The numbers must follow each other without a gap: with 1, 2 and 4 stored, 4 isn't read. A
  // value in the settings goes before one in the site text, which is marked as secret.
  for (int number = 1;; ++number) {
    const std::string name = ParameterName(number);
    ScriptText value{settings.GetString("DIAL", provider, name)};
    if (value.text.empty()) value = {site.GetString("DIAL", provider, name), true};
    if (value.text.empty()) break;
    variables_.SetScriptVariable(name, std::move(value));
  }
}

// Returns the first keyword behind the header.
Keyword ScriptCompiler::CompileHeaderRest() {
  Keyword keyword = NextKeyword();
  if (keyword == Keyword::kCountry) {
    job_.result.country = lexer_.Number();
    lexer_.ExpectLineEnd();
    keyword = NextKeyword();
  }
  for (; keyword == Keyword::kPop; keyword = NextKeyword()) {
    std::string number = lexer_.String().text;
    const std::string name = CutToken(number, '"');
    lexer_.ExpectLineEnd();
    if (!goto_label_) job_.result.points_of_presence.push_back({std::string(Trim(name)), std::string(Trim(number))});
  }
  return keyword;
}

// ---- The sections

// False when the rest of the file doesn't matter to this run.
bool ScriptCompiler::BeginSection(Keyword keyword) {
  const bool is_configure = keyword == Keyword::kConfigure;
  // The earlier value of the flag tells of a second section, which is reported but doesn't end the
  // reading here.
  if (std::exchange(is_configure ? has_configure_ : has_abandon_, true))
    lexer_.Error(text::kDuplicateSection, kKeywords[static_cast<std::size_t>(keyword)]);
  // section_ still names the section that ends here, so this has to come before it is changed.
  if (section_ == RunMode::kDial && job_.mode == RunMode::kDial && !has_protocol_) lexer_.Error(text::kProtocolMissing);
  // Emptied, so that Finish doesn't report the same SELECT again.
  if (!std::exchange(selects_, {}).empty()) lexer_.Error(text::kEndSelectNotFound);
  section_ = is_configure ? RunMode::kConfigure : RunMode::kAbandon;
  if (is_configure) {
    configure_title_ = lexer_.OptionalString().value_or(ScriptText()).text;
    if (configure_title_.empty()) lexer_.Error(text::kConfigureTitleMissing);
  }
  lexer_.ExpectLineEnd();
  // A dial run ends at CONFIGURE but goes on through ABANDON, where CompileLine drops the lines.
  return !is_configure || job_.mode == RunMode::kConfigure || job_.mode == RunMode::kCheck;
}

void ScriptCompiler::CompileLine(Keyword keyword) {
  if (job_.mode != RunMode::kCheck && job_.mode != section_) return lexer_.DropLine();
  if (std::exchange(expects_case_, false) && keyword != Keyword::kCase) lexer_.Error(text::kCaseExpected);

  if (keyword == Keyword::kSet) {
    CompileSet();
  } else if (keyword == Keyword::kNote || keyword == Keyword::kText) {
    CompileShownText(keyword);
  } else if (section_ != RunMode::kConfigure) {
    if (!CompileAction(keyword)) lexer_.DropLine();
  } else if (keyword == Keyword::kAsk) {
    CompileAsk();
  } else if (keyword == Keyword::kIni) {
    CompileIni();
  } else {
    lexer_.DropLine();
  }
  lexer_.ExpectLineEnd();
}

void ScriptCompiler::CompileSet() {
  const std::string name = lexer_.Word();
  if (name.empty() || !lexer_.Accept('=')) {
    lexer_.Error(text::kBadSet);
    return lexer_.DropLine();
  }
  // The value is read even when the variable isn't set afterwards, so that the line is parsed to
  // its end. Nothing behind the "=" gives an empty text.
  ScriptText value = lexer_.OptionalString().value_or(ScriptText());
  if (IsCreating()) variables_.SetScriptVariable(name, std::move(value));
}

}  // namespace duvariv
