/*
 * Checks what StoreOutgoing leaves behind for a finished header: the copies it files, the
 * recipients it records, and the articles it puts into the groups of the household's lists. A test
 * typically builds a header, stores it with the body that SetUp filled, and reads the result back
 * through the mail view, the spools and the groups. Several tests then move the stored item
 * between trays, since taking a letter back has to remove its list article as well. Results depend
 * on the order of steps: a test often stores more than once into the same household, and its later
 * counts include what earlier steps stored.
 */
#include "items/store_outgoing.h"

#include "items/store_transaction.h"
#include "items/testing/items_fixture.h"

namespace items {
namespace {

// Gives each test a household with two mailing lists, !spain and !cooks, and a body of one line.
class StoreOutgoingTest : public ItemsFixture {
 protected:
  void SetUp() override {
    ItemsFixture::SetUp();
    using namespace std::string_literals;
    // The fields of a rule are divided by zero bytes, so the literals need their s suffix. Without
    // it the text would end at its first byte, which is a zero, and the rule would be empty.
    ASSERT_TRUE(
        home.mail.base.ReplaceRules(RuleSink::kMailingLists, 0,
                                    {{5, 0, 0, "\0spain\0home.local\0\0"s}, {5, 0, 0, "\0cooks\0example.org\0\0"s}}) &&
        home.mail.base.RefreshRules(home.rules) != Refreshed::kFailed);
    body.Append("Hello");
  }

  ReplyBuilder Written(bool is_news = false) {
    ReplyBuilder header(home.installation, rights, is_news);
    header.SetSender({.full_name = "Ann", .email_name = "ann", .domain = "example.com"});
    header.subject = "Plans";
    return header;
  }
  // Expects instead of asserting, because an assertion can't leave a function that returns a
  // value. After a failure the caller goes on with message 0. The header isn't const, since
  // storing writes its id and date into it.
  StoredOutgoing Store(ReplyBuilder& header) {
    std::optional<StoredOutgoing> stored = StoreOutgoing(home.installation, {.header = header, .body = body});
    EXPECT_TRUE(stored);
    return stored.value_or(StoredOutgoing());
  }
  // A letter that came a long time ago, sent on as it is.
  ReplyBuilder SentOn() {
    ReplyBuilder header(home.installation, rights, false);
    // The old header lines name people here and elsewhere, and the address of !cooks. None of them
    // may receive the letter again just because they stand in it.
    header.LoadForResend({.full_name = "Ann", .email_name = "ann", .domain = "example.com"},
                         Texts{"Received: from a.example.net by b.example.com; Tue, 15 Dec 1998 10:00:00 +0000",
                               "From: gran@example.net", "To: ann@home.local, boss@work.example",
                               "Cc: ben@home.local, cooks@example.org", "Apparently-To: dora@example.org",
                               "Subject: Photos", "Message-ID: <photos@example.net>"});
    return header;
  }
  // Returns 0 for a list that has no group yet, so a test may ask before anything was posted
  // there.
  unsigned ArticlesIn(const std::string& list) {
    NewsGroup group;
    if (home.news.FindGroup(list, group) != Found::kFound) return 0;
    return home.groups.Acquire(group.number).value()->CountArticles().value();
  }
  // The stored lines that name people.
  Texts People(std::uint32_t message) {
    // Keeps the lines in their stored order, so the tests also fix that To or Bcc comes before
    // From.
    Texts lines = TextOf(message);
    std::erase_if(lines, [](const std::string& line) {
      return !line.starts_with("To:") && !line.starts_with("Cc:") && !line.starts_with("Bcc:") &&
             !line.starts_with("From:");
    });
    return lines;
  }

