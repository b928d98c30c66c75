// Cuts the lines of a script into words, strings and numbers.
//
// %NAME% is replaced by the variable's value when a line is read. Inside a string, what was inserted stands for itself:
// a quote or a backslash in a password changes nothing. A ";" or "/" where a token would begin starts a comment.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/format.h"
#include "duvariv/script/script_variables.h"

namespace duvariv {

class ScriptLexer {
 public:
  // What a variable that isn't set stands for.
  enum class Unset { kError, kPlaceholder, kEmpty };
  // Gets the whole report of each error.
  using Reporter = std::function<void(const std::string&)>;

  ScriptLexer(std::string file_name, std::string_view text, const ScriptVariables& variables, Reporter reporter);

  // Goes to the next line that has a token; false at the end of the file.
  bool NextLine(Unset unset);
  bool AtLineEnd();
  void DropLine() { position_ = line_.size(); }
  void ExpectLineEnd();

  bool Accept(char sign);
  bool AtQuote();
  std::string Word();  // in capitals; "" when none stands here
  bool AcceptWord(std::string_view word);
  // A quoted string, or else the rest of the line.
  std::optional<ScriptText> OptionalString();
  ScriptText String();
  std::string ShownString();  // String() for the screen, with stars for the values of secret variables.
  // A quoted string, or else all up to a blank or one of these signs, as it is written.
  ScriptText Name(std::string_view signs = {});
  unsigned Number();
  bool Boolean();

  template <class... T>
  void Error(unsigned message, const T&... inserts) {
    Report(FormatRes(message, inserts...));
  }
  bool has_failed() const { return has_failed_; }

 private:
  enum class Origin : char { kWritten, kInserted, kSecret, kPlaceholder };

  void Expand(std::string_view source, Unset unset);
  void Append(std::string_view text, Origin origin);
  bool IsWritten(char c) const { return IsWrittenAnyOf({&c, 1}); }
  bool IsWrittenAnyOf(std::string_view signs) const;
  void SkipBlanks();
  bool AcceptPlaceholder();
  void TakeCharacter(ScriptText& result);
  enum class SecretText { kKept, kMasked };
  std::optional<ScriptText> TakeString(SecretText secret_text);
  char Escape();
  void Report(const std::string& message);

  const std::string file_name_;
  std::string_view rest_;
  const ScriptVariables& variables_;
  const Reporter reporter_;
  std::string_view source_line_;
  int line_number_ = 0;
  std::string line_;
  std::vector<Origin> origins_;  // of each character of the line
  std::size_t position_ = 0;
  bool is_too_long_ = false;
  bool has_failed_ = false;
  int errors_ = 0;
};

}  // namespace duvariv
