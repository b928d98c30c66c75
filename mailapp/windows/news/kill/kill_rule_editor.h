// Edits one kill rule.
#pragma once

#include <array>

#include "store/rules/kill_rules.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class KillRuleEditor : public uikit::XModalDialog {
 public:
  // The buttons and the fields of the four kinds follow these in the order of KillRule::Kind.
  enum Control : unsigned { kAccept = 2641, kReject = 2642, kFirstKind = 2643, kFirstField = 2647 };

  KillRuleEditor(HWND owner, store::KillRule rule);
  const store::KillRule& rule() const { return rule_; }  // after OK

  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void OnOK() override;
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  bool CheckText(std::string& text);
  void ChooseKind(unsigned kind);
  void OnKind(UINT button);
  void OnTyped(UINT field);

  store::KillRule rule_;
  store::KillRule::Kind kind_ = store::KillRule::kAddress;
  uikit::XRadioButton action_{*this, kAccept};
  std::array<uikit::XEdit, 4> fields_{
      {{*this, kFirstField}, {*this, kFirstField + 1}, {*this, kFirstField + 2}, {*this, kFirstField + 3}}};
};

}  // namespace mailapp
