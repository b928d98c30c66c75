// Marks articles when their list is built, by rules that the user keeps in the text file "SCORE":
//
//   # what                                      how
//   /^comp\.lang\./g & /faq/s                   :s :b
//   /eve@example\.net/a                         :u
//
// Each line is a rule (store/rules/rule_compiler.h) on the group (g), the subject (s), and the author's name (n) and
// address (a), then what it does: "i" ignores the article, so that it never counts as unread, and "u" undoes that; "s"
// has its whole thread watched and "d" undoes that; "b" ends the rules for this article. Without any of the first four
// it is "i".
#pragma once

#include <string_view>
#include <vector>

#include "items/stored_item.h"
#include "store/rules/rule_compiler.h"

namespace items {

class ScoreRules {
 public:
  enum Marks : std::uint16_t { kBlocked = 0x01, kWatched = 0x02 };  // of StoredItem::state

  // Replaces the current rules. A missing file means no rules; faulty rules are skipped, and the first is reported.
  // Returns false if the file can't be read.
  bool Load(std::string_view path);
  void Clear() { rules_.clear(); }
  bool empty() const { return rules_.empty(); }

  // Adds marks to those that the article has.
  void Score(std::string_view group, StoredItem& article) const;

 private:
  struct Rule {
    CompiledRule condition;
    std::uint16_t clear = 0, set = 0;
    bool is_last = false;
  };
  static Rule ParseActions(std::string_view text);

  std::vector<Rule> rules_;
};

}  // namespace items
