// The lobby panel for news, help, offers, competitions, what's on, and the terms.
#pragma once

#include "games/news/page_dlg.h"

namespace games {

class CNewsDlg : public PageDlg {
 public:
  struct Options {
    bool asks = false;  // ACCEPT and REFUSE stand in the place of CLOSE
    bool lock = false;  // the page belongs to the connection
    LPARAM flag = 1;    // what closing or accepting reports; refusing reports 0
  };

  explicit CNewsDlg(CWnd* parent) : PageDlg(parent, kChildStyle) { close_.LeaveKeyboard(); }

  void Show(CTSDIALOG_ID id, const std::string& address, std::string_view title, const Options& options);
  void Hide() override;
  // 0 when a locked page may be shown. That is always so, since the pages don't come over the line.
  int LockNewsApi() const { return 0; }

  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  void OnCloseButton() override { SendQuit(flag_); }
  void OnRefuse() { SendQuit(0); }

  CTSText title_;
  CTSButton close_, refuse_;
  LPARAM flag_ = 0;
};

}  // namespace games
