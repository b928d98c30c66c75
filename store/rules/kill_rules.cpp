/*
 * Compiles the kill rules of newsgroups and applies them to articles. Readers take a shared
 * pointer to the current list, so a replacement never changes a list in use.
 */
#include "store/rules/kill_rules.h"

#include "core/base/text.h"
#include "store/rules/rule_kinds.h"

namespace store {

std::optional<KillRule> KillRule::Make(std::uint32_t group, Kind kind, std::uint8_t flag, std::string_view text) {
  static const RuleKinds kKinds{"sanh", 's', {{kAddress, 'a', {}, true}, {kSubject, 's', {.end = false}}}, kExpression};
  KillRule made{group, kind, flag, std::string(text), 0, nullptr};
  if (kind == kLineLimit)
    made.limit = ParseNumber(text);
  else
    made.rule = CompileRule(kind, text, kKinds);
  // A line limit has no compiled rule, so a limit of 0 counts as faulty.
  return made.rule || made.limit > 0 ? std::optional(std::move(made)) : std::nullopt;
}

std::optional<KillRule> KillRule::FromText(const RuleText& rule) {
  // Stored kinds are one higher than Kind: 1 to 4 stand for 0 to 3.
  if (rule.kind < 1 || rule.kind > kExpression + 1) return std::nullopt;
  return Make(rule.group, static_cast<Kind>(rule.kind - 1), rule.flag, rule.text);
}

void KillRules::Replace(List rules) {
  auto replacement = std::make_shared<const List>(std::move(rules));
  std::lock_guard guard(mutex_);
  // The old list is let go after the mutex, since `guard` is destroyed before `replacement`.
  rules_.swap(replacement);
}

std::shared_ptr<const KillRules::List> KillRules::rules() const {
  std::lock_guard guard(mutex_);
  return rules_;
}

KillRules::Action KillRules::Decide(std::uint32_t group, RuleFields& fields, std::uint32_t lines) const {
  std::shared_ptr<const List> list = rules();
  for (const KillRule& rule : *list)
    if (rule.group == group && rule.Matches(fields, lines)) return rule.flag ? kAccept : kKill;
  return kKeep;
}

}  // namespace store
