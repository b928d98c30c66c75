/*
 * Packs rules into pages and reads them back, with one layout of the entry's head for both ways.
 * Rules keep their order, and an entry is never split between two pages.
 */
#include "store/records/rule_page.h"

#include "core/base/little_endian.h"

namespace store {

namespace {

// With RulePage::kHeadLength in front this makes 8176 + 8 = 8184, which is RulePage::kLongest.
constexpr std::size_t kFullPage = 8176;

class RuleHead : public RecordView {
 public:
  static constexpr std::size_t kLength = 8;
  using RecordView::RecordView;
  auto kind() const { return At<std::uint8_t>(0); }
  auto flag() const { return At<std::uint8_t>(1); }
  auto group() const { return At<std::uint32_t>(2); }
  auto text_length() const { return At<std::uint16_t>(6); }
};

}  // namespace

std::vector<RulePage> PackRules(std::span<const RuleText> rules) {
  std::vector<RulePage> pages;
  for (const RuleText& rule : rules) {
    std::size_t length = RuleHead::kLength + rule.text.size();
    if (length > kFullPage) continue;
    // A page with 8000 bytes can't take a text of 200, as 8000 + 208 exceeds 8176.
    if (pages.empty() || pages.back().entries.size() + length > kFullPage) pages.emplace_back();
    std::string entry(RuleHead::kLength, '\0');
    RuleHead head(entry);
    head.kind() = rule.kind;
    head.flag() = rule.flag;
    head.group() = rule.group;
    head.text_length() = static_cast<std::uint16_t>(rule.text.size());
    pages.back().entries += entry + rule.text;
    ++pages.back().count;
  }
  return pages;
}

std::vector<RuleText> UnpackRules(std::uint16_t count, std::string_view entries) {
  std::vector<RuleText> rules;
  for (; count > 0; --count) {
    RuleHead head(entries);
    // An entry that is cut short ends the reading; the rules before it are kept.
    if (!head.Holds(RuleHead::kLength, head.text_length())) break;
    rules.push_back(
        {head.kind(), head.flag(), head.group(), std::string(entries.substr(RuleHead::kLength, head.text_length()))});
    entries.remove_prefix(RuleHead::kLength + rules.back().text.size());
  }
  return rules;
}

}  // namespace store
