/*
 * Runs Posting, FileOriginal and MimeRecipients against a test store with scripted answers. Post
 * works on a copy of the header and then moves the first line of each alert shown into asked, so
 * that a test can check both the result and the questions. Waiting and Stored count what has
 * reached the out tray and the whole store, which shows whether a stopped posting left anything
 * behind.
 */
#include "mailapp/windows/writers/posting.h"

#include <gmock/gmock.h>

#include "items/testing/items_fixture.h"
#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/testing/sample_text.h"
#include "mailapp/windows/writers/mime_recipients.h"
#include "mailapp/windows/writers/original_message.h"
#include "mailapp/windows/writers/signature.h"
#include "store/news/news_group.h"

namespace mailapp {
namespace {

using message::ReadPurpose;
using store::Tray;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// One that Ben wrote.
class Section : public SampleObject {
 public:
  using SampleObject::SampleObject;
  // A reposted section brings these lines as its header, so Ben's name has to be found here even
  // if the writer's own header is Ann's.
  message::TextBlocks StoredMessage() override {
    message::TextBlocks text;
    for (const char* line : {"From: Ben <ben@example.com>", "Resent-From: list@example.net", "", "Hello"})
      text.Append(line);
    return text;
  }
};

class PostingTest : public items::ItemsFixture {
 protected:
  void SetUp() override {
    ItemsFixture::SetUp();
    // There is a single recipient to begin with, so one more address is enough to make
    // NameRecipients list them.
    header.NewMessage({.full_name = "Ann", .email_name = "ann", .domain = "example.com"}, "dora@example.org", "Plans");
  }

  bool Post(Posting::Options options, std::deque<core::Answer> answers = {}) {
    prompts.answers = std::move(answers);
    // Posting changes the subject and other fields. The copy lets a test post several times from
    // the same header.
    items::ReplyBuilder copy = header;
    // Posting expects a header that has been parsed, and its author checks read the parsed fields.
    copy.parsed.ParseHeaders(copy.WriteHeaderLines({}));  // Only what the user wrote.
    const bool is_done = Posting(mail, text, copy, std::move(options)).Run();
    TakeQuestions();
    return is_done;
  }
  void TakeQuestions() {
    asked.clear();
    // The exchange empties the list of alerts, so asked holds only those since the last call.
    for (const core::Alert& alert : std::exchange(prompts.shown, {})) asked.push_back(alert.lines.front());
  }
  void WriteLongText() {
    // These are 2500 lines of 60 characters, 150,000 in all, enough for three sections when it is
    // posted.
    for (int line = 0; line < 2500; ++line) text.InsertLine(std::string(60, 'x'));
  }
  unsigned Waiting() { return mail.CountOutTray(1).value(); }
  unsigned Stored() { return home.mail.spool.CountMessages().value(); }

