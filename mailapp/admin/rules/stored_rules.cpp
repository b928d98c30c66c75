/*
 * Turns the stored rules of the mail base into lists that can be edited, and back. Encode packs a
 * Rule into the kind, flag and text that the store keeps, and Decode takes them apart, so the two
 * must change together. ReadRules has the base pass its rules to a RuleCollector, which keeps
 * those of the wanted place. WriteRules replaces the whole list of that place and then refreshes
 * the loaded rules. FitsRulePage and AreSameRules judge rules in their stored form too.
 */
#include "mailapp/admin/rules/stored_rules.h"

#include <algorithm>

#include "core/base/text.h"
#include "store/mail/mail_base.h"
#include "store/records/id_list.h"

namespace mailapp {
namespace {

using store::RuleSink;

// A routeing rule's text begins with a count and that many seats, and its flag means "exclude". A list's text begins
// with a byte of options and three texts.
store::RuleText Encode(RuleTable table, const Rule& rule) {
  store::RuleText stored{.kind = rule.kind, .flag = rule.accepts, .text = {}};
  if (table == RuleTable::kRouteing) {
    stored.flag = !rule.accepts;
    store::AppendIds<std::uint16_t>(stored.text, {std::uint16_t(rule.seats.size())});
    store::AppendIds(stored.text, rule.seats);
  } else if (table == RuleTable::kMailingLists) {
    // Each text is closed by a zero, even an empty one, so that Decode can tell the parts by their
    // order alone.
    stored.text = char(rule.list.options) + rule.list.name + '\0' + rule.list.domain + '\0' + rule.list.note + '\0';
  }
  stored.text += rule.text;
  return stored;
}

Rule Decode(RuleTable table, const store::RuleText& stored) {
  constexpr std::size_t kSeatSize = sizeof(std::uint16_t);
  Rule rule{.kind = Rule::Kind(stored.kind), .accepts = stored.flag != 0, .text = stored.text};
  // A text too short for a count is kept whole as the rule's text, without seats.
  if (table == RuleTable::kRouteing && rule.text.size() >= kSeatSize) {
    rule.accepts = stored.flag == 0;
    // The count is turned into bytes: with two seats the length is 4, and the rule's own text
    // begins at byte 6. A count that exceeds the text is cut down by substr and erase.
    const std::size_t length = kSeatSize * core::LoadLittle<std::uint16_t>(rule.text.data());
    rule.seats = store::ReadIds<std::uint16_t>(std::string_view(stored.text).substr(kSeatSize, length));
    rule.text.erase(0, kSeatSize + length);
  } else if (table == RuleTable::kMailingLists && !rule.text.empty()) {
    std::string rest = stored.text.substr(1);
    rule.list.options = std::uint8_t(stored.text.front());
    for (std::string* part : {&rule.list.name, &rule.list.domain, &rule.list.note, &rule.text})
      *part = core::CutToken(rest, '\0');
  }
  return rule;
}

RuleTable TableOf(std::uint32_t owner) {
  if (owner == RuleSink::kRouteing) return RuleTable::kRouteing;
  if (owner == RuleSink::kMailingLists) return RuleTable::kMailingLists;
  // The higher range must be tested first, since an envelope page would also pass the test for
  // mail pages below.
  if (owner >= RuleSink::kFirstEnvelopePage) return RuleTable::kEnvelope;
  return owner >= RuleSink::kFirstMailPage ? RuleTable::kContents : RuleTable::kBox;
}

struct RuleCollector : RuleSink {
  explicit RuleCollector(const RulePlace& wanted) : place(wanted) {}

  void BeginRules() override {}
  void AddRule(std::uint32_t owner, std::uint16_t, const store::RuleText& rule) override {
    if (TableOf(owner) == place.table && (place.table != RuleTable::kBox || owner == place.box))
      rules.push_back(Decode(place.table, rule));
  }
  void AddDefaultBox(std::uint16_t, std::uint32_t) override {}
  void EndRules() override {}

  const RulePlace place;
  Rules rules;
};

bool Replace(store::MailBase& base, const RulePlace& place, const std::vector<store::RuleText>& rules) {
  switch (place.table) {
    case RuleTable::kBox:
      // Only a box's rules need the seat.
      return base.ReplaceRules(place.box, place.seat, rules);
    case RuleTable::kRouteing:
      return base.ReplaceRules(RuleSink::kRouteing, 0, rules);
    case RuleTable::kMailingLists:
      return base.ReplaceRules(RuleSink::kMailingLists, 0, rules);
    default:
      return base.ReplaceRulePages(place.table == RuleTable::kEnvelope, rules);
  }
}

}  // namespace

bool FitsRulePage(RuleTable table, const Rule& rule) {
  const store::RuleText stored = Encode(table, rule);
  return !store::PackRules({&stored, 1}).empty();
}

std::optional<Rules> ReadRules(const store::Installation& files, const RulePlace& place) {
  RuleCollector collector(place);
  // Rules collected before a failure are dropped, so an empty list means that there are none.
  return files.mail->LoadRules(collector) ? std::optional(std::move(collector.rules)) : std::nullopt;
}

bool WriteRules(const store::Installation& files, const RulePlace& place, const Rules& rules) {
  std::vector<store::RuleText> stored;
  for (const Rule& rule : rules) stored.push_back(Encode(place.table, rule));
  // False can also mean that the rules were stored but could not be loaded again.
  return Replace(*files.mail, place, stored) && files.mail->RefreshRules(*files.rules) != store::Refreshed::kFailed;
}

// The order of the rules counts, but fields that the table does not store, such as the seats of a
// box's rule, make no difference.
bool AreSameRules(RuleTable table, const Rules& a, const Rules& b) {
  return std::ranges::equal(a, b, [table](const Rule& first, const Rule& second) {
    const store::RuleText one = Encode(table, first), other = Encode(table, second);
    return one.kind == other.kind && one.flag == other.flag && one.text == other.text;
  });
}

}  // namespace mailapp
