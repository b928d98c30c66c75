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

}  // namespace
}  // namespace games::testing_support
