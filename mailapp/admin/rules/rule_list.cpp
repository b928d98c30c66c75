/*
 * Holds a working copy of one rule table beside the rules as loaded, and lets the list's buttons
 * change the copy through RuleDialog. Load must come before Save, which compares the two, reads
 * the store once more and merges the user's changes into what is there by then. Nothing reaches
 * the store before Save.
 */
#include "mailapp/admin/rules/rule_list.h"

#include "core/base/text.h"
#include "mailapp/admin/merge_changes.h"
#include "mailapp/admin/rules/rule_dialog.h"
#include "mailapp/admin/rules/strings.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/writers/open_writer.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

std::string KindName(Rule::Kind kind) {
  // A kind outside this range has no name among the strings, which are numbered in the order of
  // the kinds.
  if (kind < Rule::kEmailName || kind > Rule::kSize) return "?";
  return LoadString(text::kKindEmailName + unsigned(kind - Rule::kEmailName));
}

// A refusal doesn't begin with the user's own email name, which one press of Enter would then shut out.
Rule ProposedRule(RuleTable table) {
  // The dialog opens on this kind, so it has to be one that KindsOf lists for the table.
  if (table == RuleTable::kEnvelope) return {.kind = Rule::kEnvelopeSender, .accepts = false};
  if (table == RuleTable::kContents) return {.kind = Rule::kSender, .accepts = false};
  return {.kind = Rule::kEmailName};
}

}  // namespace

layout::Part RuleListFields(unsigned id, RuleTable table, int lines) {
  if (table == RuleTable::kMailingLists)
    return ButtonListFields(id, {{"List", 30}, {"Request address", 30}}, ListButtons::kOrdered, lines);
  if (table == RuleTable::kRouteing)
    return ButtonListFields(id, {{"Action", 8}, {"By", 12}, {"Pattern", 22}, {"Users", 18}}, ListButtons::kOrdered,
                            lines);
  return ButtonListFields(id, {{"Action", 8}, {"By", 18}, {"Pattern", 22}}, ListButtons::kOrdered, lines);
}

void RuleList::Load(const RulePlace& place) {
  const std::optional<Rules> stored = ReadRules(GetApp().installation(), place);
  failed_ = !stored;
  // After a failed read both copies are empty, and failed_ keeps Save from taking that for a wish
  // to delete all the rules.
  rules_ = loaded_ = stored.value_or(Rules());
  if (table_ == RuleTable::kBox)
    takes_dead_letters_ = std::erase_if(rules_, [](const Rule& rule) { return rule.kind == Rule::kDeadLetters; }) > 0;
}

// A list that the user left alone isn't written. Into any other go the changes that others have made meanwhile.
bool RuleList::Save(const RulePlace& place) {
  Rules all = rules_;
  if (takes_dead_letters_) all.push_back({.kind = Rule::kDeadLetters});
  if (failed_ || AreSameRules(table_, all, loaded_)) return !failed_;
  const std::optional<Rules> stored = ReadRules(GetApp().installation(), place);
  // Lists are the same if their names are, so one with a new domain counts as altered and not as a
  // second list. Other rules have no name and must agree as a whole.
  const auto is_same = [table = table_](const Rule& a, const Rule& b) {
    return table == RuleTable::kMailingLists ? core::EqualsNoCase(a.list.name, b.list.name)
                                             : AreSameRules(table, {a}, {b});
  };
  return stored && WriteRules(GetApp().installation(), place, MergeChanges(std::move(all), loaded_, *stored, is_same));
}

std::vector<std::string> RuleList::ReadRows() {
  std::vector<std::string> rows;
  for (const Rule& rule : rules_) rows.push_back(Describe(rule));
  return rows;
}

std::string RuleList::Describe(const Rule& rule) const {
  if (table_ == RuleTable::kMailingLists) return rule.list.name + "@" + rule.list.domain + "\t" + rule.list.note;
  const std::string test = "\t" + KindName(rule.kind) + "\t" + rule.text;
  if (table_ != RuleTable::kRouteing) return LoadString(rule.accepts ? text::kRuleAccepts : text::kRuleRefuses) + test;
  return LoadString(rule.accepts ? text::kRuleRoutes : text::kRuleExcludes) + test + "\t" + DescribeSeats(rule.seats);
}

void RuleList::Add(HWND owner) {
  // The dialog refers to rules_ itself for its check on duplicate names, so rules_ may change only
  // after DoModal has returned.
  RuleDialog dialog(owner, table_, ProposedRule(table_), rules_);
  if (dialog.DoModal() != IDOK) return;
  rules_.push_back(dialog.rule());
  if (!dialog.rule().list.note.empty()) AnnounceSubscribeMessage();
}

void RuleList::Alter(HWND owner, std::size_t row) {
  RuleDialog dialog(owner, table_, rules_[row], rules_);
  if (dialog.DoModal() == IDOK) rules_[row] = dialog.rule();
}

void RuleList::Remove(HWND, std::size_t row) {
  const store::MailingList& list = rules_[row].list;
  // A list with a request address is removed only if the user confirms; a rule without one goes
  // unasked.
  if (list.note.empty() || ConfirmUnsubscribe(list.name, false)) rules_.erase(rules_.begin() + std::ptrdiff_t(row));
}

}  // namespace mailapp
