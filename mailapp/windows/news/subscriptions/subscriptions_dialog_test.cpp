/*
 * Drives the newsgroup dialogs the way a user does. The steps of a dialog test are queued first
 * and worked off only while the dialog is up, so the command that opens it comes after them and
 * the checks of the stored groups come last. One test does without a dialog and works on the list
 * model directly.
 */
#include "mailapp/windows/news/subscriptions/subscriptions_dialog.h"

#include "core/records/file_transaction.h"
#include "mailapp/windows/news/subscriptions/newsgroup_list_model.h"
#include "mailapp/windows/news/subscriptions/subscriptions.h"
#include "mailapp/windows/news/testing/news_fixture.h"

namespace mailapp {
namespace {

using enum SubscriptionsDialog::Control;
using store::NewsGroup;

class SubscriptionsTest : public NewsFixture {
 protected:
  // The key goes to whichever control has the focus, so the group list gets it first.
  static void Key(int code, unsigned modifiers = 0) {
    InDialog([=](HWND dialog) {
      SetFocus(GetDlgItem(dialog, group_control::kGroups));
      inject::PressKey(code, modifiers);
    });
  }
  static bool IsBrowsed(const std::string& name) { return FindGroup(name)->flags & NewsGroup::kHeadersOnly; }
};

class WithoutNewsgroups : public SubscriptionsTest {
 protected:
  // Starts the application without OpenStand(), so the two groups of the fixture are never stored.
  void SetUp() override { ASSERT_TRUE(Start()); }
};

TEST_F(WithoutNewsgroups, TheListSaysWhoHasToFetchIt) {
  InDialog([](HWND dialog) {
    EXPECT_THAT(GetDlgItemText(dialog, group_control::kLabel), testing::HasSubstr("Duvariv has to fetch their list"));
  });
  Press(IDOK);
  RunCommand(command::kConfigureNewsgroups);
}

TEST_F(SubscriptionsTest, FoundGroupsAreSubscribed) {
  for (const char* name : {"comp.birds", "comp.moors", "rec.baking"})
    ASSERT_TRUE(base().StoreGroup({.name = name, .servers = 1}));
  // This opens a second dialog on top of the first, which is why IDOK is queued twice at the end.
  Press(kSubscribe);
  Type(group_control::kFindText, "comp.*");
  // The pattern fits two of the three groups: the first round is to add comp.birds, the second
  // comp.moors. rec.baking shows that nothing else slips in.
  for (const unsigned find : {group_control::kFindFirst, group_control::kFindNext}) {
    Press(find);
    Press(group_control::kAdd);
  }
  // What was taken out can be added again.
  InDialog([](HWND dialog) { SendMessage(GetDlgItem(dialog, group_control::kChosen), LB_SETSEL, true, 0); });
  for (const unsigned button : {group_control::kRemove, group_control::kFindFirst, group_control::kAdd}) Press(button);
  // Enter finds only while the user is typing what to find.
  InDialog([](HWND dialog) {
    // Each pair names the control that gets the focus and the button that Enter must press then.
    for (const auto& [control, button] :
         {std::pair<unsigned, unsigned>{group_control::kFindText, group_control::kFindFirst},
          {group_control::kServer, IDOK}}) {
      SetFocus(GetDlgItem(dialog, control));
      // The reply has the button's id in its low word and DC_HASDEFID in the high one.
      EXPECT_EQ(LOWORD(SendMessage(dialog, DM_GETDEFID)), button);
    }
  });
  Press(IDOK);
  Press(IDOK);
  RunCommand(command::kConfigureNewsgroups);
  EXPECT_TRUE(IsSubscribed(*FindGroup("comp.birds")));
  EXPECT_TRUE(IsSubscribed(*FindGroup("comp.moors")));
  EXPECT_FALSE(IsSubscribed(*FindGroup("rec.baking")));
}

// The list follows the typing only after a pause.
TEST_F(SubscriptionsTest, WhoeverIsFasterThanTheListGetsTheRightGroup) {
  for (const char* name : {"comp.birds", "comp.moors", "rec.baking"})
    ASSERT_TRUE(base().StoreGroup({.name = name, .servers = 1}));
  // Sends the timer message itself instead of waiting. It is queued like the other steps, so it
  // runs exactly where it is called.
  const auto pause = [] {
    InDialog([](HWND dialog) {
      for (int tick = 0; tick < 2; ++tick) SendMessage(GetDlgItem(dialog, group_control::kGroups), WM_TIMER, 1);
    });
  };
  Press(kSubscribe);
  // No name begins with "comp.a", so comp.birds, the next in the alphabet, must not be added in
  // its place. "rec" has to give rec.baking although the list has not caught up yet.
  for (const char* typed : {"comp.a", "rec"}) {
    Type(group_control::kFindText, typed);
    Press(group_control::kAdd);
  }
  Type(group_control::kFindText, "*moors");
  Press(group_control::kFindFirst);
  // A late tick must not move the list away from comp.moors, which the search has just found.
  pause();
  Press(group_control::kAdd);
  Press(IDOK);
  Press(IDOK);
  RunCommand(command::kConfigureNewsgroups);
  for (const auto& [name, is_subscribed] : {std::pair{"rec.baking", true}, {"comp.moors", true}, {"comp.birds", false}})
    EXPECT_EQ(IsSubscribed(*FindGroup(name)), is_subscribed) << name;
}

TEST_F(SubscriptionsTest, LongReadingOfTheListCanBeCancelled) {
  constexpr int kGroups = 600;  // Names that begin alike are read together.
  core::FileTransaction transaction({&base()});
  for (int i = 0; i < kGroups; i++)
    ASSERT_TRUE(base().StoreGroup({.name = "alt.binaries." + std::to_string(i), .servers = 1}));
  ASSERT_TRUE(transaction.Commit());

  NewsgroupListModel model(kGroupsOfAllServers, 0);
  model.BeginUse(GetApp().main_window());
  EXPECT_EQ(model.First()->count(), kGroups);
  EXPECT_FALSE(IsWindowEnabled(GetApp().main_window()));
  // Posted, not sent: it waits in the queue until the reading below handles messages.
  PostMessage(GetActiveWindow(), WM_COMMAND, IDCANCEL);
  // Drops what has been read, so that First() has to read again and meets the cancellation.
  model.Clear();
  EXPECT_LT(model.First()->count(), kGroups);
  model.EndUse();
  EXPECT_TRUE(IsWindowEnabled(GetApp().main_window()));
}

TEST_F(SubscriptionsTest, DetailsThatDifferAmongTheSelectedGroupsStayAsTheyAre) {
  constexpr std::uint32_t kDay = 86400;
  Press(kBrowse);
  Type(kExpiry, "14");
  Press(kApply);
  // Extends the selection from alt.other to alt.test. Only the former is browsed, so the check box
  // can show neither state.
  Key(VK_DOWN, MK_SHIFT);
  InDialog([](HWND dialog) { EXPECT_EQ(SendMessage(GetDlgItem(dialog, kBrowse), BM_GETCHECK), BST_INDETERMINATE); });
  Press(kSuspended);
  Press(kApply);
  Press(IDOK);
  RunCommand(command::kConfigureNewsgroups);

  EXPECT_TRUE(IsBrowsed("alt.other"));
  EXPECT_FALSE(IsBrowsed("alt.test"));
  // 14 days are 1,209,600 seconds. alt.test keeps its 3 days because the second Apply changed only
  // kSuspended.
  EXPECT_EQ(FindGroup("alt.other")->keep_period, 14 * kDay);
  EXPECT_EQ(FindGroup("alt.test")->keep_period, 3 * kDay);
  for (const char* name : {"alt.other", "alt.test"}) EXPECT_TRUE(FindGroup(name)->flags & NewsGroup::kSuspended);
  // The open stand must have followed too, not just the stored group. Index 1 is alt.other, the
  // second that the fixture adds.
  EXPECT_TRUE(stand().groups().at(1)->IsBrowsed());
}

}  // namespace
}  // namespace mailapp
