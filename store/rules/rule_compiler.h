// The language of rules: what patterns a message's fields match, joined by !, &, | and brackets.
//
//   expression := and-term [ "|" expression ]
//   and-term   := factor [ "&" and-term ]
//   factor     := "!" factor | "(" expression ")" | "/" pattern "/" letters
//
// A pattern is a regular expression (message/body/regexp.h), a slash in it written "\/". The letters say which fields
// are tried, one after another (rule_fields.h); "c" makes the match case-sensitive. With "h" or "b" the lines of the
// header or the body decide, and no later letter is looked at. Blanks don't count, except in a pattern.
//
//   /invoice/s & !/@example\.com$/a | /^list-id:.*traders/h
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "store/rules/rule_fields.h"

namespace store {

// A compiled rule, or a part of one. Several threads may use it at once, each with fields of its own.
class RuleNode {
 public:
  virtual ~RuleNode() = default;
  virtual bool Matches(RuleFields& fields) const = 0;
};
using CompiledRule = std::shared_ptr<const RuleNode>;

// The letters of a table. A term without any takes "s" where the table has it, else "u".
constexpr std::string_view kMailRuleLetters = "usatfh";
constexpr std::string_view kEnvelopeRuleLetters = "uft", kRefusalRuleLetters = "banshtf";

// For a faulty rule, shows the first error under that title and returns null. With `rest`, text may follow the rule.
CompiledRule CompileRuleText(std::string_view text, std::string_view letters, char default_letter,
                             const std::string& title = {}, std::string_view* rest = nullptr);
// Checks a mail rule that the user has typed.
inline CompiledRule CheckRuleText(std::string_view text, const std::string& title = {}) {
  return CompileRuleText(text, kMailRuleLetters, 'u', title);
}

}  // namespace store
