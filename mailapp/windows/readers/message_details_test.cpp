/*
 * Checks the texts of DescribeMessage for a received message, first as its owner sees it and then
 * as another user does, and the arithmetic of PlaceBelowRow.
 */
#include "mailapp/windows/readers/message_details.h"

#include "items/testing/items_fixture.h"

namespace mailapp {
namespace {

using items::MessageItem;

class MessageDetailsTest : public items::ItemsFixture {
 protected:
  MessageItem MailForAnn() {
    return Item(Receive({"From: Dora <dora@example.org>", "Subject: Plans"}, {"<ann@example.com>"}));
  }
};

TEST_F(MessageDetailsTest, HidesWhatIsPrivate) {
  const MessageItem item = MailForAnn();
  MessageDetails details = DescribeMessage(item, ListedIn::kTray, "Work");
  EXPECT_EQ(details.subject, "Plans");
  EXPECT_EQ(details.from, "dora@example.org");
  EXPECT_EQ(details.location, "in tray in your \"Work\" mailbox");
  EXPECT_EQ(details.tags, "none");

  SignOn(2);
  // The message came in, so a mail list names its recipient and still hides the sender. The tray,
  // asked last, hides both.
  details = DescribeMessage(item, ListedIn::kMailList, "");
  for (const std::string& hidden : {details.subject, details.from, details.tags}) EXPECT_EQ(hidden, "-- Private --");
  EXPECT_EQ(details.to, "ann@example.com");
  EXPECT_TRUE(details.location.starts_with("in tray in a mailbox belonging to "));
  EXPECT_EQ(DescribeMessage(item, ListedIn::kTray, "").to, "-- Private --");
}

TEST_F(MessageDetailsTest, SaysWhereItLies) {
  MessageItem item = MailForAnn();
  item.flags |= MessageItem::kMirrored;
  EXPECT_TRUE(DescribeMessage(item, ListedIn::kTray, "").location.ends_with(":  also on POP3 server"));
  // The mirrored flag is still set, but seat 0 isn't the user's, so the note about the server must
  // go.
  item.seat = 0;
  EXPECT_EQ(DescribeMessage(item, ListedIn::kTray, "").location, "in tray - unassigned workgroup mail");
  item.SetTray(store::Tray::kFiled);
  EXPECT_EQ(DescribeMessage(item, ListedIn::kTray, "").location, "filed");
}

TEST(MessageDetails, StayOnTheScreen) {
  const RECT desktop{0, 0, 800, 600};
  EXPECT_EQ(PlaceBelowRow({300, 200}, {10, 100, 700, 120}, desktop), (POINT{10, 120}));
  // Below the row the window would end at 520 + 200 = 720, past 600, so its top is 500 - 200 =
  // 300. Its left edge moves in to 800 - 300 = 500.
  EXPECT_EQ(PlaceBelowRow({300, 200}, {600, 500, 790, 520}, desktop), (POINT{500, 300}));
}

}  // namespace
}  // namespace mailapp
