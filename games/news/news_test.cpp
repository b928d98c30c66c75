/*
 * Drives the dialogs through their own buttons and keys and checks what they report to the main
 * window. The fixture's tests share a client with settings, state and a service, and change these
 * before they open a window. The test at the end needs no window and reads the shipped archive
 * directly.
 */
#include <set>

#include "games/client/testing/client_test.h"
#include "games/news/about_dlg.h"
#include "games/news/channel_info_dlg.h"
#include "games/news/clubs_dlg.h"
#include "games/news/context_help.h"
#include "games/news/fast_file.h"
#include "games/news/news_dlg.h"
#include "games/news/player_details.h"
#include "games/news/quormail_dlg.h"
#include "outside/skin/testing/pictures.h"

namespace games::testing_support {
namespace {

class News : public ClientTest {
 protected:
  using Report = std::pair<CTSDIALOG_ID, LPARAM>;
  // Clears the earlier reports, so the result can only come from this click or what follows it.
  // Returns the last report, or an empty pair if there was none. The button must exist, since the
  // result of Find is used unchecked.
  Report Press(const CTSDialog& dialog, unsigned button) {
    main_window.reports.clear();
    dialog.Find<CTSButton>(button)->DoClick();
    testkit::WaitUntilIdle();
    return main_window.reports.empty() ? Report() : main_window.reports.back();
  }
};

// Accepting is the close button under another caption and reports the default flag, 1; refusing
// reports 0. Neither hides the panel, so both can be pressed in turn.
TEST_F(News, TermsAreAcceptedOrRefusedAndOtherPagesReportTheirFlag) {
  CNewsDlg news(&main_window);
  news.Show(kIdTerms, PageAddress(app.settings.pages.terms), "WELCOME TO TESSARIL", {.asks = true, .lock = true});
  KeepPicture("terms", main_window);
  EXPECT_TRUE(app.state.html_lock);
  EXPECT_EQ(Press(news, PageDlg::kRefuseButton), Report(kIdTerms, 0));
  EXPECT_EQ(Press(news, PageDlg::kCloseButton), Report(kIdTerms, 1));
  news.Hide();
  EXPECT_FALSE(app.state.html_lock || news.IsOnView());

  // Uses the same panel again, with flag 0, so a value left over from the terms would show up as
  // 1.
  news.Show(kIdNews, PageAddress("help"), "TESSARIL HELP", {.flag = 0});
  KeepPicture("help", main_window);
  EXPECT_FALSE(news.Find<CTSButton>(PageDlg::kRefuseButton)->GetVisible());
  EXPECT_EQ(Press(news, PageDlg::kCloseButton), Report(kIdNews, 0));
}

// A page counts as present when it has a title. This works only as long as the page that reports a
// missing one has none.
TEST_F(News, EveryPageThatTheClientAsksForExists) {
  const PageNames& pages = app.settings.pages;
  // The address with "?To=RED" is found only if the query is cut off before the lookup.
  std::vector<std::string> addresses{PageAddress("help/gamea.htm"), PageAddress(pages.send_mail) + "?To=RED",
                                     PageAddress(app.settings.GetChannel()->html)};
  for (const std::string& name : {pages.help, pages.news, pages.mail, pages.about, pages.offers, pages.competitions,
                                  pages.whats_on, pages.terms, pages.card_terms})
    addresses.push_back(PageAddress(name));
  // The loop also passes numbers that belong to no dialog; these give the general help page, and
  // the set keeps each address once. Ids from 256 upwards would not be checked.
  constexpr std::uint32_t kBeyondAllDialogs = 256;
  std::set<std::string> help_pages;
  for (std::uint32_t id = kIdNone; id < kBeyondAllDialogs; ++id) help_pages.insert(HelpAddress(CTSDIALOG_ID(id)));
  addresses.insert(addresses.end(), help_pages.begin(), help_pages.end());
  CHtml html;
  for (const std::string& address : addresses) EXPECT_NE(html.Load(address).title(), "") << address;
  // The name is only compared with archive entries, so a path that leads out of the folder ends at
  // the message page.
  const pages::Page missing = html.Load("file:///../../etc/passwd");
  EXPECT_EQ(std::ranges::count(missing.runs(), "This page is not available", &message::HtmlRun::text), 1);
}

// The keys reach the page because ShowPage gives the view the focus. Going back then returns to
// the first page.
TEST_F(News, HelpSpeaksThePlayersLanguageAndLeadsBack) {
  app.state.language_code = "NL";
  CContextHelp help(&main_window);
  help.Show(kIdNoticeBoard);
  KeepPicture("context", help);
  EXPECT_EQ(help.page().title(), "Het prikbord en je agenda");
  for (const int key : {VK_RIGHT, VK_RETURN}) inject::PressKey(key);
  ASSERT_TRUE(Eventually([&] { return help.page().title() == "De kleedkamer"; }));
  help.Find<CTSBitmapButton>(PageDlg::kBackButton)->DoClick();
  // The address is the same in every language, since the language code is added only during the
  // lookup.
  EXPECT_EQ(help.page().address(), HelpAddress(kIdNoticeBoard));
  EXPECT_EQ(Press(help, PageDlg::kCloseButton).first, kIdContextHelp);
}

TEST_F(News, SmallWindowsReportUnderTheirIds) {
  CAboutDlg about(&main_window);
  about.Show();
  KeepPicture("about", about);
  EXPECT_EQ(Press(about, PageDlg::kCloseButton).first, kIdAbout);
  CQuormailDlg mail(&main_window);
  mail.Show(PageAddress(app.settings.pages.send_mail));
  KeepPicture("mail", mail);
  EXPECT_EQ(Press(mail, PageDlg::kCloseButton).first, kIdMail);

  CChannelInfoDlg info(&main_window);
  // One window serves both rounds. Connecting comes first, so the second round fails if Show
  // doesn't put the answer back to false.
  for (const bool connect : {true, false}) {
    info.Show({.asker = main_window, .channel = app.settings.GetChannel()});
    KeepPicture("channel", info);
    EXPECT_EQ(Press(info, connect ? PageDlg::kAcceptButton : PageDlg::kCloseButton), Report(kIdChannelInfo, connect));
    EXPECT_EQ(info.request().answer, connect);
    info.Hide();
  }
}

TEST_F(News, ClubsComeFromTheService) {
  LogIn("RED");
  api().CreateClub("STONES", "RED", "For those who always choose stone.", "");
  // Not deleted here, because this panel deletes itself with its window.
  auto* clubs = new CClubsDlg(&main_window);
  ASSERT_TRUE(clubs->Create());
  const CTSListBox& list = *clubs->Find<CTSListBox>(CClubsDlg::kClubList);
  // The clubs arrive later than Create returns; an enabled window is taken as the sign that the
  // request is over.
  ASSERT_TRUE(Eventually([&] { return clubs->IsWindowEnabled(); }));
  KeepPicture("clubs", main_window);
  // Only STONES is created here, so the other row is a club that the service already had.
  ASSERT_EQ(list.GetCount(), 2);
  EXPECT_EQ(list.GetText(0), "{c1}{I2} STONES{c2}RED");
  std::string paged;
  // The report carries just a pointer to the text, so the text is copied while the call lasts.
  main_window.on_show = [&](CTSDIALOG_ID, LPARAM name) { paged = reinterpret_cast<const char*>(name); };
  Press(*clubs, CClubsDlg::kPageButton);
  // The pager gets the mark for a club, "C", followed by the name.
  EXPECT_EQ(paged, "CSTONES");
  EXPECT_EQ(Press(*clubs, CClubsDlg::kCloseButton).first, kIdClubs);
  EXPECT_FALSE(boxes.Any());
}

// RED looks at RED, which is why no page button is expected. Reject wasn't among the given
// actions, while closing is offered without being asked for.
TEST_F(News, PlayerDetailsShowTheResumeAndOfferTheGivenActions) {
  LogIn("RED");
  app.player.resume = "Plays stone, mostly.";
  api().UpdateObj(app.player);
  CTSUserArray users;
  users.emplace_back().nickname = "RED";
  CIFPlayerDetailsSvrFactory factory;
  auto& details =
      factory.CreateObject(&main_window, kIdLockerPlayerDetails, users, "RED", kAcceptPlayer | kIgnorePlayer);
  ASSERT_TRUE(details.Create());
  const auto& resume = *details.Find<CTSEditBox>(CIFPlayerDetails::kResumeBox);
  ASSERT_TRUE(Eventually([&] { return !resume.GetText().empty(); }));
  KeepPicture("details", details);
  EXPECT_EQ(resume.GetText(), app.player.resume);

  // Growing the array can move its elements. The ignore action must still reach RED, which works
  // because the dialog looks the user up by nickname each time.
  users.resize(100);  // The list moves while the window is open.
  EXPECT_FALSE(details.GetDlgItem(CIFPlayerDetails::kFirstButton + kRejectPlayer));
  EXPECT_FALSE(details.GetDlgItem(CIFPlayerDetails::kPageButton)) << "nobody pages themselves";
  for (const PlayerAction action : {kAcceptPlayer, kIgnorePlayer, kClosePlayerDetails})
    EXPECT_EQ(Press(details, CIFPlayerDetails::kFirstButton + action), Report(kIdLockerPlayerDetails, action));
  EXPECT_TRUE(users[0].ignore);
}

TEST(FastFile, ReadsOnlyWithinAnEntry) {
  EXPECT_FALSE(FastFileInit("missing.ff"));
  ASSERT_TRUE(FastFileInit(kPagesArchive));
  std::optional<FastFile> file = FastFileOpen("help/sample.htm");
  ASSERT_TRUE(file && FastFileSeek(*file, 0, SEEK_END));
  EXPECT_FALSE(FastFileSeek(*file, 1, SEEK_CUR));
  // The position is at the end, so this starts 8 bytes before it. Of the 100 bytes asked for, the
  // 8 that exist are returned.
  EXPECT_EQ(FastFileLock(*file, FastFileTell(*file) - 8, 100), "</html>\n");
  FastFileFini();
  EXPECT_TRUE(FastFileDir().empty());
}

}  // namespace
}  // namespace games::testing_support
