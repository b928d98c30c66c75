#include "mailapp/windows/news/subscriptions/subscriptions_dialog.h"

#include "mailapp/windows/news/subscriptions/subscriptions.h"
#include "mailapp/windows/news/testing/news_fixture.h"

namespace mailapp {
namespace {

using enum SubscriptionsDialog::Control;
using store::NewsGroup;

class SubscriptionsTest : public NewsFixture {
 protected:
  static void Key(int code, unsigned modifiers = 0) {
    InDialog([=](HWND dialog) {
      SetFocus(GetDlgItem(dialog, group_control::kGroups));
      inject::PressKey(code, modifiers);
    });
  }
  static bool IsBrowsed(const std::string& name) { return FindGroup(name)->flags & NewsGroup::kHeadersOnly; }
};

TEST_F(SubscriptionsTest, FoundGroupsAreSubscribed) {
  for (const char* name : {"comp.birds", "comp.moors", "rec.baking"})
    ASSERT_TRUE(base().StoreGroup({.name = name, .servers = 1}));
  Press(kSubscribe);
  Type(group_control::kFindText, "comp.*");
  for (const unsigned find : {group_control::kFindFirst, group_control::kFindNext}) {
    Press(find);
    Press(group_control::kAdd);
  }
  Press(IDOK);
  Press(IDOK);
  RunCommand(command::kConfigureNewsgroups);
  EXPECT_TRUE(IsSubscribed(*FindGroup("comp.birds")));
  EXPECT_TRUE(IsSubscribed(*FindGroup("comp.moors")));
  EXPECT_FALSE(IsSubscribed(*FindGroup("rec.baking")));
}

TEST_F(SubscriptionsTest, DetailsThatDifferAmongTheSelectedGroupsStayAsTheyAre) {
  constexpr std::uint32_t kDay = 86400;
  Press(kBrowse);
  Type(kExpiry, "14");
  Press(kApply);
  Key(VK_DOWN, MK_SHIFT);
  InDialog([](HWND dialog) { EXPECT_EQ(SendMessage(GetDlgItem(dialog, kBrowse), BM_GETCHECK), BST_INDETERMINATE); });
  Press(kSuspended);
  Press(kApply);
  Press(IDOK);
  RunCommand(command::kConfigureNewsgroups);

  EXPECT_TRUE(IsBrowsed("alt.other"));
  EXPECT_FALSE(IsBrowsed("alt.test"));
  EXPECT_EQ(FindGroup("alt.other")->keep_period, 14 * kDay);
  EXPECT_EQ(FindGroup("alt.test")->keep_period, 3 * kDay);
  for (const char* name : {"alt.other", "alt.test"}) EXPECT_TRUE(FindGroup(name)->flags & NewsGroup::kSuspended);
  EXPECT_TRUE(stand().groups().at(1)->IsBrowsed());
}

}  // namespace
}  // namespace mailapp
