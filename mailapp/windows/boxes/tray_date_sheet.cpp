/*
 * Shows one sheet with two date pages, for sent and for arrived dates, and hands back both
 * settings after OK. Each TrayDatePage wraps a uikit::DatePage, passes commands to it first and
 * adds itself to the sheet.
 */
#include "mailapp/windows/boxes/tray_date_sheet.h"

#include "mailapp/windows/boxes/strings.h"
#include "uikit/mdi/xproperty_sheet.h"
#include "uikit/settings/date_page.h"

namespace mailapp {
namespace {

class TrayDatePage : public uikit::XPropertyPage {
 public:
  TrayDatePage(CPropertySheet& sheet, unsigned caption, const uikit::DateDisplay& display)
      : XPropertyPage(sheet, uikit::DatePage::kDialog, caption), dates_(*this, display) {
    // The sheet keeps this address, so a page must stay where it was built until DoModal returns.
    sheet.AddPage(this);
  }

  bool OnCmdMsg(const Command& command) override {
    return dates_.OnCmdMsg(command) || XPropertyPage::OnCmdMsg(command);
  }
  uikit::DateDisplay Collect() { return dates_.Collect(); }

 private:
  uikit::DatePage dates_;
};

}  // namespace

bool RunTrayDateSheet(HWND owner, uikit::DateDisplay& sent, uikit::DateDisplay& arrived) {
  uikit::XPropertySheet sheet(text::kDateSheetTitle, owner);
  TrayDatePage sent_page(sheet, text::kSentDatesTab, sent), arrived_page(sheet, text::kArrivedDatesTab, arrived);
  if (sheet.DoModal() != IDOK) return false;
  sent = sent_page.Collect();
  arrived = arrived_page.Collect();
  return true;
}

}  // namespace mailapp
