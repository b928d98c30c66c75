/*
 * Exercises a stored message as a user meets it: who sees it, how marks, tags and claims change
 * it, what its reports say, and how it opens and answers a search. The tests store a letter
 * through the fixture, wrap its number in an item and act on that. Several then build a second
 * item from the same number, because an operation has to change the base as well as the object in
 * hand.
 */
#include "items/message_item.h"

#include "items/testing/items_fixture.h"
#include "message/header/reports.h"
#include "message/mime/testing/recorded_display.h"

namespace items {
namespace {

class MessageItemTest : public ItemsFixture {
 protected:
  // The tab in the subject matters to two tests: GetSubject shows it as a space, while a rejection
  // quotes the line unchanged.
  const Texts kLetter{"Return-Path: <dora@example.org>", "Message-ID: <letter@example.org>",
                      "From: Dora <dora@example.org>",   "To: ann@example.com",
                      "Subject: Plans\tfor [2/3]",       "Disposition-Notification-To: dora@example.org"};
};

TEST_F(MessageItemTest, ShowsWhatIsStored) {
  MessageItem item = Item(Receive(kLetter, {"<ann@example.com>"}));
  EXPECT_EQ(item.tray(), Tray::kInTray);
  EXPECT_EQ(item.seat, 1);
  EXPECT_EQ(item.box, BoxOf(1));
  EXPECT_TRUE(item.HasText() && item.IsMail() && !item.IsRead());
  EXPECT_EQ(item.GetSubject(), "Plans for [2/3]");
  EXPECT_EQ(item.GetPartCounter()->number, 2);
  EXPECT_EQ(item.GetSender(), (TextPair{"Dora", "dora@example.org"}));
  EXPECT_EQ(item.GetRecipient()->second, "ann@example.com");
  EXPECT_EQ(item.GetMessageId(), "<letter@example.org>");
}

TEST_F(MessageItemTest, IsSeenByThoseItConcerns) {
  MessageItem item = Item(Receive(kLetter, {"<ann@example.com>"}));
  std::optional<MailBase::MadeEntry> tag = home.mail.base.WriteNamedEntry("travel", kEveryone, {});
  ASSERT_TRUE(tag);
  // Asks the same object under another seat, so the answer follows from who is signed on. Seat 1
  // is signed on again before returning, since the changes that follow are Ann's.
  auto seen = [&](std::uint16_t seat) {
    SignOn(seat);
    bool visible = item.IsVisibleToUser();
    SignOn(1);
    return visible;
  };
  ASSERT_TRUE(item.SetAccess(1, MessageItem::kPrivate));
  EXPECT_TRUE(seen(1) && !seen(2));
  ASSERT_TRUE(item.SetRead(true, true) && item.SetTags({tag->id}, {}, true));
  // A private item stays hidden from Ben although its tag is open to everyone; the same tag lets
  // him in once the access is restricted.
  EXPECT_FALSE(seen(2));
  ASSERT_TRUE(item.SetAccess(1, MessageItem::kRestricted));
  EXPECT_TRUE(seen(2));  // by its tag
  ASSERT_TRUE(item.SetTags({}, {tag->id}, false));
  EXPECT_FALSE(seen(2));
  // The last SetTags passed false for notify, so taking the tag away adds nothing to this count.
  EXPECT_EQ(announced, 3);

  EXPECT_FALSE(item.SetAccess(2, MessageItem::kPrivate));  // Ann isn't Ben
  ASSERT_EQ(prompts.shown.size(), 1u);
  EXPECT_EQ(prompts.shown[0].title, "Message Access");
  prompts.shown.clear();
  EXPECT_EQ(Item(item.message).access_seat, 1);
}

TEST_F(MessageItemTest, WhoReadsAnItemOfSeveralHasItAlone) {
  MessageItem ann = Item(Receive(kLetter, {"<both@example.com>"}));
  ASSERT_TRUE(ann.Is(MessageItem::kSeveralBoxes));
  // Reading it in one box claims it for that box, and taking the mark back gives it up again.
  // Otherwise the other user would miss a letter that nobody has read.
  ASSERT_TRUE(ann.SetRead(true, false, BoxOf(1)));
  EXPECT_FALSE(ann.Is(MessageItem::kSeveralBoxes));
  EXPECT_EQ(Item(ann.message).box, BoxOf(1));
  ASSERT_TRUE(ann.SetRead(false, false, BoxOf(1)));
  EXPECT_TRUE(ann.Is(MessageItem::kSeveralBoxes));
  EXPECT_TRUE(Item(ann.message).Is(MessageItem::kSeveralBoxes));

  SignOn(2);
  EXPECT_EQ(ann.Claim(BoxOf(2), true), Found::kFound);
  EXPECT_EQ(ann.box, BoxOf(2));
  EXPECT_EQ(Copies(ann.message), Texts{"in 2 box2 16"});
}

TEST_F(MessageItemTest, OpeningItAgainStoresNothing) {
  MessageItem item = Item(Receive(kLetter, {"<both@example.com>"}));
  // Claiming has to succeed again for a box that has the item already, or a message could be
  // opened just once.
  const auto open = [&] { return item.Claim(BoxOf(1), true) == Found::kFound && item.SetRead(true, true, BoxOf(1)); };
  ASSERT_TRUE(open());
  const std::uint32_t counter = home.mail.base.GetChangeCounter();
  ASSERT_TRUE(open());
  EXPECT_EQ(home.mail.base.GetChangeCounter(), counter);
}

TEST_F(MessageItemTest, TagsAreASet) {
  MessageItem item = Item(Receive(kLetter, {"<ann@example.com>"}));
  std::vector<std::uint32_t> tags;
  for (const char* name : {"a", "b", "c"})
    tags.push_back(home.mail.base.WriteNamedEntry(name, kEveryone, {}).value().id);
  // The doubled tag counts once. The second call asks for tags that the item already has, so it
  // succeeds without telling the windows, and announced stays at 1.
  ASSERT_TRUE(item.SetTags({tags[0], tags[1], tags[0]}, {}, true));
  ASSERT_TRUE(item.SetTags({tags[1], tags[0]}, {}, true));
  EXPECT_EQ(announced, 1);
  ASSERT_TRUE(item.SetTags({tags[2]}, {tags[0]}, true));
  EXPECT_EQ(Item(item.message).tags, (std::vector{tags[1], tags[2]}));
}

TEST_F(MessageItemTest, AnswersARequestForAReceiptOnce) {
  MessageItem item = Item(Receive(kLetter, {"<ann@example.com>"}));
  ASSERT_TRUE(item.IsReceiptPending());
  const std::uint16_t disposition = kManualAction | kSentManually | kDisplayed;
  std::optional<std::uint32_t> report = item.SendReadReceipt("Ann <ann@example.com>", disposition);
  ASSERT_TRUE(report && *report != 0);
  const Texts lines = TextOf(*report);
  for (const char* line :
       {"To: dora@example.org", "From: Ann <ann@example.com>", "Final-Recipient: rfc822; ann@example.com",
        "Message-ID: <letter@example.org>", "Disposition: manual-action/MDN-sent-manually; displayed"})
    EXPECT_NE(std::ranges::find(lines, line), lines.end()) << line;
  EXPECT_FALSE(item.IsReceiptPending());
  EXPECT_FALSE(Item(item.message).IsReceiptPending());
  // Zero means that there was nothing left to answer, which differs from the empty result of a
  // failure.
  EXPECT_EQ(item.SendReadReceipt("Ann <ann@example.com>", disposition), 0u);
  EXPECT_TRUE(Item(*report).Is(MessageItem::kNullSender));
}

TEST_F(MessageItemTest, AReceiptThatCannotBeStoredStaysPending) {
  MessageItem item = Item(Receive(kLetter, {"<ann@example.com>"}));
  // Without its text the message can't be reported on, so sending fails while the item's record is
  // still there to show the pending receipt.
  ASSERT_TRUE(home.mail.base.DeleteMessageTexts(item.message));
  EXPECT_FALSE(item.SendReadReceipt("Ann <ann@example.com>", kDisplayed));
  EXPECT_TRUE(item.IsReceiptPending() && Item(item.message).IsReceiptPending());

  EXPECT_EQ(mail.MoveItem({item.message, 1, Tray::kInTray, 1, item.box}, {Tray::kWasteBasket}),
            MailBase::MoveResult::kMoved);
  EXPECT_TRUE(mail.EmptyWasteBasket(1));
}

TEST_F(MessageItemTest, RejectsWithTheWholeMessage) {
  std::optional<std::uint32_t> report = Item(Receive(kLetter, {"<ann@example.com>"}, {"Body line"})).SendRejection();
  ASSERT_TRUE(report && *report != 0);
  const Texts lines = TextOf(*report);
  for (const char* line : {"To: <dora@example.org>", "Final-Recipient: rfc822; ann@example.com", "Action: failed",
                           "Subject: Plans\tfor [2/3]", "Body line"})
    EXPECT_NE(std::ranges::find(lines, line), lines.end()) << line;

  // An empty return path leaves nobody to write to, even though there is a From line. The result
  // is then 0 and not a failure.
  const std::uint32_t nobodys = Receive({"Return-Path: <>", "From: x@example.org"}, {"<ann@example.com>"});
  EXPECT_EQ(Item(nobodys).SendRejection(), 0u);
}

TEST_F(MessageItemTest, NobodyRejectsAnImportedLetterForSomebodyElse) {
  constexpr std::uint16_t kBen = 2;
  SignOn(kBen);
  // Ben may reject a letter to himself, to the address he shares with Ann, or to a name that
  // nobody has, but not one to Ann, under either domain.
  for (const auto& [recipient, is_rejected] : {std::pair("ann@example.com", false),
                                               {"ann@home.local", false},
                                               {"ben@example.com", true},
                                               {"both@example.com", true},
                                               {"unknown@example.com", true}}) {
    const Texts letter{"Received: by example.com with IMPORT ; Mon, 14 Dec 1998 10:00:00 +0100",
                       "Return-Path: <dora@example.org>", "From: dora@example.org", std::string("To: ") + recipient};
    // FileImported is given Ben's box whatever the To line says, so the addressee and the owner of
    // the item can differ.
    const std::uint32_t message =
        Put(letter, {"Hello"}, [&](LocalDelivery& delivery) { return delivery.FileImported("", BoxOf(kBen), kBen); });
    EXPECT_EQ(Item(message).SendRejection().value() != 0, is_rejected) << recipient;
  }
  // What the household's rules gave to him is his to answer.
  const std::uint32_t received = Receive(kLetter, {"<ann@example.com>"});
  EXPECT_NE(Item(received).SendRejection(), 0u);
}

TEST_F(MessageItemTest, TellsTheSenderNothingOfTheMailbox) {
  // The second string is the folded rest of the first header line. A report that dropped just the
  // first would still give the login away.
  Texts letter{"Received: from pop-110 by here with POP3 id <7.login-4711@pop-110>",
               " for <login-4711@pop-110>; today"};
  letter.insert(letter.end(), kLetter.begin(), kLetter.end());
  MessageItem item = Item(Receive(letter, {"<ann@example.com>"}));
  for (const std::optional<std::uint32_t> report :
       {item.SendReadReceipt("Ann <ann@example.com>", kDisplayed), item.SendRejection()}) {
    ASSERT_TRUE(report && *report != 0);
    for (const std::string& line : TextOf(*report)) EXPECT_EQ(line.find("pop-110"), line.npos) << line;
  }
}

TEST_F(MessageItemTest, IsShownInAWindow) {
  auto show = [this](MessageItem item, std::vector<std::uint32_t> sections = {}) {
    RecordedText text;
    RecordedDocument document(ReadPurpose::kReading);
    RecordedParts parts;
    const MimeTarget target{&text, &parts, &document};
    const StoredItem::Reading reading =
        sections.empty() ? item.OpenInReader(target, {}) : item.OpenSectionsInReader(sections, target);
    return std::pair{reading.result, text.Shown()};
  };
  using Reading = StoredItem::Reading;
  const std::uint32_t first = Receive({"From: d@example.org", "Subject: Trip 1/2"}, {"<ann@example.com>"}, {"One"}),
                      second = Receive({"From: d@example.org", "Subject: Trip 2/2"}, {"<ann@example.com>"}, {"Two"});
  EXPECT_EQ(show(Item(first)), std::pair(Reading::kShown, std::string("One\n")));
  EXPECT_EQ(prompts.progress, (Texts{"Reading mail", "Trip 1/2"}));
  // Neither has a file, so they belong to no whole, and each is read by itself.
  EXPECT_EQ(show(Item(first), {first, second}), std::pair(Reading::kShown, std::string()));
  MessageItem item = Item(first);
  SignOn(2);
  EXPECT_EQ(show(item).first, Reading::kNotAllowed);
  SignOn(1);
  item.message = 999;
  EXPECT_EQ(show(item).first, Reading::kGone);
}

TEST_F(MessageItemTest, IsSearched) {
  const Texts lines{"From: Dora <dora@example.org>", "Subject: Plans =?iso-8859-1?q?=FCber?= all",
                    "Content-Type: text/html", "MIME-Version: 1.0"};
  MessageItem item = Item(Receive(lines, {"<ann@example.com>"}, {"<p>Take the <b>night</b> train, please.</p>"}));
  using In = ItemSearch::In;
  struct Case {
    ItemSearch search;
    int found;  // 2: in the header
  };
  // The third field asks for equal case and the fourth for whole words. So LAN is found inside
  // Plans until case counts, and plan isn't a word of its own there, while please is, as the full
  // stop ends it. Byte DC is the capital of the FC in the encoded subject.
  for (const Case& test : {Case{{In::kSubject, "LAN"}, 1},
                           {{In::kSubject, "LAN", true}, 0},
                           {{In::kSubject, "plan", false, true}, 0},
                           {{In::kSubject, "PLANS \xDC"}, 1},
                           {{In::kSender, "dora DORA@"}, 1},
                           {{In::kText, "the night train", false, true}, 1},
                           {{In::kText, "please", false, true}, 1},
                           {{In::kText, "subject: plans"}, 2},
                           {{In::kText, "<b>"}, 0}}) {
    std::optional<StoredItem::Match> match = item.MatchesSearch(test.search);
    ASSERT_TRUE(match);
    // The sum is 1 for a plain hit, 2 for a text search that hits the header, and 0 for none.
    // Markup isn't text: the night train is found across the bold tag, but the tag itself isn't.
    EXPECT_EQ(match->found + match->in_header, test.found) << test.search.text;
  }
  prompts.progress.clear();
}

}  // namespace
}  // namespace items
