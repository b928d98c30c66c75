// The two groups of fields that "Alter mailbox" and the wizard for a new box both have, each on a page of its own. The
// page passes its commands on to OnCmdMsg.
#pragma once

#include "mailapp/admin/rules/rule_list.h"
#include "mailapp/admin/tags/tag_choices.h"
#include "mailapp/shell/settings/name_combos.h"
#include "uikit/dialogs/xbuttons.h"

namespace mailapp {

class DocMailBox;

// The fields that say which mail the box takes.
class BoxRuleFields {
 public:
  enum Control : unsigned { kRules = 2461, kDeadLetters = 2475 };
  static layout::Part Layout();

  BoxRuleFields(uikit::FieldOwner& page, const DocMailBox* box);  // null for a new box
  bool OnCmdMsg(const Command& command) { return list_.OnCmdMsg(command); }
  void ApplyTo(DocMailBox& box);

 private:
  RuleList rules_{RuleTable::kBox};
  ButtonList list_;
  uikit::XCheckBox dead_letters_;
};

// Whose that mail is, who sees it, and which tags it gets.
class BoxTagFields {
 public:
  enum Control : unsigned { kOwner = 2521, kVisibility, kTags, kNewTag };
  static layout::Part Layout();

  BoxTagFields(uikit::FieldOwner& page, const DocMailBox* box);  // null for a new box
  bool OnCmdMsg(const Command& command);
  void Show();                    // once the page has its controls
  void Read();                    // when the page is left
  void ApplyTo(DocMailBox& box);  // The caller saves the box's identity.

 private:
  std::uint16_t owner_;  // 0 is the user
  std::uint8_t access_;
  TagCombo owner_combo_;
  VisibilityCombo visibility_;
  TagList tags_;
};

}  // namespace mailapp
