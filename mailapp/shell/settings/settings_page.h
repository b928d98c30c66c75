// A page of "Alter mailbox" or "Alter newsstand". It works on copies of its values until the sheet ends with OK.
#pragma once

#include "uikit/mdi/xproperty_sheet.h"

namespace mailapp {

class SettingsPage : public uikit::XPropertyPage {
 public:
  using XPropertyPage::XPropertyPage;
  // Called after OK, when the page's window is gone, and also for a page that was never shown.
  virtual void Apply() = 0;
};

}  // namespace mailapp
