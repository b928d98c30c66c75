/*
 * Lists either the friends kept in the settings or all players on line, as the radio button says,
 * and lets the player add and remove friends. Reading goes through `PostRequest`: its first
 * function fills `pages_` from the service, its second shows the current page. Pages once read are
 * kept, so paging back needs no call, while a refresh drops them all and starts again. A friend is
 * removed by way of the details window, whose closing code comes back to `OnQuit`.
 */
#include "games/lobby/people/directory_dlg.h"

#include "core/base/text.h"
#include "outside/languages/english/lobby.h"

namespace games {
namespace {

// A page that is exactly full is also the sign that more may follow. With at most 25 friends added
// here, that matters mainly for the list of all players.
constexpr std::size_t kPageSize = 100, kMostFriends = 25;

}  // namespace

const MessageMap& CDirectoryDlg::Messages() {
  using Self = CDirectoryDlg;
  static const MessageMap map{LobbyDialog::Messages(),
                              {
                                  On(kQuitMessage, &Self::OnQuit),
                                  OnCommand(kClose, &Self::OnCancel),
                                  OnCommand(kRefresh, &Self::RefreshPlayers),
                                  OnCommand(kOnlineOnly, &Self::RefreshPlayers),
                                  OnCommand(kBack, &Self::OnClickDirectoryBackpage),
                                  OnCommand(kForward, &Self::OnClickDirectoryNextpage),
                                  OnCommand(kAdd, &Self::OnClickDirectoryAdd),
                                  OnCommand(kPeople, &Self::OnClickDirectoryPlayers),
                                  OnControl(kNewFriend, skin::kChanged, &Self::UpdateAddButton),
                              }};
  return map;
}

skin::Form CDirectoryDlg::Layout() {
  using namespace skin;
  constexpr SIZE kSize{400, 340};
  return Popup(Title(text::kDirectoryTitle),
               {Put(list_, kPeople),
                Row({Put(online_only_, kOnlineOnly, text::kDirectoryWhosHere), Space(),
                     Put(back_, kBack).Tip(text::kDirectoryPrevious), Put(forward_, kForward).Tip(text::kDirectoryNext),
                     Put(refresh_, kRefresh).Tip(text::kLobbyRefreshTip)}),
                Row({Label(text::kDirectoryNewFriend), Put(new_friend_, kNewFriend).Focused(),
                     Put(add_, kAdd, text::kDirectoryAdd).Default()})},
               {Button(kClose, text::kOk)}, kSize);
}

bool CDirectoryDlg::OnInitDialog() {
  InitDialog();
  // Shows the headings and sets the buttons before anything has been read, so the window is usable
  // while the first page is fetched.
  LoadListBox();
  RefreshPlayers();
  return true;
}

// ---- Reading

void CDirectoryDlg::RefreshPlayers() {
  PostRequest(
      "RefreshPlayers",
      [this] {
        // The browser stays open only as long as more is to come. Dropping it makes
        // `GetPagePlayers` open a new one from the start.
        if (browser_ && has_more_) browser_->Close();
        browser_.reset();
        pages_.clear();
        // Reset together with `pages_`, since `LoadListBox` uses `current_page_` as an index
        // without checking it.
        current_page_ = next_friend_ = 0;
        GetNextPage();
      },
      [this](bool) { LoadListBox(); });
}

// Reads one page behind those already held. A page of 37 clears `has_more_`; a page of 100 sets
// it. If there are exactly 100 players, the next read finds nothing, adds no page and clears it
// then.
void CDirectoryDlg::GetNextPage() {
  const WaitCursor wait;
  Page page;
  // Cleared beforehand, so a read that throws also ends the paging. The page is filled by
  // reference, and what came before the failure is kept.
  has_more_ = false;
  try {
    online_only_.GetValue() ? GetPagePlayers(page) : GetPageFriends(page);
    has_more_ = page.size() == kPageSize;
  } catch (const CTSException&) {  // The player has been told, and sees what was read.
  }
  if (!page.empty()) pages_.push_back(std::move(page));
}

// The browser writes each player into `browsed_`, which is copied into the page. The size is
// tested before `Next`, or the player after a full page would be read and lost.
void CDirectoryDlg::GetPagePlayers(Page& page) {
  if (!browser_)
    browser_.emplace(api(), CTSUser::kName).Open(browsed_, browser::kWho, "", "", CTSBrowser::Cursor::kUnchanged);
  while (page.size() < kPageSize && browser_->Next()) page.push_back(browsed_);
}

void CDirectoryDlg::GetPageFriends(Page& page) {
  // `next_friend_` lives on between calls, so the following page goes on where this one stopped.
  for (; page.size() < kPageSize && next_friend_ < settings().friends.size(); ++next_friend_) {
    CTSUser listed;
    listed.nickname = settings().friends[next_friend_];
    // A friend whom the service doesn't find keeps these values and is still listed.
    listed.status = user_status::kUnknown;
    listed.presence = presence::kUnknown;
    Browse<CTSUser>(browser::kWho, listed.nickname, "", [&](const CTSUser& found) {
      listed.status = found.status;
      listed.presence = found.presence;
    });
    page.push_back(listed);
  }
}

// ---- Showing

void CDirectoryDlg::LoadListBox() {
  constexpr int kColumnWidth = 100;
  list_.SetHeadings({{LoadText(online_only_.GetValue() ? text::kDirectoryOnlineUsers : text::kDirectoryFriends)},
                     {LoadText(text::kDirectoryStatusColumn), kColumnWidth},
                     {LoadText(text::kDirectoryLocationColumn), kColumnWidth}});
  list_.ResetContent();
  if (!pages_.empty())
    for (const CTSUser& user : pages_[current_page_])
      list_.AddItem(skin::Cells({skin::Escape(user.nickname), user.GetStatus(state().language_library),
                                 user.GetOnline(CTSUser::Form::kWord)}));
  back_.SetEnabled(current_page_ > 0);
  // Forward is possible if the service may have more, or if a later page has been read already.
  forward_.SetEnabled(has_more_ || current_page_ + 1 < pages_.size());
  new_friend_.SetEnabled(!online_only_.GetValue() && settings().friends.size() < kMostFriends);
  // Comes last because it depends on whether the name box has just been enabled.
  UpdateAddButton();
}

void CDirectoryDlg::UpdateAddButton() {
  const std::string name(core::Trim(new_friend_.GetText()));
  // A negative index means that the name isn't in the list yet, so no friend is added twice.
  add_.SetEnabled(new_friend_.GetEnabled() && !name.empty() && settings().friends.GetIndex(name) < 0);
}

void CDirectoryDlg::OnClickDirectoryBackpage() {
  // Subtracts 1 or 0, as the unsigned page number must not go below zero.
  current_page_ -= current_page_ > 0;
  LoadListBox();
}

void CDirectoryDlg::OnClickDirectoryNextpage() {
  PostRequest(
      "GetNextPage",
      [this] {
        // Asks the service only from the last page read. If that brings no new page, the next line
        // leaves the player where he is.
        if (has_more_ && current_page_ + 1 == pages_.size()) GetNextPage();
        current_page_ += current_page_ + 1 < pages_.size();
      },
      [this](bool) { LoadListBox(); });
}

// ---- Friends

// A game or the end of the connection may close this window. OK tells if nothing can be saved.
void CDirectoryDlg::SaveFriends() { static_cast<void>(settings().Save()); }

void CDirectoryDlg::OnClickDirectoryAdd() {
  // Trimmed just as in `UpdateAddButton`, so the name stored is the one that was checked.
  settings().friends.SortInsert(core::Trim(new_friend_.GetText()));
  SaveFriends();
  new_friend_.SetText("");
  new_friend_.SetFocus();
  RefreshPlayers();
}

void CDirectoryDlg::OnClickDirectoryPlayers() {
  if (chained_child_ || list_.GetListIndex() == CTSListBox::kNone) return;
  // List rows follow the order of the page, so the row serves as its index. The name is copied
  // because the removal in `OnQuit` comes later, when the selection may be another.
  examined_ = pages_[current_page_][list_.GetListIndex()].nickname;
  OpenPlayerDetails(kIdBoardPlayerDetails, examined_, online_only_.GetValue() ? kClosePlayerDetails : kRemovePlayer);
}

LRESULT CDirectoryDlg::OnQuit(WPARAM child_id, LPARAM code) {
  if (child_id != kIdBoardPlayerDetails) return LobbyDialog::OnQuit(child_id, code);
  ClosePlayerDetails();
  // Any other code only closes the details. `kRemovePlayer` can come only from the friends list,
  // where the details were opened with it.
  if (code != kRemovePlayer) return 0;
  settings().friends.Remove(examined_);
  SaveFriends();
  RefreshPlayers();
  return 0;
}

void CDirectoryDlg::OnCancel() {
  // The handle is copied because the object may be gone after the box. Sending to a window that no
  // longer exists merely fails.
  const HWND window = m_hWnd;
  if (!settings().Save()) ShowMessageBox(text::kDirectoryNotSaved);
  ::SendMessage(window, kQuitMessage, 0, 1);  // The connection may have ended meanwhile, and this window with it.
}

}  // namespace games
