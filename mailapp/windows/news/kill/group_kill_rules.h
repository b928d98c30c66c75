// The kill rules of one newsgroup. The news base keeps those of all groups together.
#pragma once

#include <optional>
#include <string>

#include "message/header/mailbox.h"
#include "store/rules/kill_rules.h"

namespace store {
class NewsBase;
}

namespace mailapp {

class GroupKillRules {
 public:
  // `in_force` are the program's rules; they follow what is stored.
  GroupKillRules(store::NewsBase& base, store::KillRules& in_force, std::uint32_t group)
      : base_(base), in_force_(in_force), group_(group) {}

  [[nodiscard]] std::optional<store::KillRules::List> Load();
  [[nodiscard]] bool Save(store::KillRules::List rules);  // instead of the group's former ones
  [[nodiscard]] bool Add(const store::KillRule& rule);

 private:
  store::NewsBase& base_;
  store::KillRules& in_force_;
  const std::uint32_t group_;
};

// Rules against what an article says of itself. Its "*" and "?" stand for themselves, or its author could choose what
// else is killed.
std::optional<store::KillRule> RuleAgainstAuthor(std::uint32_t group, const message::NamedAddress& author);
std::optional<store::KillRule> RuleAgainstSubject(std::uint32_t group, const std::string& subject);

std::string DescribeKillRule(const store::KillRule& rule);  // "Kill:\tMore than 200 lines"

}  // namespace mailapp
