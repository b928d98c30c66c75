/*
 * Shows pages in a view and remembers the way the player took through their links. ShowPage begins
 * with an empty history, OnLink adds the page being left, and OnBack takes the latest one off. All
 * three load through Open, which shows the back button only while there is somewhere to go back
 * to.
 */
#include "games/news/page_dlg.h"

#include "outside/languages/english/news.h"

namespace games {

const MessageMap& PageDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnCommand(kPageView, &PageDlg::OnLink),
                                  OnCommand(kBackButton, &PageDlg::OnBack),
                                  OnCommand(kCloseButton, &PageDlg::OnCloseButton),
                              }};
  return map;
}

skin::Item PageDlg::TitleRow(skin::Item title) {
  return skin::Row({std::move(title), skin::Put(back_, kBackButton).Tip(text::kPreviousPage).Hidden()});
}

skin::Form PageDlg::PagePopup(skin::Caption title, SIZE size, skin::Items buttons) {
  using namespace skin;
  if (buttons.empty()) buttons.push_back(Button(kCloseButton, text::kClose).Default());
  return Popup(TitleRow(Title(std::move(title))), {View()}, std::move(buttons), size);
}

void PageDlg::ShowPage(CTSDIALOG_ID id, const std::string& address) {
  if (!m_hWnd && !Create()) return;
  history_.clear();
  Open(address);
  ShowDialog(id);
  view_.SetFocus();
}

void PageDlg::Open(const std::string& address) {
  view_.SetPage(html_.Load(address));
  // The button is about to be hidden, so a focus on it moves to the view first.
  if (history_.empty() && GetFocus() == back_) view_.SetFocus();
  back_.SetVisible(!history_.empty());
}

void PageDlg::OnLink() {
  // Must come before Open, which replaces the page whose address and position are saved here.
  history_.push_back({view_.page().address(), view_.GetScrollPosition()});
  Open(view_.GetLink());
}

void PageDlg::OnBack() {
  if (history_.empty()) return;
  const Visit visit = std::move(history_.back());
  // Taken off before Open, so that a return to the first page hides the back button.
  history_.pop_back();
  Open(visit.address);
  // Set after Open, since the position belongs to the page just loaded.
  view_.SetScrollPosition(visit.scroll_position);
}

}  // namespace games
