// Lists the kill rules of a newsgroup, to alter, add, remove and order them. It works on a copy.
#pragma once

#include "store/rules/kill_rules.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/xlist_box.h"

namespace mailapp {

class KillRulesDialog : public uikit::XModalDialog {
 public:
  enum Control : unsigned { kRules = 2621, kAlter, kAdd, kRemove, kMoveUp, kMoveDown };

  KillRulesDialog(HWND owner, std::uint32_t group, store::KillRules::List rules);
  const store::KillRules::List& rules() const { return rules_; }  // after OK

  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void OnOK() override;
  void OnButton(UINT button);
  void OnUpdateButton(CCmdUI& ui);
  void UpdateButtons() { UpdateDialogControls(*this, false); }
  void OnAlter();
  void OnAdd();

  const std::uint32_t group_;
  store::KillRules::List rules_;  // Each line's data is its index here.
  uikit::XListBox list_{*this, kRules, {.multiple = true}};
};

}  // namespace mailapp
