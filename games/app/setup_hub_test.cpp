#include <gmock/gmock.h>

#include "games/app/testing/running_client.h"
#include "games/setup/regional_setup_dlg.h"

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

TEST_F(SetupHub, GivesTheKeyboardBackToAPageThatIsBeingWritten) {
  StartInLobby("RED");
  CTSToolbar& tools = Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar);
  tools.GetTool(CTSToolbar::kPager).DoClick();
  Await(kIdPager);
  const HWND pager = GetActiveWindow();
  ASSERT_EQ(GetWindow(pager, GW_OWNER), AfxGetMainWnd()->m_hWnd);
  SetActiveWindow(*AfxGetMainWnd());  // as the press on the button does
  tools.GetTool(CTSToolbar::kSetup).DoClick();
  Press(kIdSetupHub, CSetupDlg::kCancelButton);
  EXPECT_TRUE(Eventually([&] { return GetActiveWindow() == pager; }));
}

TEST_F(SetupHub, StillHoldsTheMainWindowAfterTheLineIsLost) {
  StartInLobby("RED");
  Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar).GetTool(CTSToolbar::kSetup).DoClick();
  Await(kIdSetupHub);
  service.Kill();
  ASSERT_TRUE(Eventually([&] { return CWnd::FromHandle<CChannelSetup>(app.current_dialog) != nullptr; }));
  EXPECT_FALSE(IsWindowEnabled(app.current_dialog));
  Press(kIdSetupHub, CSetupDlg::kCancelButton);
  Await(kIdChannelSetup);
  Find<skin::Control>(kIdNone, CBackgroundDlg::kQuitButton);
}

}  // namespace
}  // namespace games::testing_support
