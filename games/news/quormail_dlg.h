// The e-mail window. It shows the page that it is given, which says that this service has no mail.
#pragma once

#include "games/news/page_dlg.h"
#include "outside/languages/english/news.h"

namespace games {

class CQuormailDlg : public PageDlg {
 public:
  explicit CQuormailDlg(CWnd* parent) : PageDlg(parent, kDragStyle | kKeepOnTopStyle) {}
  void Show(const std::string& address) { ShowPage(kIdMail, address); }

 private:
  static constexpr SIZE kSize{376, 240};
  skin::Form Layout() override { return PagePopup(text::kMailTitle, kSize); }
};

}  // namespace games
