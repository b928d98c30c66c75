// The page "User info": the names and addresses that a place's messages go out under.
#pragma once

#include <string>

#include "mailapp/shell/settings/name_combos.h"
#include "mailapp/shell/settings/settings_page.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class UserInfoPage : public SettingsPage {
 public:
  enum : unsigned {
    kDialog = 2400,
    kSignedOn,
    kEmailName,
    kFullName,
    kDomain,
    kOrganization,
    kReplyTo,
    kSignature,
    kBrowse,
    kWantsMdn,
    kMdnTo,
  };

  UserInfoPage(CPropertySheet& sheet, Identity& identity);
  void Apply() override;
  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  bool CheckAddress(uikit::InvalidField& invalid, uikit::XEdit& field, const char* name, unsigned question);
  std::string Address();
  void OnNameChanged();
  void OnReplyToChanged();
  void OnWantsMdn() { mdn_to_.EnableWindow(wants_mdn_.GetCheck()); }
  void OnBrowse();

  Identity& identity_;
  EmailNameCombo email_name_;
  uikit::XEdit full_name_{*this, kFullName}, domain_{*this, kDomain}, organization_{*this, kOrganization},
      reply_to_{*this, kReplyTo}, signature_{*this, kSignature}, mdn_to_{*this, kMdnTo};
  uikit::XCheckBox wants_mdn_{*this, kWantsMdn};
  bool was_shown_ = false;
  std::string known_address_, known_reply_to_;  // Only a change of these rewrites the fields below them.
};

}  // namespace mailapp
