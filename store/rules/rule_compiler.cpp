/*
 * Compiles the text of a rule into a tree of nodes by recursive descent, and matches that tree
 * against a message's fields. Expression, AndTerm, Factor and Pattern call each other and take
 * what they have read off the front of left_; the leaves are Terms, each with a regular expression
 * and its letters. A fault sets failed_, which the callers check before they use a part, and
 * Compile then returns null. Nodes don't change once built, so the results of header and body
 * searches are remembered in the message's RuleHeader instead.
 */
#include "store/rules/rule_compiler.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "message/body/regexp.h"
#include "platform/base/resources.h"
#include "store/records/name_hash.h"
#include "store/rules/strings.h"

namespace store {

namespace {

constexpr int kDeepest = 200;  // brackets and "!" within each other, so that no text exhausts the stack

class OrNode : public RuleNode {
 public:
  explicit OrNode(std::vector<CompiledRule> parts) : parts_(std::move(parts)) {}
  bool Matches(RuleFields& fields) const override {
    // Stops at the first part that matches, so a costly search further right is often spared.
    return std::ranges::any_of(parts_, [&](const CompiledRule& part) { return part->Matches(fields); });
  }

 private:
  std::vector<CompiledRule> parts_;
};

class AndNode : public RuleNode {
 public:
  explicit AndNode(std::vector<CompiledRule> parts) : parts_(std::move(parts)) {}
  bool Matches(RuleFields& fields) const override {
    return std::ranges::all_of(parts_, [&](const CompiledRule& part) { return part->Matches(fields); });
  }

 private:
  std::vector<CompiledRule> parts_;
};

class NotNode : public RuleNode {
 public:
  explicit NotNode(CompiledRule operand) : operand_(std::move(operand)) {}
  bool Matches(RuleFields& fields) const override { return !operand_->Matches(fields); }

 private:
  CompiledRule operand_;
};

// Tries the letters in their order and stops at the first match. An "h" or "b" returns at once,
// whatever its search finds, so in "hu" the "u" is never tried. Without a header or a body, the
// letter that needs it gives false.
class Term : public RuleNode {
 public:
  Term(RegExp expression, std::string letters, bool fold)
      : expression_(std::move(expression)), letters_(std::move(letters)), fold_(fold) {}

  bool Matches(RuleFields& fields) const override {
    for (char letter : letters_) {
      if (letter == 'h') return fields.header() && Remember(fields, [&] { return MatchesHeader(*fields.header()); });
      if (letter == 'b') {
        ChunkReader* body = fields.body();
        return body && Remember(fields, [&] { return MatchesBody(*body); });
      }
      if (expression_.Match(fields.Value(letter, fold_))) return true;
    }
    return false;
  }

 private:
  // Results are kept in the header, even those of a body search, so a RuleHeader must stay with
  // one message. Without a header the search runs each time.
  bool Remember(RuleFields& fields, const std::function<bool()>& search) const {
    return fields.header() ? fields.header()->Remember(number_, search) : search();
  }
  bool MatchesHeader(RuleHeader& header) const {
    return std::ranges::any_of(header.Fields(fold_),
                               [this](const std::string& field) { return expression_.Match(field); });
  }
  bool MatchesBody(ChunkReader& body) const {
    // Other terms read through the same reader and may have left it anywhere in the body.
    body.Rewind();
    std::string_view line;
    // The expression was compiled with the same fold_, so the line must be folded whenever the
    // expression is.
    while (body.Next(line, true) == ChunkReader::kLine)
      if (fold_ ? expression_.Match(FoldCase(line)) : expression_.Match(line)) return true;
    return false;
  }

  // The number is the key for remembered results. Unlike a node's address, it doesn't come back
  // for another term after a rule is freed, and the atomic counter lets several threads compile at
  // once.
  static std::uint64_t NextNumber() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
  }

  const std::uint64_t number_ = NextNumber();
  RegExp expression_;
  std::string letters_;
  bool fold_;
};

class RuleCompiler {
 public:
  RuleCompiler(std::string_view text, std::string_view letters, char default_letter, const std::string& title)
      : text_(text), left_(text), letters_(letters), default_letter_(default_letter), title_(title) {}

  CompiledRule Compile(std::string_view* rest) {
    CompiledRule rule = Expression();
    SkipBlanks();
    // A caller that passes rest gets what follows, without leading blanks, as a view into its own
    // text. Otherwise anything left over is a fault.
    if (rest)
      *rest = left_;
    else if (!left_.empty())
      Fail(text::kRuleUnexpectedCharacter, left_.front());
    return failed_ ? nullptr : rule;
  }

