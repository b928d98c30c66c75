// Explains a dialog, when F1 is pressed.
#pragma once

#include "games/news/page_dlg.h"

namespace games {

std::string HelpAddress(CTSDIALOG_ID id);  // the contents for a dialog without a page of its own

class CContextHelp : public PageDlg {
 public:
  explicit CContextHelp(CWnd* parent) : PageDlg(parent, kDragStyle | kKeepOnTopStyle) {}
  void Show(CTSDIALOG_ID explained) { ShowPage(kIdContextHelp, HelpAddress(explained)); }

 private:
  skin::Form Layout() override;
};

}  // namespace games
