// Reads the tokens of a structured header value: addresses, message ids, dates, MIME words and parameters.
//
// It also carries the policy for errors. A grammar calls Accept and Expect and never stops: after a failed Expect the
// later ones skip silently to what they want. Errors are counted; with reporting on, the first one of a text is shown.
//
// The text is not copied: it must stay while its tokens are read.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

namespace core {

inline constexpr std::string_view kRfc822Specials = "()<>@,;:\\\".[]";
inline constexpr std::string_view kMimeSpecials = "()<>@,;:\\\"/[]?=";

class HeaderTokenizer {
 public:
  // Any other kind is the character of a special.
  enum Kind : int {
    kWhitespace,
    kComment,
    kQuotedString,
    kDomainLiteral,
    kWord,
    kControl,
    kEnd,
    kKeyword,  // with kNumbers words are keywords or numbers
    kNumber,
  };

  enum class Mode {
    kNone,         // no tokens, only the checks of BeginValue
    kRaw,          // whitespace and comments are tokens of their own
    kNormal,       // they are skipped
    kNumbers,      // and words become numbers or keywords
    kMime,         // as normal, with the specials of MIME
    kAssignments,  // "=" is the only special, quotes and brackets are plain characters
  };

  // Errors are shown under this title from now on; an empty one shows none.
  void SetReporting(std::string title);
  void Quiet() { title_.clear(); }
  bool IsReporting() const { return !title_.empty(); }
  int errors() const { return errors_; }
  // Sets the name and text that error messages quote, and resets the error count.
  void SetContext(std::string_view name, std::string_view text);

  // Complains about an empty value and 8-bit characters, then reads the first token.
  void BeginValue(std::string_view value, Mode mode);
  // The same for a whole text of that name, without the blanks around it.
  void BeginText(std::string_view text, std::string_view name, Mode mode);

  Mode SetMode(Mode mode);  // Returns the previous mode. The current token stays.
  bool IsRawMode() const { return mode_ == Mode::kRaw; }
  void Next();
  bool Accept(int kind);
  bool Expect(int kind);  // Returns whether the token was found, if only after skipping.

  int kind() const { return kind_; }
  bool Is(int kind) const { return kind_ == kind; }
  std::string_view raw() const { return raw_; }  // as written
  // Without quotes, outer parentheses and backslashes; stays until the next token is read.
  std::string_view value() const { return escaped_ ? std::string_view(unescaped_) : value_; }
  std::string_view rest() const { return rest_; }  // behind the current token
  std::uint16_t number() const;                    // the digits of a number, without its sign
  bool is_negative() const { return raw_.starts_with('-'); }

  void Report(unsigned text);
  void Report(const std::string& text);
  // Asks the user whether to accept something doubtful; a refusal counts as an error. Does nothing while reporting is
  // off.
  void Confirm(unsigned text);
  void EndRecovery() { recovering_ = false; }
  // While this is on, error recovery stops at "," and ";", so that an error affects only its own list entry.
  bool SetInList(bool in_list) { return std::exchange(in_list_, in_list); }

 private:
  void Scan();
  void ScanQuoted(char close, unsigned end_error);

  std::string title_;
  std::string_view context_name_;
  std::string_view context_text_;
  int errors_ = 0;
  bool recovering_ = false;
  bool in_list_ = false;

  Mode mode_ = Mode::kNone;
  std::string_view rest_;
  int kind_ = kEnd;
  std::string_view raw_;
  std::string_view value_;
  std::string unescaped_;
  bool escaped_ = false;
};

}  // namespace core
