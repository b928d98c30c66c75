/*
 * Cuts a script into lines and tokens. NextLine finds the next line with content and puts in the
 * values of its variables; the token methods then move one shared position along that expanded
 * line. Each character keeps its origin, so that quotes, signs and backslashes from a variable's
 * value are plain text and secrets stay recognizable. Errors go to the reporter with the line as
 * written, and reading goes on until too many have piled up.
 */
#include "duvariv/script/script_lexer.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "duvariv/script/strings.h"

namespace duvariv {
namespace {

constexpr std::string_view kCommentSigns = ";/", kQuotes = "\"'", kBlanks = " \t";

constexpr std::size_t kLongestLine = 64 << 10;  // with the values; "SET A = %A%%A%" doubles one
constexpr int kMostErrors = 20;                 // The user is shown each.

// A character whose two cases differ is a letter; digits need their own test.
bool IsNameCharacter(char c) { return IsDigit(c) || ToLower(c) != ToUpper(c) || c == '-' || c == '.' || c == '_'; }
bool IsWordCharacter(char c) { return IsNameCharacter(c) || c == '%' || c == '/'; }

// The NAME of a text that begins with %NAME%, or "".
std::string_view VariableAt(std::string_view text) {
  const std::size_t end = text.starts_with('%') ? text.find('%', 1) : text.npos;
  if (end == text.npos) return {};
  const std::string_view name = text.substr(1, end - 1);
  // An empty name counts as no variable, so `%%` stays as it is, and so does `%A B%` because of
  // the blank.
  return std::ranges::all_of(name, IsNameCharacter) ? name : std::string_view();
}

}  // namespace

ScriptLexer::ScriptLexer(std::string file_name, std::string_view text, const ScriptVariables& variables,
                         Reporter reporter)
    : file_name_(std::move(file_name)), rest_(text), variables_(variables), reporter_(std::move(reporter)) {}

// ---- Lines

bool ScriptLexer::NextLine(Unset unset) {
  while (!rest_.empty()) {
    // The last line may lack a line feed. The search then gives npos, which is cut down to the
    // length of the rest.
    const std::size_t end = std::min(rest_.find('\n'), rest_.size());
    source_line_ = rest_.substr(0, end);
    rest_.remove_prefix(std::min(end + 1, rest_.size()));
    if (source_line_.ends_with('\r')) source_line_.remove_suffix(1);
    ++line_number_;
    const std::string_view source = Trim(source_line_);
    // Comments are skipped before the expansion, so an unset variable in one causes no error.
    if (source.empty() || kCommentSigns.find(source.front()) != source.npos) continue;
    Expand(source, unset);
    if (!AtLineEnd()) return true;
  }
  DropLine();
  return false;
}

void ScriptLexer::Expand(std::string_view source, Unset unset) {
  line_.clear();
  origins_.clear();
  is_too_long_ = false;
  position_ = 0;
  while (!source.empty()) {
    const std::string_view name = VariableAt(source);
    if (name.empty()) {
      // A backslash takes the next character along, so the percent sign in `\%` can't begin a
      // variable.
      const std::string_view written = source.substr(0, source.front() == '\\' ? 2 : 1);
      Append(written, Origin::kWritten);
      source.remove_prefix(written.size());
      continue;
    }
    source.remove_prefix(name.size() + 2);
    if (const ScriptText* value = variables_.ScriptVariable(name)) {
      // The value isn't searched for variables again, so a percent sign in it is harmless and the
      // loop ends.
      Append(value->text, value->is_secret ? Origin::kSecret : Origin::kInserted);
    } else if (unset != Unset::kEmpty) {
      if (unset == Unset::kError) Error(text::kParameterNotSet, name);
      Append("Z", Origin::kPlaceholder);
    }
  }
}

void ScriptLexer::Append(std::string_view text, Origin origin) {
  if (line_.size() + text.size() > kLongestLine) {
    // One error per line is enough, however many pieces don't fit. Such a piece is left out whole.
    if (!std::exchange(is_too_long_, true)) Error(text::kLineTooLong);
    return;
  }
  line_ += text;
  // `origins_` has to stay as long as `line_`, since both are read at the same position.
  origins_.resize(line_.size(), origin);
}

bool ScriptLexer::IsWrittenAnyOf(std::string_view signs) const {
  return position_ < line_.size() && origins_[position_] == Origin::kWritten &&
         signs.find(line_[position_]) != signs.npos;
}

void ScriptLexer::SkipBlanks() {
  while (position_ < line_.size() && IsBlank(line_[position_])) ++position_;
}

// More than a question: it also skips blanks and drops a comment at the end, so that the position
// is at a token when it returns false.
bool ScriptLexer::AtLineEnd() {
  SkipBlanks();
  if (IsWrittenAnyOf(kCommentSigns)) DropLine();
  return position_ == line_.size();
}

void ScriptLexer::ExpectLineEnd() {
  if (!AtLineEnd()) Error(text::kUnexpectedCharacters);
  DropLine();
}

// ---- Tokens

bool ScriptLexer::Accept(char sign) {
  if (AtLineEnd() || !IsWritten(sign)) return false;
  ++position_;
  return true;
}

bool ScriptLexer::AtQuote() { return !AtLineEnd() && IsWrittenAnyOf(kQuotes); }

std::string ScriptLexer::Word() {
  std::string word;
  if (AtLineEnd()) return word;
  while (position_ < line_.size() && IsWordCharacter(line_[position_])) word += ToUpper(line_[position_++]);
  return word;
}

// Compares whole words, so PAP doesn't match the start of PAPER. The position goes back if the
// word is another one.
bool ScriptLexer::AcceptWord(std::string_view word) {
  const std::size_t start = position_;
  if (Word() == word) return true;
  position_ = start;
  return false;
}

// Without a quote, the string takes all the rest of the line, blanks included. A missing closing
// quote is no error; the line end closes the string.
std::optional<ScriptText> ScriptLexer::TakeString(SecretText secret_text) {
  if (AtLineEnd()) return std::nullopt;
  const std::optional<char> quote = AtQuote() ? std::optional(line_[position_++]) : std::nullopt;
  ScriptText result;
  while (position_ < line_.size() && !(quote && IsWritten(*quote))) {
    // A whole run of secret characters becomes one mask, so its length doesn't show either.
    if (secret_text == SecretText::kMasked && origins_[position_] == Origin::kSecret) {
      result.text += kMask;
      while (position_ < line_.size() && origins_[position_] == Origin::kSecret) ++position_;
    } else {
      TakeCharacter(result);
    }
  }
  if (position_ < line_.size()) ++position_;
  return result;
}

std::optional<ScriptText> ScriptLexer::OptionalString() { return TakeString(SecretText::kKept); }

ScriptText ScriptLexer::String() {
  std::optional<ScriptText> result = OptionalString();
  if (!result) Error(text::kStringMissing);
  return result.value_or(ScriptText());
}

std::string ScriptLexer::ShownString() { return TakeString(SecretText::kMasked).value_or(ScriptText()).text; }

// A blank ends an unquoted name only if it was written in the script, so a value with blanks in it
// stays one name.
ScriptText ScriptLexer::Name(std::string_view signs) {
  if (AtQuote()) return String();
  ScriptText result;
  while (position_ < line_.size() && !IsWrittenAnyOf(kBlanks) && !IsWrittenAnyOf(signs)) TakeCharacter(result);
  return result;
}

void ScriptLexer::TakeCharacter(ScriptText& result) {
  // One secret character makes the whole text secret.
  if (origins_[position_] == Origin::kSecret) result.is_secret = true;
  // A path such as C:\new that comes from a variable keeps its backslash.
  result.text += IsWritten('\\') ? Escape() : line_[position_++];
}

char ScriptLexer::Escape() {
  // The two strings belong together by index: `r` is at 5 in the first, and the carriage return at
  // 5 in the second.
  constexpr std::string_view kWritten = "\"'%\\nrt", kMeant = "\"'%\\\n\r\t";
  ++position_;
  if (IsWrittenAnyOf(kWritten)) return kMeant[kWritten.find(line_[position_++])];
  // One or two digits are taken, so `\x0D` and `\xD` both give 13. Without a digit it is an error.
  if (IsWritten('x')) {
    const std::size_t start = ++position_;
    while (position_ < start + 2 && IsWrittenAnyOf("0123456789abcdefABCDEF")) ++position_;
    unsigned byte = 0;
    std::from_chars(line_.data() + start, line_.data() + position_, byte, 16);
    if (position_ > start) return static_cast<char>(byte);
  }
  Error(text::kBadEscape);
  return '\\';
}

// While a script is only checked, nobody knows what the variable will hold.
bool ScriptLexer::AcceptPlaceholder() {
  if (AtLineEnd() || origins_[position_] != Origin::kPlaceholder) return false;
  Word();
  return true;
}

unsigned ScriptLexer::Number() {
  constexpr unsigned kLargest = 9999;
  if (AcceptPlaceholder()) return 0;
  const std::size_t start = position_;
  unsigned number = 0;
  // Stopping at 10000 rules out an overflow and still shows that the number was too big: 123456
  // goes 1234, 10000, 10000.
  while (position_ < line_.size() && IsDigit(line_[position_]))
    number = std::min(number * 10 + static_cast<unsigned>(line_[position_++] - '0'), kLargest + 1);
  if (position_ == start) {
    Error(text::kNumberMissing);
    DropLine();
  } else if (number > kLargest) {
    Error(text::kNumberTooBig);
  }
  return number;
}

bool ScriptLexer::Boolean() {
  if (AcceptPlaceholder()) return false;
  const std::string word = Word();
  if (word == "TRUE" || word == "YES" || word == "T" || word == "1" || word == "ON") return true;
  if (word != "FALSE" && word != "NO" && word != "F" && word != "0" && word != "OFF") Error(text::kBooleanExpected);
  return false;
}

// The line is shown as it was written, without the values of its variables.
void ScriptLexer::Report(const std::string& message) {
  has_failed_ = true;
  // With nothing left to read, the next call of NextLine ends the script.
  if (++errors_ >= kMostErrors) rest_ = {};
  // The message may quote a value, and the script itself may contain a secret, so both are masked.
  const Secrets& secrets = variables_.secrets();
  reporter_(FormatRes(text::kScriptError, file_name_, secrets.Mask(message), line_number_, secrets.Mask(source_line_)));
}

}  // namespace duvariv
