// The rules of the mail base in the form in which the user edits them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "store/records/installation.h"
#include "store/rules/rule_tables.h"

namespace mailapp {

enum class RuleTable { kBox, kRouteing, kMailingLists, kEnvelope, kContents };

struct Rule {
  using Kind = store::mail_rule::Kind;
  using enum store::mail_rule::Kind;

  Kind kind = kCustom;
  bool accepts = true;  // The rule accepts or routes. If false, it refuses or excludes.
  std::string text = {};
  store::Seats seats = {};       // of a routeing rule
  store::MailingList list = {};  // of a list's rule, whose text may be empty; the note is the request address
};
using Rules = std::vector<Rule>;

bool FitsRulePage(RuleTable table, const Rule& rule);

// Which list of rules is meant: one of the installation's, or that of a box.
struct RulePlace {
  RuleTable table = RuleTable::kBox;
  std::uint32_t box = 0;
  std::uint16_t seat = 0;  // The user whose box it is.
};

// Returns nothing after a failure, of which the user has been told.
[[nodiscard]] std::optional<Rules> ReadRules(const store::Installation& files, const RulePlace& place);
[[nodiscard]] bool WriteRules(const store::Installation& files, const RulePlace& place, const Rules& rules);
bool AreSameRules(RuleTable table, const Rules& a, const Rules& b);

}  // namespace mailapp
