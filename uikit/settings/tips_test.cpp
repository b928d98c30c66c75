#include "uikit/settings/tips.h"

#include <gtest/gtest.h>

#include "core/kit/bundle_file.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"
#include "uikit/settings/name_dialog.h"

namespace uikit {
namespace {

using testkit::WhenIdle;

class TipsTest : public testing::Test {
 protected:
  TipsTest() {
    std::string long_tip;
    for (int i = 0; i < 200; i++) long_tip += "many more words ";
    EXPECT_TRUE(WriteBundle(folder_.Path("TIPS.RVN"), "Tips",
                            {{{.identity = "1", .time = TimeValue(0)}, "<b>Short</b>"},
                             {{.identity = "2", .time = TimeValue(0)}, long_tip}}));
  }
  static HWND Text() { return GetDlgItem(GetActiveWindow(), 382); }
  static bool HasScrollBar() { return GetWindowStyle(Text()) & WS_VSCROLL; }

  const TestFolder folder_;
  ProfileFile settings_{folder_.Path("settings.ini")};
  Tips tips_{settings_, folder_.Path("TIPS.RVN")};
};

TEST_F(TipsTest, GoOnWhereTheyWereLeft) {
  settings_.SetNumber("TIPS", "", "NextTip", 65535);  // from a longer file: they begin again
  std::vector<bool> scrolls;
  const auto next = [&] {
    scrolls.push_back(HasScrollBar());
    inject::PressKey('N', inject::kAlt);
  };
  WhenIdle(next);
  WhenIdle(next);
  WhenIdle([&] {
    scrolls.push_back(HasScrollBar());
    inject::PressKey(VK_ESCAPE);
  });
  tips_.ShowTipsDialog(0);
  EXPECT_EQ(scrolls, (std::vector<bool>{false, true, false}));
  EXPECT_EQ(settings_.GetNumber("TIPS", "", "NextTip", 0), 1u);
}

TEST_F(TipsTest, StayAwayWhenTurnedOff) {
  WhenIdle([] { inject::PressKey('S', inject::kAlt); });
  WhenIdle([] { inject::PressKey(VK_ESCAPE); });
  tips_.ShowTipsDialog(0);
  EXPECT_FALSE(tips_.AreShownAtStartup());
  tips_.ShowTipsDialog(0);  // returns at once

  int shown = 0;
  WhenIdle([&] {
    shown++;
    inject::PressKey(VK_ESCAPE);
  });
  tips_.ToggleTipsAtStartup(0);
  EXPECT_EQ(shown, 1);
  EXPECT_EQ(settings_.GetString("TIPS", "", "ShowTips"), "YES");
  tips_.ToggleTipsAtStartup(0);
  EXPECT_EQ(settings_.GetString("TIPS", "", "ShowTips"), "NO");
}

TEST(NameDialog, InsistsOnAName) {
  NameDialog dialog(0);
  WhenIdle([] {
    inject::TypeText("  ");
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([] { inject::PressKey(VK_RETURN); });  // the warning
  WhenIdle([] {
    inject::TypeText("Ann   Fletcher ");
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.GetFullName(), "Ann Fletcher");
}

}  // namespace
}  // namespace uikit
