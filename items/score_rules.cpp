/*
 * Turns the lines of a rule file into conditions with masks of marks, and applies them to one
 * article at a time. Load fills rules_ in the order of the file, and Score must keep that order,
 * because a later rule may undo the marks of an earlier one. Subject and sender are fetched when a
 * condition asks for them.
 */
#include "items/score_rules.h"

#include "core/base/noted_alerts.h"
#include "core/base/text.h"
#include "core/file/line_file.h"
#include "core/file/path_names.h"
#include "message/header/encoded_words.h"

namespace items {

namespace {

class ArticleFields : public RuleFields {
 public:
  ArticleFields(std::string_view group, const StoredItem& article) : article_(article) { Add('g', group); }

 protected:
  void Supply(char letter) override {
    if (letter == 's') Add('s', article_.GetSubject().value_or(""));
    if (letter != 'n' && letter != 'a') return;
    // The sender comes as a pair, so a request for either letter supplies both.
    const TextPair sender = article_.GetSender().value_or(TextPair());
    Add('n', sender.first);
    Add('a', sender.second);
  }

 private:
  const StoredItem& article_;
};

bool EndsRule(std::string_view text) { return text.empty() || text.front() == '#' || text.front() == ';'; }

}  // namespace

bool ScoreRules::Load(std::string_view path) {
  Clear();
  if (!PathExists(path)) return true;
  LineFile file(path);
  std::string fault;
  while (file.NextLine()) {
    const std::string line = message::ConvertRawUtf8(file.line());
    const std::string_view text = Trim(line);
    if (EndsRule(text)) continue;
    std::string_view actions;
    // Collects the messages for this line alone and ends with it, so the first text is copied to
    // fault.
    const NotedAlerts faults;
    CompiledRule condition = CompileRuleText(text, "gsna", 's', {}, &actions);
    if (!condition) {
      if (fault.empty()) fault = faults.lines().front();
      continue;
    }
    rules_.push_back(ParseActions(actions));
    rules_.back().condition = std::move(condition);
  }
  // Other newsreaders' files of that name have one in each line.
  if (!fault.empty()) static_cast<void>(file.ReportErrorText(fault));
  return !file.failed();
}

ScoreRules::Rule ScoreRules::ParseActions(std::string_view text) {
  Rule rule;
  // ": S:b ; its threads" sets kWatched and is_last, then stops at the semicolon. Unknown letters
  // are passed over, so ":x :U" just clears kBlocked.
  for (; text.starts_with(':'); text = Trim(text)) {
    text = Trim(text.substr(1));
    if (EndsRule(text)) break;
    switch (ToLower(text.front())) {
      case 'i':
        rule.set |= kBlocked;
        break;
      case 'u':
        rule.clear |= kBlocked;
        break;
      case 's':
        rule.set |= kWatched;
        break;
      case 'd':
        rule.clear |= kWatched;
        break;
      case 'b':
        rule.is_last = true;
        break;
    }
    text.remove_prefix(1);
  }
  // ":b" doesn't count here, so on its own it blocks the article and ends the rules.
  if (!rule.set && !rule.clear) rule.set = kBlocked;
  return rule;
}

void ScoreRules::Score(std::string_view group, StoredItem& article) const {
  ArticleFields fields(group, article);
  std::uint16_t marks = 0;
  for (const Rule& rule : rules_) {
    if (!rule.condition->Matches(fields)) continue;
    // Within one rule, "u" overrides "i", and "s" overrides "d".
    if (rule.clear & kWatched) marks &= ~kWatched;
    marks |= rule.set;
    if (rule.clear & kBlocked) marks &= ~kBlocked;
    if (rule.is_last) break;
  }
  // "u" and "d" undo marks of this run alone; those that the article had before stay.
  article.state |= marks;
}

}  // namespace items
