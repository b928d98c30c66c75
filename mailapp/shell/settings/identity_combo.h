// The fields of a wizard's page on which the user chooses who writes: e-mail name, full name and signature, with the
// address that results. The page's table has IdentityFields(), and the page passes its commands on:
//
//   bool OnCmdMsg(const Command& command) override {
//     return identity_.OnCmdMsg(command) || WizardPage::OnCmdMsg(command);
//   }
//   IdentityCombo identity_{*this};
#pragma once

#include "mailapp/shell/settings/name_combos.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/dialogs/xstatic.h"

namespace mailapp {

layout::Part IdentityFields();

class IdentityCombo : public EmailNameCombo {
 public:
  explicit IdentityCombo(uikit::FieldOwner& page);

  void Validate(uikit::InvalidField& invalid, const std::string& title);
  // These also work after the wizard has closed, if the page was validated.
  std::string SignaturePath();
  std::string AddressText();
  void ApplyTo(Identity& identity);  // sender, full name, reply address and signature

  void Attach() override;
  const MessageMap& Messages() override;

 private:
  void ShowAddress();
  void OnBrowse();

  uikit::XEdit full_name_, signature_;
  uikit::XStatic address_;
};

// Ann Example <ann@example.com>; "" when all three are empty.
std::string ComposeAddress(std::string_view full_name, std::string_view email_name, std::string_view domain);

// Asks for a signature file, beginning with the one at `path`, which the answer replaces.
bool ChooseSignatureFile(HWND owner, std::string& path);

}  // namespace mailapp
