// The page "Standard text": the lines that introduce a quoted and a forwarded message.
#pragma once

#include "mailapp/shell/settings/identity.h"
#include "mailapp/shell/settings/settings_page.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class StandardTextPage : public SettingsPage {
 public:
  enum : unsigned { kDialog = 2440, kAttribution, kForwarding };

  StandardTextPage(CPropertySheet& sheet, Identity& identity);
  void Apply() override;

 private:
  Identity& identity_;
  uikit::XEdit attribution_{*this, kAttribution}, forwarding_{*this, kForwarding};
};

}  // namespace mailapp
