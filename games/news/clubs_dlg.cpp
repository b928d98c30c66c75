/*
 * Fetches the clubs from the service and shows them in a list, with the details of the selected
 * one. Opening the window and pressing refresh take the same path: both post kListRequest, and
 * ListClubs then fills the list and selects its first row. A change of selection leads to
 * ShowSelectedClub as well.
 */
#include "games/news/clubs_dlg.h"

#include "games/client/api/browser.h"
#include "outside/languages/english/news.h"

namespace games {

namespace {
constexpr UINT kListRequest = kFirstRequestMessage;
}

const MessageMap& CClubsDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  On(kListRequest, &CClubsDlg::ListClubs),
                                  OnControl(kClubList, skin::kChanged, &CClubsDlg::ShowSelectedClub),
                                  OnCommand(kRefreshButton, &CClubsDlg::OnRefresh),
                                  OnCommand(kPageButton, &CClubsDlg::OnPageButton),
                                  OnCommand(kCloseButton, &CClubsDlg::OnCloseButton),
                              }};
  return map;
}

skin::Form CClubsDlg::Layout() {
  using namespace skin;
  list_.SetHeadings({{LoadText(text::kClubColumn)}, {LoadText(text::kClubOwnerColumn)}});
  return LobbyPanel(
      Row({Title(text::kClubsTitle), Put(refresh_, kRefreshButton).Tip(text::kRefreshClubs)}),
      {name_, Field(text::kClubOwner, owner_name_), Put(description_).GrowDown()}, {Put(list_, kClubList).Focused()},
      {Put(page_, kPageButton, text::kPage).Disabled(), Put(close_, kCloseButton, text::kClose).Default()});
}

bool CClubsDlg::OnInitDialog() {
  InitDialog();
  OnRefresh();
  return true;
}

// Posted, so OnInitDialog returns before the service is asked.
void CClubsDlg::OnRefresh() { PostEvent(kListRequest); }

LRESULT CClubsDlg::ListClubs(WPARAM, LPARAM) {
  return Request("ListClubs", [this] {
    std::vector<CTSClub> clubs;
    CTSClub club;
    CTSBrowser browse(api(), CTSClub::kName);
    // Open is given club, and the loop stores a copy of it after each Next.
    browse.Open(club, browser::kClub, "", "");
    while (browse.Next()) clubs.push_back(club);

    // Replaced only when browsing has ended, so an exception on the way leaves the earlier clubs
    // and rows as they were.
    clubs_ = std::move(clubs);
    list_.ResetContent();
    // A row is text with marks in it, such as "{c1}{I2} STONES{c2}RED", so names and owners are
    // escaped to keep them from being read as marks.
    for (const CTSClub& listed : clubs_)
      list_.AddItem(skin::Cells(
          {skin::Mark(skin::ListPicture::kGroup) + " " + skin::Escape(listed.name), skin::Escape(listed.owner)}));
    list_.SetListIndex(0);
    ShowSelectedClub();
  });
}

void CClubsDlg::ShowSelectedClub() {
  const int row = list_.GetListIndex();
  // Without a selected row an empty club stands in, which clears the texts and disables the page
  // button.
  const CTSClub club = row == CTSListBox::kNone ? CTSClub() : clubs_[size_t(row)];
  name_.SetCaption(clubs_.empty() ? LoadText(text::kNoClubsYet) : club.name);
  owner_name_.SetCaption(club.owner);
  description_.SetCaption(club.description);
  page_.SetEnabled(!club.name.empty());
}

}  // namespace games
