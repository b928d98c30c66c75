/*
 * Brings both ways of writing a rule to CompileRuleText: wildcards become a regular expression
 * between slashes with the field's letter behind it.
 */
#include "store/rules/rule_kinds.h"

#include <algorithm>

#include "message/header/mailbox.h"

namespace store {

CompiledRule CompileRule(std::uint8_t kind, std::string_view text, const RuleKinds& kinds) {
  if (kind == kinds.expression) return CompileRuleText(text, kinds.letters, kinds.default_letter);
  auto pattern = std::ranges::find(kinds.patterns, kind, &PatternKind::kind);
  if (pattern == kinds.patterns.end()) return nullptr;
  NamedAddress mailbox;  // what is no address stays as it stands
  if (pattern->only_address && ParseMailbox(text, mailbox) && !mailbox.address.empty()) text = mailbox.address;
  return CompileRuleText("/" + WildcardToRegExp(text, pattern->anchors) + "/" + pattern->letter, kinds.letters,
                         kinds.default_letter);
}

}  // namespace store
