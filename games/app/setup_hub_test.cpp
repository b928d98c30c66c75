/*
 * Drives the running client through its toolbar and checks which window is active or takes input
 * while a tool's window is open and after it is closed. The fixture's Await, Find and Press wait
 * for a visible, enabled window and throw when none comes, so a Find whose result is dropped is a
 * check in itself. Focus matters here, so some presses are real clicks with an activation before
 * them.
 */
#include <gmock/gmock.h>

#include "games/app/testing/running_client.h"
#include "games/setup/regional_setup_dlg.h"
#include "platform/window/display_driver.h"

namespace games::testing_support {
namespace {

using SetupHub = RunningClient;

TEST_F(SetupHub, OpensFromTheToolbarOfflineAndGivesTheMainWindowBack) {
  Start();
  Await(kIdUserSetup);
  Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar).GetTool(CTSToolbar::kSetup).DoClick();
  Press(kIdSetupHub, CSetupDlg::kRegionalButton);
  Find<CTSListBox>(kIdRegionalSetup, CRegionalSetupDlg::kLanguageList).SendMessage(WM_KEYDOWN, VK_HOME);
  Press(kIdSetupHub, CSetupDlg::kSaveButton);
  EXPECT_THAT(AwaitMessages(), testing::ElementsAre(testing::HasSubstr("re-started")));

  Await(kIdUserSetup);
  Find<skin::Control>(kIdNone, CBackgroundDlg::kQuitButton);
  CTSRegistry stored;
  ASSERT_TRUE(stored.Load());
  EXPECT_EQ(stored.language, "NL");
}

// Wherever that is: in a page to another player, or in the main window, if only since the press before.
TEST_F(SetupHub, OpensWithoutLeavingTheWindowInWhichThePlayerTypes) {
  StartInLobby("RED");
  CTSToolbar& tools = Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar);
  tools.GetTool(CTSToolbar::kPager).DoClick();
  Await(kIdPager);
  const HWND pager = GetActiveWindow(), main = *AfxGetMainWnd();
  ASSERT_EQ(GetWindow(pager, GW_OWNER), main);
  // Press sends a command without activating anything, so this lambda imitates the user's way into
  // the main window. The activation is reported twice before the click, and the window typed in
  // must be remembered through both reports.
  const auto press_in_main = [&](HWND control) {
    for (int report = 0; report < 2; ++report)
      input::Activated(main, true, true);  // as desktops do it before the press
    testkit::Click(control, {5, 5});
  };
  const HWND room = Await(kIdNoticeBoard);
  const struct {
    CTSToolbar::Tool tool;
    CTSDIALOG_ID window;
    unsigned closes;
  } kTools[] = {{CTSToolbar::kSetup, kIdSetupHub, CSetupDlg::kCancelButton},
                {CTSToolbar::kClubs, kIdClubs, CClubsDlg::kCloseButton},
                {CTSToolbar::kWhatsOn, kIdWhatsOn, CNewsDlg::kCloseButton}};
  for (const auto& [tool, window, closes] : kTools) {
    // The pager comes before and after the main window, so a window remembered from one round
    // would show up as a failure in the next.
    for (const HWND typed_in : {pager, main, pager}) {
      SetActiveWindow(pager);
      if (typed_in == main) press_in_main(room);
      press_in_main(tools.GetTool(tool));
      const HWND opened = Await(window);
      // A child window lies inside the main window, so its close button is reached by the same
      // activation and click as the tool.
      if (GetWindowStyle(opened) & WS_CHILD)
        press_in_main(Find<CTSButton>(window, closes));
      else
        Press(window, closes);
      ASSERT_TRUE(Eventually([&] { return !IsWindowVisible(opened); }));
      EXPECT_TRUE(Eventually([&] { return GetActiveWindow() == typed_in; })) << tool;
    }
  }
}

TEST_F(SetupHub, IsNotLeftForAButtonThatIsDisabledMeanwhile) {
  StartInLobby("RED");
  CTSToolbar& tools = Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar);
  tools.GetTool(CTSToolbar::kSetup).DoClick();
  Await(kIdSetupHub);
  const HWND setup = GetActiveWindow(), main = *AfxGetMainWnd();
  const HWND mail = tools.GetTool(CTSToolbar::kMail);
  ASSERT_FALSE(IsWindowEnabled(mail));
  input::Activated(main, true, true);
  testkit::Click(mail, {5, 5});
  // The click should change nothing, so there is no condition to wait for; the queue is emptied
  // before the check.
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetActiveWindow(), setup);
}

TEST_F(SetupHub, StillHoldsTheMainWindowAfterTheLineIsLost) {
  StartInLobby("RED");
  Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar).GetTool(CTSToolbar::kSetup).DoClick();
  Await(kIdSetupHub);
  service.Kill();
  // The lost line brings up the channel setup behind the open hub. It has to stay disabled until
  // the hub is cancelled.
  ASSERT_TRUE(Eventually([&] { return CWnd::FromHandle<CChannelSetup>(app.current_dialog) != nullptr; }));
  EXPECT_FALSE(IsWindowEnabled(app.current_dialog));
  Press(kIdSetupHub, CSetupDlg::kCancelButton);
  Await(kIdChannelSetup);
  Find<skin::Control>(kIdNone, CBackgroundDlg::kQuitButton);
}

}  // namespace
}  // namespace games::testing_support
