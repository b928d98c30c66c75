// One list of rules, as a page or a wizard shows it. The user works on a copy, which is stored by Save.
#pragma once

#include "mailapp/admin/controls/button_list.h"
#include "mailapp/admin/rules/stored_rules.h"

namespace mailapp {

layout::Part RuleListFields(unsigned id, RuleTable table, int lines = 8);

class RuleList : public ListContents {
 public:
  explicit RuleList(RuleTable table) : table_(table) {}

  void Load(const RulePlace& place);  // After a failure the list is empty and can't be changed.
  [[nodiscard]] bool Save(const RulePlace& place);

  const Rules& rules() const { return rules_; }
  const Rules& loaded_rules() const { return loaded_; }
  bool TakesDeadLetters() const { return takes_dead_letters_; }  // of a box
  void SetTakesDeadLetters(bool takes) { takes_dead_letters_ = takes; }

  std::vector<std::string> ReadRows() override;
  void Add(HWND owner) override;
  void Alter(HWND owner, std::size_t row) override;
  void Remove(HWND owner, std::size_t row) override;
  void Swap(std::size_t a, std::size_t b) override { std::swap(rules_[a], rules_[b]); }
  bool MayAdd() const override { return !failed_; }

 private:
  std::string Describe(const Rule& rule) const;

  const RuleTable table_;
  Rules loaded_, rules_;
  bool takes_dead_letters_ = false, failed_ = false;
};

}  // namespace mailapp