  DocumentText text;
  items::ReplyBuilder header{home.installation, rights, false};
  Texts asked;
};

TEST_F(PostingTest, AsksOnceAboutADoubtfulText) {
  // The text is empty and unchanged at once, but only the first doubt may be raised.
  EXPECT_FALSE(Post({.checks_nothing_added = true}, {core::kNo}));
  EXPECT_THAT(asked, ElementsAre(HasSubstr("This message contains no text at all.")));
  ReplaceSignature(text, Texts{"-- ", "Ann"});
  EXPECT_FALSE(Post({}, {core::kNo}));
  EXPECT_THAT(asked, ElementsAre(HasSubstr("only of a signature")));
  // The line has to stand before the signature, or the text would still consist of nothing else.
  text.Seek(0);
  text.InsertLine("Quoted");
  EXPECT_EQ(Stored(), 0u);
  header.SetCc({"ben@example.org"});
  // One yes must do for both the doubt and the posting. The second recipient has to appear in that
  // one question.
  EXPECT_TRUE(Post({.checks_nothing_added = true}, {core::kYes}));
  EXPECT_THAT(asked, ElementsAre(AllOf(HasSubstr("You have not added anything"), HasSubstr("ben@example.org"))));
  EXPECT_EQ(Waiting(), 1u);
}

TEST_F(PostingTest, NobodyWritesUnderAnotherUsersName) {
  text.InsertLine("Hello");
  const std::string own = header.from;
  // The first three are spellings of Ben's names, with other capitals, with the local domain, and
  // with quotes and a backslash. They must all be recognized.
  for (const auto& [from, is_posted] :
       std::initializer_list<std::pair<std::string, bool>>{{"Ben <BEN@example.com>", false},
                                                           {"ben@home.local", false},
                                                           {"Ben <\"b\\en\"@example.com>", false},
                                                           {"both@example.com", true},
                                                           {"ann@work.example", true},
                                                           {own, true}}) {
    header.from = from;
    EXPECT_EQ(Post({.action = PostAction::kPostUnasked}), is_posted) << from;
    // Nothing else is asked with kPostUnasked, so an alert can only be the objection.
    EXPECT_EQ(asked.size(), is_posted ? 0u : 1u) << from;
  }

  for (const char* name : {"Sender", "Resent-From", "Resent-Sender", "Return-Path"}) {
    // The From field is Ann's own again after the loop above, so each refusal is due to this one
    // line.
    header.others = {std::string(name) + ": <ben@example.com>"};
    EXPECT_FALSE(Post({.action = PostAction::kPostUnasked})) << name;
  }
  // An empty return path names nobody and must not be taken for a foreign name.
  header.others = {"Return-Path: <>"};
  EXPECT_TRUE(Post({.action = PostAction::kPostUnasked}));
  header.others.clear();

  // Who sends a letter on is named like an author. Ben stays its author, but not if anybody may have written it.
  text.InsertObject(std::make_unique<Section>(ObjectType::kFile));
  const std::string by_ben = "From: Ben <ben@example.com>",
                    imported = "Received: by example.com with IMPORT ; Mon, 14 Dec 1998 10:00:00 +0100";
  using enum ReadPurpose;
  // The first two rows differ only in the import mark, which makes Ben's name count. The third
  // fails by its sender, the fourth because editing isn't resending. The last has no forwarded
  // header and is stopped by the header within the section.
  for (const auto& [type, from, forwarded, is_posted] :
       std::initializer_list<std::tuple<ReadPurpose, std::string, Texts, bool>>{
           {kForwardingUnchanged, own, {by_ben}, true},
           {kForwardingUnchanged, own, {by_ben, imported}, false},
           {kForwardingUnchanged, "ben@example.com", {"From: dora@example.org"}, false},
           {kEditing, own, {by_ben}, false},
           {kReposting, own, {}, false}}) {
    header.from = from;
    header.forward_header = forwarded;
    EXPECT_EQ(Post({.action = PostAction::kPostUnasked, .type = type}), is_posted) << int(type) << from;
    EXPECT_EQ(asked.size(), is_posted ? 0u : 1u);
    EXPECT_THAT(asked, testing::Each(HasSubstr("which belongs to somebody else here")));
  }
}

TEST_F(PostingTest, NumbersTheSections) {
  WriteLongText();
  ASSERT_TRUE(Post({.action = PostAction::kPostUnasked}, {core::kFirstOwn}));
  ASSERT_EQ(Waiting(), 3u);
  store::TrayKey key(Tray::kOutTray, 1);
  Texts subjects;
  while (key.Next(mail.base(), store::TrayOrder::kArrival) == store::Found::kFound)
    subjects.push_back(Item(key.message()).GetSubject().value());
  // The complete subjects are compared, so a counter added to an already counted subject would
  // show up.
  EXPECT_THAT(subjects, testing::UnorderedElementsAre("Plans [1/3]", "Plans [2/3]", "Plans [3/3]"));
}

TEST_F(PostingTest, LeavesNothingBehindWhenItStops) {
  WriteLongText();
  header.SetCc({"ben@home.local, !spain"});
  EXPECT_FALSE(Post({}, {core::kFirstOwn, core::kNo}));
  // The group in the Cc field isn't among the two people counted.
  EXPECT_EQ(asked.back(), "Are you sure you want to post?\n\nTo (2): dora@example.org, ben@home.local");
  // The missing copy makes BuildSections fail, so the warning comes before the last question could
  // be asked.
  EXPECT_FALSE(Post({.write_stored_copy = [] { return std::nullopt; }}, {core::kSecondOwn}));
  EXPECT_EQ(asked.back(), "Failed to post.\n\nPosting abandoned");
  // Cancel is pressed at every point in turn, until the posting is faster.
  for (int patience = 0; patience < 10'000; patience += 1 + patience / 2) {
    // Looks at what the previous turn left behind, since it runs before the next attempt.
    EXPECT_EQ(Stored(), 0u) << patience;
    store::NewsGroup list;
    // The group may not exist yet. If it does, it must not contain an article of a cancelled
    // posting.
    if (home.news.FindGroup("!spain", list) == store::Found::kFound) {
      EXPECT_EQ(home.groups.Acquire(list.number).value()->CountArticles(), 0u) << patience;
    }
    // The values run 0, 1, 2, 4, 7, 11, 17 and so on: early points are tried closely, later ones
    // in growing steps.
    prompts.cancel_after = patience;
    if (Post({.action = PostAction::kPostUnasked}, {core::kFirstOwn})) break;
  }
  // Also shows that the loop ended with a successful posting and didn't merely run out of turns.
  EXPECT_GE(Waiting(), 3u);
}

TEST_F(PostingTest, NobodySeesAMessageBeforeTheLastYes) {
  header.SetCc({"!spain"});
  text.InsertLine("Hello");
  message::TextBlocks draft;
  draft.Append("Hello");
  // The draft counts as a stored message, so the store holds one before anything is posted.
  const std::uint32_t saved = mail.StoreSeatText(0, draft).value();
  struct : core::ScriptedPrompts {
    core::Answer Show(const core::Alert&) override {
      // The count has to be taken while the question is up, because the message is in the store
      // once Run returns.
      stored_then = count();
      return core::kYes;
    }
    std::function<unsigned()> count;
    unsigned stored_then = 0;
  } question;
  question.count = [&] { return Stored(); };
  EXPECT_TRUE(Post({.saved_record = saved}));
  EXPECT_EQ(question.stored_then, 1u);  // the draft
  EXPECT_EQ(Waiting(), 1u);
  // No draft is left: it was dropped together with the posting.
  EXPECT_EQ(mail.NextSeatText(0), 0u);
}

TEST_F(PostingTest, PostsForWhoeverHasLeftTheWorkgroupOfTheLetter) {
  text.InsertLine("Hello");
  for (const PostAction action : {PostAction::kPostUnasked, PostAction::kAbandon})
    EXPECT_TRUE(Post({.action = action, .owner = store::kFirstWorkgroup, .access = items::MessageItem::kPrivate}));
  // The posted message waits in the out tray and the abandoned one lies in the waste basket, one
  // each.
  EXPECT_EQ(Waiting(), 1u);
  EXPECT_EQ(mail.CountWasteBasket(1), 1u);
  ASSERT_TRUE(mail.base().ProcessOutTray(true, [](std::uint32_t) {}));
}

TEST_F(PostingTest, AbandonsWithoutAQuestion) {
  // A missing recipient, a character outside ASCII and a great length come together here, and none
  // of them may lead to a question.
  header.to.clear();
  text.InsertLine("Caf\xE9");
  WriteLongText();
  EXPECT_TRUE(Post({.action = PostAction::kAbandon}));
  EXPECT_THAT(asked, IsEmpty());
  EXPECT_EQ(Waiting(), 0u);
  // The long text stays in one piece when it is abandoned, though posting it makes three sections.
  EXPECT_EQ(mail.CountWasteBasket(1), 1u);
}

TEST_F(PostingTest, OffersToFileTheOriginal) {
  // lies_in is where the message really is, known_as what the writer remembers. Without a question
  // text no alert may appear at all.
  struct Case {
    ReadPurpose type;
    Tray lies_in;
    std::optional<Tray> known_as;
    core::Answer answer;
    const char* question;
    Tray ends_in;
  };
  using enum Tray;
  for (const Case& test : {
           Case{ReadPurpose::kQuoting, kInTray, kInTray, core::kFirstOwn, "is in an in-tray", kTag},
           {ReadPurpose::kQuoting, kPending, kPending, core::kSecondOwn, "is in a pending-tray", kPending},
           {ReadPurpose::kForwarding, kInTray, kInTray, core::kThirdOwn, "forwarded successfully", kWasteBasket},
           {ReadPurpose::kQuoting, kWasteBasket, kWasteBasket, core::kYes, "the waste-basket", kTag},
           {ReadPurpose::kQuoting, kTag, kAll, core::kYes, nullptr, kTag},
           {ReadPurpose::kForwarding, kTag, kAll, core::kYes, "from a mail list", kWasteBasket},
           {ReadPurpose::kQuoting, kPending, kInTray, core::kFirstOwn, nullptr, kPending},  // It has been moved.
           {ReadPurpose::kQuoting, kInTray, std::nullopt, core::kFirstOwn, nullptr, kInTray},
           {ReadPurpose::kEditing, kTag, kOutTray, core::kSecondOwn, "reposted successfully", kWasteBasket},
           {ReadPurpose::kEditing, kWasteBasket, kOutTray, core::kFirstOwn, nullptr, kWasteBasket},
       }) {
    const std::uint32_t message = Receive({"From: dora@example.org"}, {"<ann@example.com>"});
    // Received mail starts in the in-tray, so only the other places need a move first. A box is
    // given just for the pending-tray.
    if (test.lies_in != kInTray) {
      ASSERT_EQ(
          mail.MoveItem({message, 1, kInTray, 1, BoxOf(1)}, {test.lies_in, test.lies_in == kPending ? BoxOf(1) : 0}),
          store::MailBase::MoveResult::kMoved);
    }
    prompts.answers = {test.answer};
    FileOriginal(mail, {test.known_as, {message}, 1}, test.type);
    TakeQuestions();
    if (test.question)
      EXPECT_THAT(asked, ElementsAre(HasSubstr(test.question)));
    else
      EXPECT_THAT(asked, IsEmpty());
    // The final tray is checked even where no question was expected, so a silent move would be
    // noticed.
    EXPECT_EQ(Item(message).tray(), test.ends_in) << testing::PrintToString(asked);
  }
}

TEST_F(PostingTest, AsksAboutRecipientsWhoMayLackMime) {
  // Names outside the three listed ones, such as "Known" and "stranger", count as not listed.
  const auto look_up = [](const message::NamedAddress& person) {
    return person.address == "reads"       ? MimeKnowledge::kReadsMime
           : person.address == "refuses"   ? MimeKnowledge::kNoMime
           : person.address == "undecided" ? MimeKnowledge::kUndecided
                                           : MimeKnowledge::kNotListed;
  };
  struct Case {
    Texts to;
    bool all_read, asks;
    Texts recorded;
  };
  for (const Case& test : {Case{{"reads"}, true, false, {}},
                           {{"reads", "Known"}, true, false, {"Known"}},
                           {{"refuses"}, false, true, {}},
                           {{"undecided", "stranger"}, false, false, {}},
                           {{"stranger", "refuses", "Known"}, false, true, {"Known"}}}) {
    message::Correspondence people;
    for (const std::string& address : test.to) people.to.push_back({"", address});
    // The list has "known" in small letters, yet "Known" must match it and be recorded as it was
    // typed. "refuses" is in the list too, but what look_up says about it comes first.
    const MimeRecipients recipients(people, Texts{"known", "refuses"}, look_up);
    EXPECT_EQ(recipients.AllReadMime(), test.all_read) << test.to.back();
    Texts recorded;
    prompts.answers = {core::kYes};
    EXPECT_TRUE(recipients.Confirm([&](const message::NamedAddress& person) {
      recorded.push_back(person.address);
      return true;
    }));
    TakeQuestions();
    // However many recipients there are, at most one question is asked.
    EXPECT_EQ(asked.size(), std::size_t{test.asks});
    // A stranger keeps AllReadMime from being true, but is never named to the user.
    for (const std::string& question : asked) EXPECT_THAT(question, testing::Not(HasSubstr("stranger")));
    EXPECT_EQ(recorded, test.recorded);
  }
}

}  // namespace
}  // namespace mailapp
