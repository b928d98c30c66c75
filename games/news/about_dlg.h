// Says what the program is, and its version.
#pragma once

#include "games/news/page_dlg.h"

namespace games {

class CAboutDlg : public PageDlg {
 public:
  explicit CAboutDlg(CWnd* parent) : PageDlg(parent, kDragStyle | kKeepOnTopStyle) {}
  void Show() { ShowPage(kIdAbout, PageAddress(settings().pages.about)); }

 private:
  skin::Form Layout() override;
};

}  // namespace games
