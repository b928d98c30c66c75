/*
 * Shows a page in a lobby panel that can also ask the player to accept or refuse it. Show sets the
 * flag, the lock and the buttons for this use before it opens the page. The buttons only report;
 * the panel stays until Hide.
 */
#include "games/news/news_dlg.h"

#include "outside/languages/english/news.h"

namespace games {

const MessageMap& CNewsDlg::Messages() {
  static const MessageMap map{PageDlg::Messages(), {OnCommand(kRefuseButton, &CNewsDlg::OnRefuse)}};
  return map;
}

skin::Form CNewsDlg::Layout() {
  using namespace skin;
  return LobbyPanel(
      TitleRow(title_), {}, {View()},
      {Put(close_, kCloseButton, text::kClose).Default(), Put(refuse_, kRefuseButton, text::kRefuseTerms)});
}

void CNewsDlg::Show(CTSDIALOG_ID id, const std::string& address, std::string_view title, const Options& options) {
  if (!m_hWnd && !Create()) return;
  flag_ = options.flag;
  // Set at every call, so a page without a lock also ends the lock of the page before it.
  state().html_lock = options.lock;
  title_.SetCaption(title);
  close_.SetCaption(LoadText(options.asks ? text::kAcceptTerms : text::kClose));
  refuse_.SetVisible(options.asks);
  Rearrange();
  ShowPage(id, address);
}

void CNewsDlg::Hide() {
  state().html_lock = false;
  HideDialog();
}

}  // namespace games
