// The articles that a newsgroup's readers never want to see.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "store/records/rule_page.h"
#include "store/rules/rule_compiler.h"

namespace store {

struct KillRule {
  enum Kind : std::uint8_t { kAddress, kSubject, kLineLimit, kExpression };

  // Returns nothing for a faulty rule.
  static std::optional<KillRule> Make(std::uint32_t group, Kind kind, std::uint8_t flag, std::string_view text);
  // These convert from and to the form that the news base stores.
  static std::optional<KillRule> FromText(const RuleText& rule);
  RuleText ToText() const { return {static_cast<std::uint8_t>(kind + 1), flag, group, text}; }

  // `lines` is the length of the article.
  bool Matches(RuleFields& fields, std::uint32_t lines) const { return rule ? rule->Matches(fields) : lines > limit; }

  std::uint32_t group = 0;
  Kind kind = kAddress;
  std::uint8_t flag = 0;
  std::string text;
  std::uint32_t limit = 0;
  CompiledRule rule;
};

// This class is thread-safe: the rules are only ever replaced as a whole.
class KillRules {
 public:
  using List = std::vector<KillRule>;

  void Replace(List rules);
  void Clear() { Replace({}); }
  std::shared_ptr<const List> rules() const;

  // The first rule of that group that matches decides. The fields are "s", "a", "n" and the header lines.
  enum Action { kKeep, kKill, kAccept };  // A rule whose flag is set accepts.
  Action Decide(std::uint32_t group, RuleFields& fields, std::uint32_t lines) const;

 private:
  mutable std::mutex mutex_;
  std::shared_ptr<const List> rules_ = std::make_shared<List>();
};

}  // namespace store
