/*
 * Runs RemoveAttachments against a real household: once on a received message, whose new text is
 * compared line by line, and once on an item in the out tray, which must be refused with a prompt.
 */
#include "items/transfer/attachment_removal.h"

#include "items/testing/items_fixture.h"

namespace items {
namespace {

using AttachmentRemovalTest = ItemsFixture;

TEST_F(AttachmentRemovalTest, TheMessageIsStoredAgain) {
  const std::uint32_t message = Receive({"From: dora@example.org", "Subject: plan", "Message-ID: <1@example.org>"},
                                        {"<ann@example.com>"}, {"above", "R0lG", "R0lG", "below"});
  MessageItem item = Item(message);
  ASSERT_TRUE(item.SetRead(true, false));
  // Lines are counted from 0 through the whole text: three header fields, the empty line and
  // "above" are 0 to 4, so 5 and 6 are the two encoded ones.
  ASSERT_TRUE(RemoveAttachments(item, {{.first_line = 5, .last_line = 6, .summary = "image", .file_name = "a.gif"}}));
  EXPECT_NE(item.message, message);
  EXPECT_TRUE(item.IsRead());
  EXPECT_EQ(item.box, BoxOf(1));
  EXPECT_EQ(item.GetSubject(), "plan");
  Texts text = TextOf(item.message);
  EXPECT_TRUE(text.front().starts_with("Received: by example.com id <")) << text.front();
  EXPECT_TRUE(
      std::ranges::any_of(text, [](const std::string& line) { return line.ends_with("(attachment removed)"); }));
  text.erase(text.begin(), std::ranges::find(text, ""));
  EXPECT_EQ(text, (Texts{"", "above", "", "image", "[ original filename, \"a.gif\" ]", "", "below"}));
}

TEST_F(AttachmentRemovalTest, NotInTheOutTray) {
  MessageItem item(mail);
  item.SetTray(Tray::kOutTray);
  // The tray is looked at before anything is read, so an item without a stored message will do.
  EXPECT_FALSE(RemoveAttachments(item, {{.summary = "image"}}));
  ASSERT_EQ(prompts.shown.size(), 1u);
  EXPECT_EQ(prompts.shown[0].title, "Remove attachments");
  prompts.shown.clear();
}

}  // namespace
}  // namespace items
