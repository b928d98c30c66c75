/*
 * Splits header values into tokens and reports what is wrong with them. BeginValue takes the text
 * and reads the first token; after that Next, Accept and Expect move on, while Scan cuts the
 * tokens off the front of the remaining text. The mode decides which characters end a word. Errors
 * are all counted, but only the first since the last reset is shown, so one slip doesn't bring a
 * row of alerts.
 */
#include "core/text/header_tokenizer.h"

#include <algorithm>
#include <array>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/text/eight_bit.h"
#include "core/text/strings.h"
#include "platform/base/resources.h"

namespace core {
namespace {

// Single bits, so that Scan can test a character for the mode's specials and for blanks in one
// step.
enum : std::uint8_t { kIsRfc822 = 1, kIsMime = 2, kIsEquals = 4, kIsBlankOrControl = 8 };

constexpr auto kClasses = [] {
  std::array<std::uint8_t, 256> classes{};
  for (int c = 0; c <= ' '; ++c) classes[c] = kIsBlankOrControl;
  for (char c : kRfc822Specials) classes[std::uint8_t(c)] |= kIsRfc822;
  for (char c : kMimeSpecials) classes[std::uint8_t(c)] |= kIsMime;
  classes['='] |= kIsEquals;
  return classes;
}();

constexpr std::uint8_t SpecialsOf(HeaderTokenizer::Mode mode) {
  switch (mode) {
    case HeaderTokenizer::Mode::kMime:
      return kIsMime;
    case HeaderTokenizer::Mode::kAssignments:
      return kIsEquals;
    default:
      return kIsRfc822;
  }
}

// The table follows the order of the token kinds. A kind above kNumber is the code of a character.
std::string KindName(int kind) {
  static constexpr unsigned names[] = {text::kTokenWhitespace,    text::kTokenComment, text::kTokenQuotedString,
                                       text::kTokenDomainLiteral, text::kTokenWord,    text::kTokenControl,
                                       text::kTokenEndOfLine,     text::kTokenWord,    text::kTokenNumber};
  return LoadString(kind <= HeaderTokenizer::kNumber ? names[kind] : text::kTokenCharacter);
}

}  // namespace

void HeaderTokenizer::SetReporting(std::string title) {
  title_ = std::move(title);
  errors_ = 0;
}

void HeaderTokenizer::SetContext(std::string_view name, std::string_view text) {
  context_name_ = name;
  context_text_ = text;
  errors_ = 0;
}

// Returns the former mode, so that the caller can restore it. The current token stays as it was
// read; the new mode counts from the next one.
HeaderTokenizer::Mode HeaderTokenizer::SetMode(Mode mode) { return std::exchange(mode_, mode); }

void HeaderTokenizer::BeginValue(std::string_view value, Mode mode) {
  // Only a view is kept, so the text must outlive the reading of its tokens.
  rest_ = value;
  recovering_ = false;
  if (value.empty()) Report(text::kLineMustNotBeEmpty);
  if (HasEightBit(value)) {
    Report(IsReporting() ? FormatRes(text::kEightBitCharacter, *std::ranges::find_if(value, IsEightBit)) : "");
    // Each such character counts as an error. Report has counted one, so three of them add two
    // here.
    errors_ += int(std::ranges::count_if(value, IsEightBit)) - 1;
  }
  // With kNone the mode stays and no token is read yet.
  if (mode == Mode::kNone) return;
  mode_ = mode;
  Next();
}

void HeaderTokenizer::BeginText(std::string_view text, std::string_view name, Mode mode) {
  text = Trim(text);
  // Must come before BeginValue: it resets the error count, and an alert from there needs the new
  // context.
  SetContext(name, text);
  BeginValue(text, mode);
}

// Passes over blanks and comments, the two lowest kinds, except in raw mode, where the caller gets
// them too.
void HeaderTokenizer::Next() {
  do {
    Scan();
  } while (kind_ <= kComment && mode_ != Mode::kRaw);
  // The first character decides: "+0100" and "15th" are numbers, "Dec" is a keyword.
  if (kind_ == kWord && mode_ == Mode::kNumbers)
    kind_ = IsDigit(raw_[0]) || raw_[0] == '+' || raw_[0] == '-' ? kNumber : kKeyword;
}

void HeaderTokenizer::Scan() {
  const std::string_view text = rest_;
  escaped_ = false;
  if (text.empty()) {
    kind_ = kEnd;
    raw_ = value_ = {};
    return;
  }
  const std::uint8_t stop = SpecialsOf(mode_) | kIsBlankOrControl;
  const char first = text[0];
  std::size_t length = 1;
  // Quotes, parentheses and brackets come to their branches below only if the mode counts them as
  // specials. With kAssignments only "=" is one, so a quote simply begins a word.
  if (!(kClasses[std::uint8_t(first)] & stop)) {
    kind_ = kWord;
    while (length < text.size() && !(kClasses[std::uint8_t(text[length])] & stop)) ++length;
  } else if (IsBlank(first)) {
    kind_ = kWhitespace;
    while (length < text.size() && IsBlank(text[length])) ++length;
  } else if (std::uint8_t(first) < ' ') {
    kind_ = kControl;
  } else if (first == '"') {
    kind_ = kQuotedString;
    return ScanQuoted('"', text::kUnclosedQuotedString);
  } else if (first == '(') {
    kind_ = kComment;
    return ScanQuoted(')', text::kUnclosedComment);
  } else if (first == '[') {
    kind_ = kDomainLiteral;
    return ScanQuoted(']', text::kUnclosedDomainLiteral);
  } else {
    // Any other special is its own kind, which lets callers ask for ',' or ':' directly.
    kind_ = std::uint8_t(first);
  }
  raw_ = value_ = text.substr(0, length);
  rest_.remove_prefix(length);
}

// A quoted string, comment or domain literal. The number after end_error is that of a carriage return within.
void HeaderTokenizer::ScanQuoted(char close, unsigned end_error) {
  const std::string_view text = rest_;
  const std::size_t begin = close == ']' ? 0 : 1;  // a literal keeps its brackets
  std::size_t at = 1;
  std::size_t copied = begin;  // up to here the value is in unescaped_
  std::size_t end = 0;
  for (int depth = 1; depth;) {
    // Without its end the token stops here. A carriage return isn't consumed and becomes the next
    // token.
    if (at == text.size() || text[at] == '\r') {
      Report(at == text.size() ? end_error : end_error + 1);
      end = at;
      break;
    }
    const char c = text[at++];
    if (c == '\\') {
      // The copy is begun only at the first backslash; until then the value is a plain piece of
      // the text.
      if (!std::exchange(escaped_, true)) unescaped_.clear();
      unescaped_.append(text, copied, at - 1 - copied);
      // The escaped character opens the next stretch to copy and is stepped over, so it can't
      // close the token. For "a\"b" with its outer quotes, first a is copied, then \"b from behind
      // the backslash, which gives a"b.
      copied = at;
      if (at == text.size())
        Report(text::kNothingAfterBackslash);
      else
        ++at;
    } else if (c == close) {
      --depth;
      // The closing character stays outside the value, except for a literal. In nested comments
      // the last one to close sets the end.
      end = begin ? at - 1 : at;
    } else if (c == '(' && close == ')') {
      // Only comments nest.
      ++depth;
    }
  }
  if (escaped_) unescaped_.append(text, copied, end - copied);
  value_ = text.substr(begin, end - begin);
  raw_ = text.substr(0, at);
  rest_.remove_prefix(at);
}

std::uint16_t HeaderTokenizer::number() const {
  std::uint16_t number = 0;
  // Skips a sign, which is_negative tells apart, and stops at the first other character, so "15th"
  // gives 15.
  for (char c : raw_.substr(raw_.starts_with('+') || raw_.starts_with('-'))) {
    if (!IsDigit(c)) break;
    number = std::uint16_t(number * 10 + (c - '0'));
  }
  return number;
}

// Moves on only if the current token is of this kind; otherwise nothing changes. A match also ends
// the recovery after an error.
bool HeaderTokenizer::Accept(int kind) {
  if (kind_ != kind) return false;
  recovering_ = false;
  Next();
  return true;
}

bool HeaderTokenizer::Expect(int kind) {
  // After a failure, tokens are skipped until the wanted one turns up. In a list a comma or
  // semicolon stops the search, so that a bad entry doesn't swallow the next.
  if (recovering_) {
    while (kind_ != kind && kind_ != kEnd && !(in_list_ && (kind_ == ',' || kind_ == ';'))) Next();
    if (Accept(kind)) return true;
    ++errors_;
    return false;
  }
  if (Accept(kind)) return true;

  const int found = kind_;
  const std::string_view raw = raw_;
  const std::string_view value = value_;
  const std::string_view rest = rest_;
  const bool escaped = escaped_;
  // Copied as text, since a quoted token met while looking ahead may overwrite the buffer.
  const std::string unescaped = escaped ? unescaped_ : "";
  for (int ahead = 0; ahead < 5 && kind_ != kind && kind_ != kEnd; ++ahead) Next();
  // If the wanted token follows within five, the one found is surplus and is reported as not
  // allowed; otherwise the wanted one is reported as missing.
  const bool is_near = kind_ == kind;

  // Looking ahead can itself report an error, such as an unclosed quote. That one has been shown,
  // so this one is just counted.
  if (errors_ || !IsReporting()) {
    ++errors_;
  } else {
    const std::string shown = raw.empty() ? "" : " \"" + std::string(raw) + "\"";
    if (found != kEnd && (is_near || kind == kEnd))
      Report(FormatRes(text::kTokenNotAllowed, KindName(found), shown));
    else if (kind < ' ')
      Report(FormatRes(text::kTokenMissing, KindName(kind), KindName(found), shown));
    else
      Report(FormatRes(text::kCharacterMissing, char(kind), KindName(found), shown));
  }

  // Goes back to the token that failed, so the caller can try something else there.
  kind_ = found;
  raw_ = raw;
  value_ = value;
  rest_ = rest;
  escaped_ = escaped;
  if (escaped) unescaped_ = unescaped;
  recovering_ = true;
  return false;
}

// The text is loaded only if it will be shown; the empty one still counts as an error.
void HeaderTokenizer::Report(unsigned text) { Report(IsReporting() && !errors_ ? LoadString(text) : ""); }

namespace {

Alert ErrorAlert(const std::string& title, std::string_view name, std::string_view context, const std::string& text) {
  Alert alert;
  alert.title = title;
  alert.lines = {FormatRes(text::kErrorInField, name)};
  if (!context.empty()) alert.lines.insert(alert.lines.end(), {"", "\"" + std::string(context) + "\""});
  alert.lines.insert(alert.lines.end(), {"", text});
  alert.help = text::kErrorInField;
  return alert;
}

}  // namespace

void HeaderTokenizer::Report(const std::string& text) {
  if (errors_++ == 0 && IsReporting()) GetPrompts().Show(ErrorAlert(title_, context_name_, context_text_, text));
}

// Asks about something doubtful. Any answer but yes counts as an error; without reporting, or
// after an earlier error, nothing is asked or counted.
void HeaderTokenizer::Confirm(unsigned text) {
  if (errors_ || !IsReporting()) return;
  Alert alert = ErrorAlert(title_, context_name_, context_text_, LoadString(text));
  alert.lines.insert(alert.lines.end(), {"", LoadString(text::kContinueAnyway)});
  alert.icon = Alert::Icon::kQuestion;
  alert.buttons = Alert::Buttons::kYesNo;
  alert.help = text::kContinueAnyway;
  if (GetPrompts().Show(alert) != kYes) ++errors_;
}

}  // namespace core