  TextBlocks body;
};

TEST_F(StoreOutgoingTest, BlindRecipientsStayBlind) {
  const std::string from = "From: Ann <ann@example.com>";
  struct Case {
    Texts to, bcc, people;
  };
  // In the first case Eve appears in no line, yet two recipients are recorded, Dora and Eve.
  // Without any open recipient, an empty Bcc line stands in the header instead, whether there is
  // one blind recipient or none at all.
  for (const Case& test : {Case{{"dora@example.org"}, {"eve@example.net"}, {"To: dora@example.org", from}},
                           {{}, {"eve@example.net"}, {"Bcc:", from}},
                           {{}, {}, {"Bcc:", from}}}) {
    ReplyBuilder header = Written();
    header.to = test.to;
    header.bcc = test.bcc;
    const StoredOutgoing stored = Store(header);
    EXPECT_EQ(stored.recipient, 1);
    EXPECT_EQ(People(stored.message), test.people);
    EXPECT_EQ(mail.GetRecipients(stored.message, 1)->size(), test.to.size() + test.bcc.size());
  }
}

// A stranger chooses the name that a reply goes to.
TEST_F(StoreOutgoingTest, ANameNeverAddsAList) {
  ReplyBuilder header = Written();
  // The commas and the !spain are inside a quoted name. If SetTo split the text at each comma,
  // !spain would become an entry of its own and the reply would go to the whole list.
  const Texts dora{"\"Dora, !spain, x\" <dora@example.org>"};
  EXPECT_TRUE(header.SetTo(dora));
  EXPECT_EQ(header.list_to, Texts());
  EXPECT_EQ(header.to, dora);
}

// The other domain exists only in this household.
TEST_F(StoreOutgoingTest, MessageIdsNameTheDomainThatOthersKnow) {
  ReplyBuilder header = Written();
  header.to = {"dora@example.org"};
  EXPECT_TRUE(Store(header).message_id.ends_with("@example.com>"));
}

TEST_F(StoreOutgoingTest, MailGoesToTheHouseholdsLists) {
  ReplyBuilder header = Written();
  // Unquoted, the same !spain is a list: SetTo moves it to list_to and leaves Ben's address among
  // the ordinary recipients.
  EXPECT_TRUE(header.SetTo({"ben@home.local, !spain"}));
  EXPECT_EQ(header.list_to, Texts{"!spain"});
  const StoredOutgoing stored = Store(header);
  EXPECT_EQ(stored.groups, Texts{"!spain"});
  // One copy is the writer's and one is Ben's. The list adds no copy; its readers find the letter
  // as an article in the group.
  EXPECT_EQ(Copies(stored.message), (Texts{"filed 1 1", "filed 2 box2 64"}));
  NewsGroup group;
  ASSERT_EQ(home.news.FindGroup("!spain", group), Found::kFound);
  EXPECT_EQ(ArticlesIn("!spain"), 1u);

  // Taken back before it was sent, it leaves the list, unless something else fails.
  std::vector<std::uint32_t> changed;
  mail.on_groups_changed = [&](const std::vector<std::uint32_t>& groups) { changed = groups; };
  const auto move = [&](Tray from, Tray to) { return mail.MoveItem({stored.message, 1, from, 1}, {to}); };
  ASSERT_EQ(move(Tray::kFiled, Tray::kOutTray), OfflineMailBase::MoveResult::kMoved);
  {
    // This transaction ends with its block and is never committed, so the move to the waste basket
    // is undone, and with it the removal from the list. The count stays at 1 and the letter is in
    // the out tray again, which lets the same move be repeated below.
    const core::FileTransaction undone = BeginStoring(home.installation);
    ASSERT_EQ(move(Tray::kOutTray, Tray::kWasteBasket), OfflineMailBase::MoveResult::kMoved);
  }
  EXPECT_EQ(ArticlesIn("!spain"), 1u);
  // Here the outer transaction names the mail base alone, without the news files. The article must
  // still be gone from the group, and the listener told of it, once Commit has succeeded.
  core::FileTransaction several({&home.mail.base});  // as for a selection
  ASSERT_EQ(move(Tray::kOutTray, Tray::kWasteBasket), OfflineMailBase::MoveResult::kMoved);
  ASSERT_TRUE(several.Commit());
  EXPECT_EQ(changed, std::vector{group.number});
  EXPECT_EQ(ArticlesIn("!spain"), 0u);

  // Once the list is gone, nothing is stored.
  ASSERT_TRUE(home.mail.base.ReplaceRules(RuleSink::kMailingLists, 0, {}));
  // The header still names !spain. Ben could be served, but one unknown list refuses the whole
  // letter, and the spool still holds only the message from the first Store. The rules in
  // home.rules aren't refreshed here, so StoreOutgoing has to notice the change by itself.
  EXPECT_FALSE(StoreOutgoing(home.installation, {.header = header, .body = body}));
  EXPECT_EQ(home.mail.spool.CountMessages(), 1u);
}

TEST_F(StoreOutgoingTest, WhatIsSentOnGoesOnlyToWhomeverItsSenderNames) {
  struct Case {
    // Points to the header field that gets the entry, so that one loop covers lists, blind and
    // open recipients.
    Texts ReplyBuilder::*field;
    std::string entry;
    Texts sent_to, copies;
  };
  // A list alone gives no recipient to send to and only the writer's copy. Eve is a recipient
  // without a copy here, while Cleo is both a recipient and the owner of a copy, as she belongs to
  // the household.
  for (const Case& test :
       {Case{&ReplyBuilder::list_to, "!spain", {}, {"filed 1 1"}},
        {&ReplyBuilder::bcc, "eve@example.net", {"eve@example.net"}, {"filed 1 1"}},
        {&ReplyBuilder::to, "cleo@home.local", {"cleo@home.local"}, {"filed 1 1", "filed 3 box3 64"}}}) {
    ReplyBuilder header = SentOn();
    header.*test.field = {test.entry};
    const StoredOutgoing stored = Store(header);
    Texts sent_to;
    const OfflineMailBase::Recipients recipients = mail.GetRecipients(stored.message, 1).value();
    for (const OfflineMailBase::Recipient& recipient : recipients) sent_to.push_back(recipient.address.second);
    EXPECT_EQ(sent_to, test.sent_to);
    EXPECT_EQ(Copies(stored.message), test.copies);
  }
  EXPECT_EQ(ArticlesIn("!spain"), 1u);
  EXPECT_EQ(ArticlesIn("!cooks"), 0u);
}

TEST_F(StoreOutgoingTest, WhatIsSentOnReachesAListThatHadTheLetterBefore) {
  std::vector<StoredOutgoing> stored;
  // Both rounds load the same letter with the same Message-ID. The count must still rise from 1 to
  // 2, so the second one may not be dropped as a duplicate.
  for (const unsigned count : {1u, 2u}) {
    ReplyBuilder header = SentOn();
    header.list_to = {"!spain"};
    stored.push_back(Store(header));
    EXPECT_EQ(ArticlesIn("!spain"), count);
  }
  // It stays there as long as a new letter, however old it is.
  NewsGroup group;
  ASSERT_EQ(home.news.FindGroup("!spain", group), Found::kFound);
  EXPECT_EQ(home.groups.Acquire(group.number).value()->FindExpired(group.keep_period), 0u);

  const auto move = [&](Tray from, Tray to) { return mail.MoveItem({stored[1].message, 1, from, 1}, {to}); };
  // Going to the out tray and back to the filed items takes the second letter back, which removes
  // its own article only: 2 becomes 1. The first letter's article then goes by its id, and 1
  // becomes 0.
  ASSERT_EQ(move(Tray::kFiled, Tray::kOutTray), OfflineMailBase::MoveResult::kMoved);
  ASSERT_EQ(move(Tray::kOutTray, Tray::kFiled), OfflineMailBase::MoveResult::kMoved);
  EXPECT_EQ(ArticlesIn("!spain"), 1u);
  EXPECT_EQ(UnfileFromGroups(home.installation, stored[0].message_id), std::vector{group.number});
  EXPECT_EQ(ArticlesIn("!spain"), 0u);
}

TEST_F(StoreOutgoingTest, ArticlesGoToModeratorsAndLists) {
  ASSERT_TRUE(home.news.StoreGroup({.name = "comp.misc", .flags = NewsGroup::kModerated}));
  ReplyBuilder article = Written(true);
  article.newsgroups = "comp.misc";
  StoredOutgoing stored = Store(article);
  EXPECT_EQ(stored.groups, Texts{"comp.misc"});
  // A moderated group's article is addressed to its moderator, with the dot of the group's name
  // turned into a hyphen: comp.misc becomes comp-misc.
  EXPECT_EQ(People(stored.message)[0], "To: comp-misc@moderators.example.com");

  ASSERT_TRUE(home.groups.AddMailingList("!spain"));
  ReplyBuilder to_list = Written(true);
  to_list.newsgroups = "!spain";
  stored = Store(to_list);
  // Recipient 0 says that there is no copy to send. The message number then belongs to the news
  // spool, where the text is read back.
  EXPECT_EQ(stored.recipient, 0);
  EXPECT_NE(stored.message, 0u);
  EXPECT_EQ(Lines(home.news_spool.ReadMessage(stored.message)->lines).back(), "Hello");

  ReplyBuilder cancel(home.installation, rights, true);
  ASSERT_TRUE(cancel.BuildCancel({.full_name = "Ann", .email_name = "ann", .domain = "example.com"},
                                 Lines(home.news_spool.ReadMessage(stored.message)->lines)));
  // Storing the cancel message is enough to withdraw its target. The article's record can still be
  // found by id, now with the withdrawn flag.
  Store(cancel);
  EXPECT_TRUE(home.news.FindByMessageId(stored.message_id)->flags & kArticleWithdrawn);

  // Nobody would ever see it.
  to_list.newsgroups = "!nowhere";
  EXPECT_FALSE(StoreOutgoing(home.installation, {.header = to_list, .body = body}));
  const unsigned before = ArticlesIn("!spain");
  // An abandoned article is kept for its writer only. An unknown list, refused just above, is
  // therefore no obstacle, and a known one gains no article.
  for (const char* list : {"!nowhere", "!spain"}) {
    to_list.newsgroups = list;
    const auto abandoned = StoreOutgoing(home.installation, {.header = to_list, .body = body, .is_abandoned = true});
    ASSERT_TRUE(abandoned) << list;
    EXPECT_EQ(Copies(abandoned->message), Texts{"filed 1 1"});
    EXPECT_EQ(ArticlesIn("!spain"), before);
  }
}

TEST_F(StoreOutgoingTest, SectionsAreJoinedForEachUserHere) {
  for (const char* part : {" [1/2]", " [2/2]"}) {
    ReplyBuilder header = Written();
    header.subject += part;
    header.to = {"ben@home.local", "cleo@home.local"};
    // Each section is stored and put into the out tray on its own, addressed to both Ben and Cleo.
    const auto stored = StoreOutgoing(home.installation, {.header = header, .body = body, .is_part = true});
    ASSERT_TRUE(stored && mail.MoveItem({stored->message, 1, Tray::kFiled, 1}, {Tray::kOutTray}) ==
                              OfflineMailBase::MoveResult::kMoved);
  }
  MailIntake intake(home.installation);
  // Processing the tray reports the set of sections, and JoinFragments makes one message of it.
  // Seats 2 and 3 must each end with a single item, not with one for each section.
  ASSERT_TRUE(home.mail.base.ProcessOutTray(true, [&](std::uint32_t set) { EXPECT_TRUE(intake.JoinFragments(set)); }));
  for (const std::uint16_t seat : {2, 3}) EXPECT_EQ(home.mail.base.GetSeatBoxes(seat)->front().items, 1u) << seat;
}

TEST_F(StoreOutgoingTest, EachPartHasItsOwnId) {
  ReplyBuilder header = Written();
  header.to = {"dora@example.org"};
  // The second call gets a header that already carries the id from the first. StoreOutgoing has to
  // replace it, or both parts would share one id.
  const StoredOutgoing first = Store(header), second = Store(header);
  EXPECT_NE(Item(first.message).GetMessageId(), Item(second.message).GetMessageId());
}

}  // namespace
}  // namespace items
