/*
 * Drives the real sheet from a script. The helpers queue their steps with WhenIdle before
 * RunCommand opens the modal sheet, whose idle time then plays them in order; checks after
 * RunCommand see the outcome. The font and colour dialogs and the alerts are answered from lists
 * that a test fills beforehand.
 */
#include "mailapp/shell/testing/application_fixture.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/boxes/pages/colours_page.h"
#include "mailapp/windows/boxes/pages/fonts_page.h"
#include "mailapp/windows/boxes/pages/user_info_page.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// These are indexes into the sheet, so they must follow the order in which RunSheet adds its
// pages.
enum Page { kNamePage, kUserInfoPage, kStandardTextPage, kColoursPage, kFontsPage };

class SettingsSheetTest : public ApplicationFixture {
 protected:
  // Finds the sheet as the active window, so it works only inside a queued step, while the sheet
  // is in front.
  static CPropertySheet& Sheet() { return *CWnd::FromHandle<CPropertySheet>(GetActiveWindow()); }
  static void OnPage(Page page, std::function<void(HWND)> action) {
    testkit::WhenIdle([=] {
      Sheet().SetActivePage(page);
      action(*Sheet().GetPage(page));
    });
  }
  static void Type(Page page, unsigned field, const std::string& text) {
    OnPage(page, [=](HWND window) { SetDlgItemText(window, field, text); });
  }
  // The click is posted, not sent: a button may open a modal dialog, and a sent click would hold
  // up the step until that closed.
  static void Click(Page page, unsigned button) {
    OnPage(page, [=](HWND window) { PostMessage(GetDlgItem(window, button), BM_CLICK); });
  }
  static void Press(unsigned button) {
    testkit::WhenIdle([=] { Sheet().PostMessage(WM_COMMAND, button); });
  }
};

TEST_F(SettingsSheetTest, ChangesReachTheBoxItsRecordAndTheOtherTrays) {
  dialogs.color = {[](ColorDialogState& state) {
    state.entries.at(kListBackground).color = RGB(1, 2, 3);
    return DialogEvent::kAccepted;
  }};
  dialogs.font = {[&](FontDialogState& state) {
    // The title has the name typed on the first page, its blanks already collapsed, although
    // nothing has been applied yet.
    EXPECT_EQ(dialogs.title, "Print font for My Post");
    // The dialog gives a negative height, and the identity is later expected to hold 15.
    state.font.lfHeight = -15;
    return DialogEvent::kAccepted;
  }};
  Type(kNamePage, NamePage::kName, " My  Post ");
  Click(kNamePage, BoxNamePage::kAddressBook + 1);
  Type(kUserInfoPage, UserInfoPage::kFullName, "Zo\xEB");
  OnPage(kUserInfoPage, [](HWND page) {
    for (const unsigned field : {UserInfoPage::kReplyTo, UserInfoPage::kMdnTo})
      EXPECT_EQ(GetDlgItemText(page, field), "Zo\xEB <ann@example.com>");
  });
  Click(kColoursPage, ColoursPage::kAlter);
  Click(kFontsPage, FontsPage::kAlterPrint);
  Press(IDOK);
  RunCommand(command::kAlterMailbox);
  EXPECT_THAT(alerts, IsEmpty());

  // The first round sees the values in memory, the second what a restart has read back from the
  // store.
  for (int session = 0; session < 2; session++) {
    EXPECT_EQ(WindowTitles().front(), "My Post");
    EXPECT_EQ(box().record().name, "My Post");
    EXPECT_TRUE(box().record().settings.ignore_addresses);
    EXPECT_EQ(box().record().settings.item_access, items::MessageItem::kPrivate);
    // The out tray is another document, so this shows that the new identity has reached it too.
    const Identity& inherited = OutTrayDoc()->identity();
    EXPECT_EQ(inherited.reply_to, "=?iso-8859-1?q?Zo=EB?= <ann@example.com>");
    EXPECT_EQ(inherited.colors[kListBackground], RGB(1, 2, 3));
    EXPECT_EQ(inherited.print_font.lfHeight, 15);
    ASSERT_TRUE(Restart());
  }
  // Just one section is left, so the rename has not kept one under the old name.
  EXPECT_THAT(GetApp().settings().SubKeys(kMailBoxSection), ElementsAre("My Post"));
}

TEST_F(SettingsSheetTest, WrongEntriesKeepTheSheetOpenAndCancelChangesNothing) {
  OpenMailBox("Work");
  Type(kNamePage, NamePage::kName, "MAILBOX");
  Press(IDOK);
  // A free name lets the next attempts get past the name page to the addresses.
  Type(kNamePage, NamePage::kName, "Play");
  // The first is no address and gives an error; the second is valid but brings the question about
  // the domain.
  for (const char* address : {"ann@", "ann@elsewhere.org"}) {
    Type(kUserInfoPage, UserInfoPage::kReplyTo, address);
    Press(IDOK);
  }
  Press(IDCANCEL);
  RunCommand(command::kAlterMailbox);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("A mailbox called MAILBOX already exists"), HasSubstr("User info"),
                                  HasSubstr("is for a different domain")));
  // The box is still found as "Work", so the accepted name "Play" was not applied either.
  EXPECT_EQ(static_cast<DocStand*>(FindDocument("Work"))->identity().reply_to, "Ann Example <ann@example.com>");
}

TEST_F(SettingsSheetTest, OnlyAnEmptyBoxIsDestroyed) {
  const items::MessageItem item = Receive("Hello");
  const std::uint32_t work = OpenMailBox("Work")->box_id(), home = box().box_id();
  const auto move = [&](std::uint32_t from, std::uint32_t to) {  // as another program, without a notice
    EXPECT_EQ(GetApp().mail().MoveItem({item.message, item.recipient, TrayKind::kInTray, GetApp().seat(), from},
                                       {TrayKind::kInTray, to}),
              store::MailBase::MoveResult::kMoved);
  };
  move(home, work);
  // In order: Yes to the first question, OK to the refusal because the box is not empty, and Yes
  // to the second question.
  answers = {IDYES, IDOK, IDYES};
  Click(kNamePage, NamePage::kDestroy);
  // Runs between the two clicks, once the refusal has been shown, and empties the box so that the
  // second try succeeds.
  testkit::WhenIdle([&] {
    EXPECT_THAT(alerts.back(), HasSubstr("You must empty the mailbox"));
    move(work, home);
  });
  Click(kNamePage, NamePage::kDestroy);
  RunCommand(command::kAlterMailbox);
  EXPECT_FALSE(FindDocument("Work"));
  // The box must also stay away when the program starts from its stored data.
  ASSERT_TRUE(Restart());
  EXPECT_FALSE(FindDocument("Work"));
}

}  // namespace
}  // namespace mailapp
