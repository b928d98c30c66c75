// The editor of one rule. It offers the kinds of rule that the table has, each with its own field.
#pragma once

#include <map>
#include <memory>
#include <optional>

#include "mailapp/admin/controls/tick_list.h"
#include "mailapp/admin/rules/stored_rules.h"
#include "mailapp/shell/settings/name_combos.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class RuleDialog : public uikit::XModalDialog {
 public:
  enum Control : unsigned {
    kKindButtons = 2940,  // plus the kind; by itself, the choice "no rule" of a mailing list
    kKindFields = 2960,   // plus the kind
    kAccept = 2980,
    kRefuse,
    kSeats,
    kListName,
    kListDomain,
    kListRequest,
  };

  // `others` are the rules of the table so far. A list that has a name keeps it, since its group is named after it.
  RuleDialog(HWND owner, RuleTable table, const Rule& rule, const Rules& others);
  const Rule& rule() const { return rule_; }  // after OK

  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void OnOK() override;
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  void OnKind(UINT id);
  void ShowKind();
  void ReadList(uikit::InvalidField& invalid);
  void ReadText(uikit::InvalidField& invalid);
  bool IsValidText(const std::string& title);

  const RuleTable table_;
  const Rules& others_;
  const bool is_new_list_;
  const bool may_choose_kind_;  // Whoever may only subscribe to lists can't have them take other mail.
  Rule rule_;
  unsigned kind_;  // as chosen; 0 for a list without a rule

  std::optional<RecipientNameCombo> email_name_;
  std::map<unsigned, std::unique_ptr<uikit::XEdit>> edits_;  // by kind
  std::optional<uikit::XRadioButton> action_;
  std::optional<SeatList> seats_;
  std::optional<uikit::XEdit> list_name_, list_domain_, list_request_;
};

}  // namespace mailapp
