// The main window's buttons, and the windows that others ask it to show.
#include <algorithm>

#include "games/app/background_dlg.h"
#include "games/app/windows.h"
#include "games/client/api/client_api.h"
#include "outside/languages/english/app.h"

namespace games {

// ---- Pages

void CBackgroundDlg::OnPageButton(UINT id) {
  // Help can be opened at any time; the other pages go through ShowOnlinePage and need a
  // connection.
  const PageNames& pages = settings().pages;
  switch (id) {
    case kHelpButton:
      return ShowHelpPage(kHelpContents);
    case kNewsButton:
      return ShowOnlinePage({kIdNews, pages.news, text::kNewsPageTitle}, "News");
    case kOffersButton:
      return ShowOnlinePage({kIdOffers, pages.offers, text::kOffersPageTitle}, "Offers");
    case kCompetitionsButton:
      return ShowOnlinePage({kIdCompetitions, pages.competitions, text::kCompetitionsPageTitle}, "Competitions");
  }
}

void CBackgroundDlg::OnWhatsOn() {
  ShowOnlinePage({kIdWhatsOn, settings().pages.whats_on, text::kWhatsOnPageTitle}, "What's On");
}

// Offline, the request is only logged, and the user sees no message.
void CBackgroundDlg::ShowOnlinePage(const Page& page, std::string_view log_name) {
  if (state().IsOnline())
    ShowNews(page);
  else
    Log("Attempting to enter " + std::string(log_name) + " while not connected");
}

// The parameter is either one of two constants or the address of a page name. The constants must
// therefore differ from any real address, and a name must outlive the call.
void CBackgroundDlg::ShowHelpPage(LPARAM page) {
  const std::string name = page == kHelpContents ? settings().pages.help
                           : page == kHelpGames  ? "help/gamea.htm"
                                                 : reinterpret_cast<const char*>(page);
  ShowNews({kIdHelp, name, text::kHelpPageTitle, page == kHelpGames});
}

// Covers the current dialog with a page; CloseNews is the way back. A page already on view is left
// as it is and the new one refused.
void CBackgroundDlg::ShowNews(const Page& page) {
  operation_ = "ShowNews";
  if (news_->IsOnView()) return LogFailure("News dialog already loaded");
  // The lock is tried before anything is changed, so a refusal leaves the screen as it was.
  if (page.lock && news_->LockNewsApi() != 0) return;
  // Must come before NoteTyping, because CloseClubs itself returns to the place noted before.
  CloseClubs();
  NoteTyping();
  ShowCurrentDialog(false);
  news_->Show(page.id, PageAddress(page.name), LoadLangString(page.title),
              {.asks = page.id == kIdTerms, .lock = page.lock, .flag = page.closing_code});
  UpdateAccess();
}

// Does nothing without a page on view, so callers need not check first. Steps that go on to
// another panel hide the news window directly instead, to keep the old dialog from coming back.
void CBackgroundDlg::CloseNews() {
  if (!news_->IsOnView()) return;
  news_->Hide();
  ShowCurrentDialog(true);
  UpdateAccess();
  ReturnToTyping();
}

// ---- The toolbar

void CBackgroundDlg::OnSetup() {
  // Not while connecting, logging in or playing: the settings are in use then.
  if (setup_hub_ || !(Is(CTSSTATE_STATE::kOffline) || Is(CTSSTATE_STATE::kLoggedIn))) return;
  ReadTessarilGames(settings().games);
  OpenSetupHub(kIdGamesSetup);
}

// The hold taken here is released once, in OnSetupClosed, so each opening needs its own closing
// report.
void CBackgroundDlg::OpenSetupHub(CTSDIALOG_ID page) {
  HoldForSetupHub();
  Open(setup_hub_, new CSetupDlg(this, page));
}

void CBackgroundDlg::HoldForSetupHub() {
  EnableQuit(QuitCount::kHold);
  // Connecting with settings that are half edited is no use.
  if (main_panel_ && !state().IsOnline()) main_panel_->EnableWindow(false);
}

// Tests for being online, not for the kLoggedIn state. The state is read again after the message,
// as it may have changed while the box was open.
bool CBackgroundDlg::RequireLogin(unsigned refusal) {
  if (!state().IsOnline()) ShowMessageBox(refusal, MessageStyle::kNotice);
  return state().IsOnline();
}

void CBackgroundDlg::OnClubs() {
  if (!RequireLogin(text::kClubsNeedLogin) || clubs_) return;
  NoteTyping();
  Open(clubs_, new CClubsDlg(this));
  UpdateAccess();
}

// Covered by another panel, the clubs could not be closed any more and would keep the toolbar disabled.
void CBackgroundDlg::CloseClubs() {
  if (!clubs_) return;
  DestroyChild(clubs_);
  UpdateAccess();
  ReturnToTyping();
}

void CBackgroundDlg::OnFriends() {
  if (RequireLogin(text::kFriendsNeedLogin) && !directory_) Open(directory_, new CDirectoryDlg(this));
}

void CBackgroundDlg::OnAbout() {
  // With the option set, the first click opens the debug window and a click while that is open
  // brings up the About window.
  if (settings().HasOption(kOptionDebugWindow) && !debug_) {
    Open(debug_, new CDebugDlg(this));
    api()->EnableDebugging(&app().event_log);
    app().event_log.EnableLogging(true);
  } else if (!Made(about_).IsOnView()) {
    about_->Show();
    UpdateAccess();
  }
}

void CBackgroundDlg::OnMail() {
  // Made creates the window on first use, which is why other places test mail_ for null. The empty
  // query opens the page without an addressee.
  if (RequireLogin(text::kMailNeedsLogin) && !Made(mail_).IsOnView()) ShowMail("");
}

// True only for the pager button when it sits directly on the toolbar; other controls there do not
// count.
bool CBackgroundDlg::LetsPlayerGoOn(HWND control) const {
  return ::GetParent(control) == toolbar_.m_hWnd && ::GetDlgCtrlID(control) == CTSToolbar::kPager;
}

void CBackgroundDlg::OnPager() {
  if (!RequireLogin(text::kPagerNeedsLogin)) return;
  // A pager on view only gets the focus; showing it anew would replace its addressee with an empty
  // one.
  if (pager_->IsOnView())
    pager_->SetFocus();
  else
    pager_->Show("", true);
}

LRESULT CBackgroundDlg::OnPagerMessage(WPARAM message, LPARAM) {
  pager_->PagerMessage(*reinterpret_cast<const CTSPagerMsg*>(message));
  return 0;
}

// ---- Requests of other windows

LRESULT CBackgroundDlg::OnShowDialog(WPARAM id, LPARAM datum) {
  operation_ = "OnShowDialog";
  switch (id) {
    case kIdChatRoom:
      Open(chat_room_, new CChatRoomDlg(this, *reinterpret_cast<const CTSChatRoom*>(datum)));
      // Hidden only: OnChatRoomClosed needs the panel still there to go back to.
      if (main_panel_) main_panel_->ShowWindow(SW_HIDE);
      Activate(chat_room_);
      break;
    case kIdLockerRoom:
      ShowLockerRoom(datum);
      break;
    // Here kIdNews asks for a help page, whereas in OnQuit it stands for the news page.
    case kIdNews:
      ShowHelpPage(datum);
      break;
    case kIdMail:
      ShowMailTo(reinterpret_cast<const char*>(datum));
      break;
    case kIdPager:
      ShowPagerTo(reinterpret_cast<const char*>(datum));
      break;
    case kIdChannelInfo:
      Made(channel_info_).Show(*reinterpret_cast<const ChannelInfoRequest*>(datum));
      break;
    case kIdContextHelp:
      Made(context_help_).Show(CTSDIALOG_ID(datum));
      break;
    case kIdGameSession:
      StartGameSession(datum);
      break;
  }
  return 0;
}

// The first character tells a player from a club and is then dropped. With kPlayerMark and "Red
// Fox" the query is "?To=Red+Fox", with another mark "?Club=Red+Fox".
void CBackgroundDlg::ShowMailTo(std::string target) {
  if (target.empty()) return;
  std::ranges::replace(target, ' ', '+');
  ShowMail((target[0] == kPlayerMark ? "?To=" : "?Club=") + target.substr(1));
}

void CBackgroundDlg::ShowMail(const std::string& query) {
  const std::string address = PageAddress(settings().pages.send_mail) + query;
  Log("Showing e-mail using: " + address);
  Made(mail_).Show(address);
}

void CBackgroundDlg::ShowPagerTo(std::string_view target) {
  if (target.empty()) return;
  const bool player = target[0] == kPlayerMark;
  // The check for an empty target above is what allows dropping the mark. Spaces stay as they are,
  // since this is no web address.
  const std::string name(target.substr(1));
  Log((player ? "Showing pager to player " : "Showing pager to club ") + name);
  pager_->Show(name, player);
}

}  // namespace games
