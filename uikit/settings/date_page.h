// The fields of a page on which the user chooses how dates are written (dialog 1900), with an example. The page passes
// its commands on:
//
//   class SentPage : public XPropertyPage {
//     bool OnCmdMsg(const Command& command) override {
//       return dates_.OnCmdMsg(command) || XPropertyPage::OnCmdMsg(command);
//     }
//     DatePage dates_{*this, display};
//   };
#pragma once

#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/settings/date_display.h"

namespace layout {
struct Part;
}

namespace uikit {

class DatePage : public XEdit {
 public:
  static constexpr unsigned kDialog = 1900;

  static layout::Part Fields();  // for the table of a dialog that isn't a page

  DatePage(FieldOwner& page, const DateDisplay& display);
  DateDisplay Collect();

  void Attach() override;
  const MessageMap& Messages() override;

 private:
  void Refresh();

  XRadioButton order_, date_order_;
  XCheckBox show_day_, show_time_, hours24_, month_text_;
};

}  // namespace uikit
