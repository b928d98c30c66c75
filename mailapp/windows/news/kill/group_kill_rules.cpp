/*
 * Gives one newsgroup its own view of a rule list that is stored for all groups together. Loading
 * and saving first bring the rules in force up to date from the base, so a save merges with what
 * is stored now. The functions below build rules from an author or subject and put rules into
 * words.
 */
#include "mailapp/windows/news/kill/group_kill_rules.h"

#include "core/base/format.h"
#include "mailapp/windows/news/kill/strings.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "message/body/wildcards.h"
#include "platform/base/resources.h"
#include "store/news/news_base.h"

namespace mailapp {

using store::KillRule;
using store::KillRules;

// Nullopt means that loading failed; a group without rules gives an empty list.
std::optional<KillRules::List> GroupKillRules::Load() {
  if (!base_.LoadKillRules(in_force_)) return std::nullopt;
  KillRules::List rules = *in_force_.rules();
  std::erase_if(rules, [this](const KillRule& rule) { return rule.group != group_; });
  return rules;
}

// The group's new rules come first, in their given order, then those of other groups. With X of
// group 5 and Y of group 7 stored, saving A and B for group 5 gives A, B, Y. The rules in force
// are replaced only after the base has stored them.
bool GroupKillRules::Save(KillRules::List rules) {
  if (!base_.LoadKillRules(in_force_)) return false;
  const std::shared_ptr<const KillRules::List> stored = in_force_.rules();
  for (const KillRule& rule : *stored)
    if (rule.group != group_) rules.push_back(rule);
  if (!base_.SaveKillRules(rules)) return false;
  in_force_.Replace(std::move(rules));
  return true;
}

bool GroupKillRules::Add(const KillRule& rule) {
  std::optional<KillRules::List> rules = Load();
  if (rules) rules->push_back(rule);
  return rules && Save(std::move(*rules));
}

// The plain mailbox serves only if it has no wildcard and reads back to the same address.
// Otherwise an expression matches the exact address and leaves the name out.
std::optional<KillRule> RuleAgainstAuthor(std::uint32_t group, const message::NamedAddress& author) {
  const std::string mailbox = message::FormatMailbox(author);
  message::NamedAddress read_back;
  if (!message::HasWildcard(mailbox) && message::ParseMailbox(mailbox, read_back) &&
      read_back.address == author.address)
    return KillRule::Make(group, KillRule::kAddress, 0, mailbox);
  return KillRule::Make(group, KillRule::kExpression, 0, "/" + message::ExactRegExp(author.address) + "/a");
}

std::optional<KillRule> RuleAgainstSubject(std::uint32_t group, const std::string& subject) {
  if (!message::HasWildcard(subject)) return KillRule::Make(group, KillRule::kSubject, 0, subject);
  // Anchored at the start only, so longer subjects that begin with this one match too.
  return KillRule::Make(group, KillRule::kExpression, 0, "/^" + message::EscapeRegExp(subject) + "/s");
}

std::string DescribeKillRule(const KillRule& rule) {
  // Indexed by rule.kind, so the order must follow KillRule::Kind.
  constexpr unsigned kKinds[] = {text::kAuthorRule, text::kSubjectRule, text::kLinesRule, text::kCustomRule};
  const std::string text = rule.kind == KillRule::kAddress ? DecodeNames(rule.text) : rule.text;
  return LoadString(rule.flag ? text::kAcceptRule : text::kKillRule) + core::FormatRes(kKinds[rule.kind], text);
}

}  // namespace mailapp