 private:
  // With nothing but blanks left, the search returns npos, which min cuts down to the length.
  void SkipBlanks() { left_.remove_prefix(std::min(left_.find_first_not_of(" \t"), left_.size())); }
  bool Skip(char c) {
    SkipBlanks();
    if (!left_.starts_with(c)) return false;
    left_.remove_prefix(1);
    return true;
  }

  // Only the first fault is shown: the others may come from it.
  CompiledRule Fail(const std::string& fault) {
    if (!failed_) {
      Alert alert;
      alert.title = title_.empty() ? LoadString(text::kCompilingRulesTitle) : title_;
      alert.lines = {LoadString(text::kErrorInRule), "", std::string(text_), "", fault};
      GetPrompts().Show(alert);
    }
    failed_ = true;
    return nullptr;
  }
  CompiledRule Fail(unsigned fault, char c) { return Fail(FormatRes(fault, c)); }

  // Reads one or more parts in a loop, so a long chain of "|" or "&" doesn't deepen the stack. A
  // single part is returned as it is, without a node around it. Expression joins what AndTerm
  // returns, which makes "&" bind tighter: "a | b & c" is read as "a | (b & c)".
  template <typename Node>
  CompiledRule Join(char joiner, CompiledRule (RuleCompiler::*part)()) {
    std::vector<CompiledRule> parts;
    do {
      parts.push_back((this->*part)());
      if (failed_) return nullptr;
    } while (Skip(joiner));
    return parts.size() == 1 ? parts.front() : std::make_shared<Node>(std::move(parts));
  }
  CompiledRule Expression() { return Join<OrNode>('|', &RuleCompiler::AndTerm); }
  CompiledRule AndTerm() { return Join<AndNode>('&', &RuleCompiler::Factor); }

  CompiledRule Factor() {
    if (Skip('/')) return Pattern();
    SkipBlanks();
    // At the end of the text there is no character to report, so the alert names a blank.
    char c = left_.empty() ? ' ' : left_.front();
    if ((c != '!' && c != '(') || depth_ == kDeepest) return Fail(text::kRuleUnexpectedCharacter, c);
    left_.remove_prefix(1);
    ++depth_;
    // After "!" only a single factor is read, so "!/x/ & /y/" negates just the first pattern.
    CompiledRule rule = c == '!' ? Factor() : Expression();
    --depth_;
    if (failed_) return nullptr;
    if (c == '!') return std::make_shared<NotNode>(rule);
    return Skip(')') ? rule : Fail(LoadString(text::kRuleBracketMissing));
  }

  CompiledRule Pattern() {
    // A backslash takes the next character with it, so "\/" doesn't end the pattern. When the text
    // ends in a backslash, end goes one past the length, hence the ">=" below.
    std::size_t end = 0;
    while (end < left_.size() && left_[end] != '/') end += left_[end] == '\\' ? 2 : 1;
    if (end >= left_.size()) return Fail(LoadString(text::kRuleSlashMissing));
    std::string_view pattern = left_.substr(0, end);
    left_.remove_prefix(end + 1);

    std::string letters;
    bool fold = true;
    // Takes every letter up to the next other character, blanks between them included. Text that
    // follows a rule for rest must therefore not begin with a letter, unless the rule ends in a
    // bracket.
    for (SkipBlanks(); !left_.empty() && IsLetter(left_.front()); SkipBlanks()) {
      char letter = core::ToLower(left_.front());
      left_.remove_prefix(1);
      if (letter == 'c')
        fold = false;
      else if (letters_.find(letter) != letters_.npos)
        letters += letter;
      else
        Fail(text::kRuleIllegalModifier, letter);
    }
    // A "c" isn't a field, so "/x/c" still gets the default letter.
    if (letters.empty()) letters = default_letter_;
    RegExp expression(pattern, fold);
    if (expression.error()) return Fail(LoadString(expression.error()));
    return std::make_shared<Term>(std::move(expression), std::move(letters), fold);
  }

  static bool IsLetter(char c) { return core::ToLower(c) >= 'a' && core::ToLower(c) <= 'z'; }

  std::string_view text_, left_, letters_;
  char default_letter_;
  std::string title_;
  int depth_ = 0;
  bool failed_ = false;
};

}  // namespace

CompiledRule CompileRuleText(std::string_view text, std::string_view letters, char default_letter,
                             const std::string& title, std::string_view* rest) {
  return RuleCompiler(text, letters, default_letter, title).Compile(rest);
}

}  // namespace store
