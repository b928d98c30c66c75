/*
 * Runs ReplyBuilder against the fixture's home with scripted prompts, from the choice of
 * recipients for a reply to the checks just before posting. A test hands header lines or field
 * values to a builder, queues answers in prompts.answers where a question is expected, and
 * compares the builder's fields and the alerts left in prompts.shown. The prompts are shared by
 * all cases of a test, so loops that raise alerts empty the list before their next case. The
 * builder is made anew for each case, since it keeps what it was given.
 */
#include "items/reply_builder.h"

#include "core/kit/message_id.h"
#include "items/testing/items_fixture.h"

namespace items {
namespace {

class ReplyBuilderTest : public ItemsFixture {
 protected:
  const SenderIdentity ann{.full_name = "Ann",
                           .email_name = "ann",
                           .domain = "example.com",
                           .organization = "Home",
                           .notification_to = "ann@example.com"};

  // Takes the fixture's rights as they are at the call, so a test that changes them with SignOn
  // does that first.
  ReplyBuilder Builder(bool is_news = false) { return {home.installation, rights, is_news}; }
  // Hands out the titles in the order shown and empties the list, so that the next case starts
  // from nothing. Whoever needs the lines of an alert must read prompts.shown before calling this.
  Texts Shown() {
    Texts titles;
    for (const Alert& alert : prompts.shown) titles.push_back(alert.title);
    prompts.shown.clear();
    return titles;
  }
};

TEST_F(ReplyBuilderTest, ChoosesWhoGetsAReply) {
  struct Case {
    const char* what;
    Texts source;
    ReplyBuilder::ReplySources from;
    std::deque<Answer> answers;
    Texts to, cc, asked;
  };
  const std::string dora = "From: dora@example.org";
  // For group mail the first button answers the author alone, and the second also puts the others
  // into cc. In "group reply", Reply-To takes the place of From, Ann's own address drops out, and
  // the two spellings of Eve's address leave one entry. An unknown name at home.local doesn't make
  // it group mail, so nothing is asked.
  for (const Case& test : {
           Case{"alone", {dora, "To: ann@example.com"}, {}, {}, {"dora@example.org"}, {}, {}},
           {"a name that the screen can't show",
            {"From: =?utf-8?q?=E6=97=A5?= <dora@example.org>"},
            {},
            {},
            {"dora@example.org"},
            {},
            {}},
           {"group, simple reply",
            {dora, "To: ann@example.com, Eve <eve@example.net>"},
            {},
            {kFirstOwn},
            {"dora@example.org"},
            {},
            {"Reply to group mail"}},
           {"group reply",
            {dora, "Reply-To: dora@home.example.org", "To: ann@example.com",
             "Cc: Eve <eve@example.net>, EVE@example.net"},
            {},
            {kSecondOwn},
            {"dora@home.example.org"},
            {"Eve <eve@example.net>"},
            {"Reply to group mail"}},
           {"unknown local names", {dora, "To: nobody@home.local"}, {}, {}, {"dora@example.org"}, {}, {}},
           {"sent on by Eve",
            {"Resent-From: eve@example.net", "Resent-To: ann@example.com", dora, "To: x@example.org, y@example.org"},
            {},
            {kSecondOwn},
            {"eve@example.net"},
            {"x@example.org", "y@example.org"},
            {"Reply to forwarded group mail"}},
           {"sent on by Eve to hidden recipients",
            {"Resent-From: eve@example.net", "Resent-Bcc:", dora, "To: x@example.org"},
            {},
            {},
            {"eve@example.net"},
            {},
            {}},
           {"passed on by another mailbox of the user",
            {"Resent-From: ann@work.example", dora, "To: ann@work.example"},
            {},
            {kFirstOwn},
            {"dora@example.org"},
            {},
            {"Reply"}},
           {"forwarders",
            {dora, "To: x@example.org"},
            {.forwarders = {{"Eve", "eve@example.net"}}},
            {kYes, kYes},
            {"dora@example.org"},
            {"Eve <eve@example.net>", "x@example.org"},
            {"Reply to forwarded message", "Reply to forwarded group mail"}},
           {"enclosure",
            {dora, "To: ann@example.com"},
            {.enclosed = {{"", "x@example.org"}}},
            {kSecondOwn},
            {"dora@example.org"},
            {"x@example.org"},
            {"Reply to entire message"}},
           {"private reply on a list",
            {dora, "Reply-To: cooks@example.org", "To: cooks@example.org"},
            {.list_address = "cooks@example.org"},
            {},
            {"dora@example.org"},
            {},
            {}},
           {"to the list",
            {dora, "To: cooks@example.org"},
            {.list_address = "cooks@example.org", .to_list = true},
            {},
            {"cooks@example.org"},
            {},
            {}},
       }) {
    ReplyBuilder reply = Builder();
    // Assigned and not appended, so that an answer left unused by one case can't reach the next.
    prompts.answers = test.answers;
    EXPECT_TRUE(reply.BuildReply(ann, test.source, test.from)) << test.what;
    EXPECT_EQ(reply.to, test.to) << test.what;
    EXPECT_EQ(reply.cc, test.cc) << test.what;
    EXPECT_EQ(Shown(), test.asked) << test.what;
  }
  ReplyBuilder reply = Builder();
  // The last case left an empty queue, so this question gets no answer and BuildReply returns
  // false.
  EXPECT_FALSE(reply.BuildReply(ann, {dora, "To: ann@example.com, x@example.org"}, {}));  // cancelled
  // This has to be an ASSERT, because the next lines index the alert, which must not happen on an
  // empty list.
  ASSERT_EQ(prompts.shown.size(), 1u);
  // To names two people, but Ann herself isn't counted, which leaves one.
  EXPECT_EQ(prompts.shown[0].lines[0], "This message was sent to one other person.");
  EXPECT_EQ(prompts.shown[0].lines[5], "Cc: x@example.org");
  prompts.shown.clear();
}

TEST_F(ReplyBuilderTest, KeepsTheThread) {
  for (const auto& [in_reply_to, references] : {std::pair{"<b@x.org>", " <a@x.org> <b@x.org> <c@x.org>"},
                                                {"<z@x.org>", " <a@x.org> <b@x.org> <z@x.org> <c@x.org>"}}) {
    ReplyBuilder reply = Builder();
    ASSERT_TRUE(reply.BuildReply(ann,
                                 {"Subject: Re: RE: Plans", "From: dora@example.org", "References: <a@x.org> <b@x.org>",
                                  std::string("In-Reply-To: ") + in_reply_to, "Message-ID: <c@x.org>"},
                                 {}));
    EXPECT_EQ(reply.references, references);
    // The reply answers the message itself, so its Message-ID counts here and not the In-Reply-To
    // that it carried.
    EXPECT_EQ(reply.in_reply_to, "<c@x.org>");
    EXPECT_EQ(reply.subject, "Re: Plans");
  }
}

TEST_F(ReplyBuilderTest, FollowsUpWhereTheAuthorWants) {
  // A group in Followup-To replaces those of the article, so "misc.talk, !ann" gives misc.talk;
  // the entry with the exclamation mark is not taken as a group. Neither "!ann" nor "poster"
  // leaves a group, and the article's own Newsgroups are used, joined without the space.
  for (const auto& [line, groups] : {std::pair{"Followup-To: misc.talk, !ann", "misc.talk"},
                                     {"Followup-To: !ann", "misc.a,misc.b"},
                                     {"Followup-To: poster", "misc.a,misc.b"}}) {
    ReplyBuilder article = Builder(true);
    article.BuildFollowup(ann, {"From: dora@example.org", "Newsgroups: misc.a, misc.b", line, "Distribution: uk"});
    EXPECT_EQ(article.newsgroups, groups);
    EXPECT_EQ(article.others, Texts{"Distribution: uk"});
    EXPECT_EQ(article.path, "example.com!ann");
  }
}

// Such a letter has two ids, its author's and the one it got when it was sent on. The follow-up
// refers to both, the author's first, while the cancel order names the one from Resent-Message-ID.
TEST_F(ReplyBuilderTest, TakesALetterThatWasSentOnToAListForTheOneThere) {
  const std::string id = NewMessageId(1, "example.com");
  const Texts lines{"X-Mailing-Lists: !family", "Resent-Message-ID: " + id, "From: gran@example.net",
                    "Message-ID: <1@example.net>"};
  ReplyBuilder answer = Builder(true), cancel = Builder(true);
  answer.BuildFollowup(ann, lines);
  EXPECT_EQ(answer.references, " <1@example.net> " + id);
  EXPECT_TRUE(cancel.BuildCancel(ann, lines));
  EXPECT_EQ(cancel.others, Texts{"Control: cancel " + id});
}

TEST_F(ReplyBuilderTest, CancelsOwnArticlesOnly) {
  // The first number is the seat that goes into the id, while seat 2 is signed on each time. Seat
  // 2 may therefore cancel its own article without further rights, is refused for that of seat 1,
  // and gets through for the same seat with kAdministrateNewsgroups.
  for (const auto& [author, granted, allowed] :
       {std::tuple{2, 0u, true}, {1, 0u, false}, {1, unsigned{kAdministrateNewsgroups}, true}}) {
    SignOn(2, granted);
    const std::string id = NewMessageId(author, "home.local");
    ReplyBuilder cancel = Builder(true);
    EXPECT_EQ(cancel.BuildCancel(ann, {"From: x@home.local", "Newsgroups: misc.a", "Message-ID: " + id}), allowed);
    // A refusal must leave no Control line behind.
    EXPECT_EQ(cancel.others, allowed ? Texts{"Control: cancel " + id} : Texts());
  }
  // The right granted in the last case still holds here, and even so this id, which didn't come
  // from NewMessageId, is refused.
  EXPECT_FALSE(Builder(true).BuildCancel(ann, {"Message-ID: <x@example.org>"}));
}

TEST_F(ReplyBuilderTest, SendsOnAndEditsAgain) {
  const Texts received{"From: Dora <dora@example.org>",    "To: ann@example.com",     "Bcc: secret@example.org",
                       "Subject: =?iso-8859-1?Q?Caf=E9?=", "Content-Type: text/html", "X-Own: kept"};
  Texts delivered = received;
  // Goes to the front so that delivered.front() is the line to search for further down.
  delivered.insert(delivered.begin(), "Return-Path: <dora@example.org>");
  ReplyBuilder resent = Builder();
  EXPECT_FALSE(resent.LoadForResend(ann, delivered));
  resent.to = {"eve@example.net"};
  const Texts lines = resent.WriteHeaderLines({.resend = true});
  // Eve must not learn of a hidden recipient of the first journey.
  EXPECT_EQ(std::ranges::count(lines, "Bcc: secret@example.org"), 0);
  // Whoever sends it on hears of its failure.
  EXPECT_EQ(std::ranges::count(lines, delivered.front()), 0);

  // What was stored is opened again, and written as it was.
  ReplyBuilder again = Builder();
  // The written lines must lead back to the same fields: Eve in to, Ann as the sender, and the
  // encoded subject as plain text with the single byte E9.
  again.LoadForEditing(lines);
  EXPECT_EQ(again.to, Texts{"eve@example.net"});
  EXPECT_EQ(again.from, "Ann <ann@example.com>");
  EXPECT_EQ(again.subject, "Caf\xE9");
  EXPECT_EQ(again.forward_header, resent.forward_header);

  ReplyBuilder plain = Builder();
  // Here the Bcc is kept, unlike when sending on. Lines with a field of their own are taken out,
  // so X-Own is all that remains in others, and Content-Type ends up in content.
  plain.LoadForEditing(received);
  EXPECT_EQ(plain.others, Texts{"X-Own: kept"});
  EXPECT_EQ(plain.bcc, Texts{"secret@example.org"});
  EXPECT_EQ(plain.content.subtype, "html");
  plain.to = {"new@example.org"};
  plain.others.clear();
  // The cleared others come back from the lines, but the changed recipient stays.
  plain.Reload(ann, received, false);
  EXPECT_EQ(plain.to, Texts{"new@example.org"});
  EXPECT_EQ(plain.others, Texts{"X-Own: kept"});
}

TEST_F(ReplyBuilderTest, ChecksNewsgroups) {
  // new.b and x.1 to x.5 are left out on purpose, to be the unknown groups below.
  ASSERT_TRUE(home.news.StoreGroup({.name = "mod.a", .flags = NewsGroup::kModerated, .servers = 1}) &&
              home.news.StoreGroup({.name = "mod.b", .flags = NewsGroup::kModerated, .servers = 1}) &&
              home.news.StoreGroup({.name = "free.a", .servers = 1}));
  struct Case {
    const char *groups, *initial, *approved, *asked;  // the question's first line
  };
  // An unknown group that is also in initial_newsgroups passes beside a known one, but new.b on
  // its own is still asked about. Mixing moderated and free groups raises a question; two
  // moderated ones with an Approved line raise none.
  for (const Case& test : {Case{"free.a", "", "", ""},
                           {"mod.a", "", "", ""},
                           {"free.a,new.b", "", "", "Unknown newsgroup"},
                           {"free.a,new.b", "new.b", "", ""},
                           {"new.b", "new.b", "", "Unknown newsgroup"},
                           {"x.1,x.2,x.3,x.4,x.5", "", "", "Unknown newsgroups"},
                           {"mod.a,free.a", "", "",
                            "Crossposting to 1 moderated and 1 unmoderated newsgroups.  Be sure that it is the "
                            "moderator's policy to honour this."},
                           {"mod.a,mod.b", "", "Approved: x@example.org", ""}}) {
    ReplyBuilder article = Builder(true);
    article.NewMessage(ann, test.groups, "Test");
    article.initial_newsgroups = {test.initial};
    if (*test.approved) article.others = {test.approved};
    // The second button goes on in each of these questions, so every case must return true. Where
    // nothing is asked, the answer is left over and replaced by the next case.
    prompts.answers = {kSecondOwn};
    EXPECT_TRUE(article.CheckBeforePosting({.posting_now = true})) << test.groups;
    ASSERT_EQ(prompts.shown.size(), *test.asked ? 1u : 0u) << test.groups;
    for (const Alert& alert : prompts.shown) {
      EXPECT_EQ(alert.lines[0], test.asked);
      // Five unknown names must not make the alert longer than this.
      EXPECT_LE(alert.lines.size(), 6u);
    }
    prompts.shown.clear();
  }
}

TEST_F(ReplyBuilderTest, ChecksMailRecipients) {
  struct Case {
    Texts to;
    bool posting_now;
    Answer answer;
    bool goes_on;
    const char* asked;
  };
  // The limit goes by entries and not by different addresses: 500 copies of one address pass, and
  // entry 501 stops the message.
  const Texts most(500, "x@example.org");
  Texts too_many = most;
  too_many.push_back("y@example.org");
  // The postmaster raises no question, so the kCancel waiting there has no effect. For an unknown
  // local name the second button goes on; the first holds back a message that is posted now to
  // nobody else, but not one that has another recipient and isn't posted yet. An empty list
  // matters only when posting now.
  for (const Case& test : {Case{{"postmaster@home.local"}, true, kCancel, true, ""},
                           {{"nobody@home.local"}, true, kFirstOwn, false, "Header edit"},
                           {{"nobody@home.local"}, true, kSecondOwn, true, "Header edit"},
                           {{"nobody@home.local", "x@example.org"}, false, kFirstOwn, true, "Header edit"},
                           {most, true, kOk, true, ""},
                           {too_many, true, kOk, false, "Too many recipients"},
                           {{}, true, kOk, false, "Header edit"},
                           {{}, false, kOk, true, ""}}) {
    ReplyBuilder message = Builder();
    message.NewMessage(ann, "", "Plans");
    message.to = test.to;
    prompts.answers = {test.answer};
    EXPECT_EQ(message.CheckBeforePosting({.posting_now = test.posting_now}), test.goes_on)
        << testing::PrintToString(test.to.size());
    EXPECT_EQ(Shown(), *test.asked ? Texts{test.asked} : Texts());
  }
}

TEST_F(ReplyBuilderTest, SaysThatANameIsNoAddress) {
  for (const auto& [recipient, name] : {std::pair{"dora", "dora"}, {"x@example.org, Dora Sample", "Dora Sample"}}) {
    ReplyBuilder message = Builder();
    message.NewMessage(ann, recipient, "Plans");
    EXPECT_FALSE(message.CheckBeforePosting({.posting_now = true}));
    // at() throws if nothing was shown, which fails the test instead of reading past the end.
    EXPECT_THAT(prompts.shown.at(0).lines.at(0), testing::StartsWith('"' + std::string(name) + "\" is not an email"));
    prompts.shown.clear();
  }
}

TEST_F(ReplyBuilderTest, RepostsToThoseWhoHaveNotGotIt) {
  // The callback marks a and b as done, which leaves c from the Bcc as the one unsent. It does so
  // after FileWritten and returns that call's result.
  const std::uint32_t message = Put({"From: ann@home.local", "To: a@example.org, b@example.org", "Bcc: c@example.org"},
                                    {"Hello"}, [](LocalDelivery& delivery) {
                                      const bool done = delivery.FileWritten({.seat = 1});
                                      delivery.filing().recipients[0].entry.status |= Envelope::kDone;
                                      delivery.filing().recipients[1].entry.status |= Envelope::kDone;
                                      return done;
                                    });
  // The first button takes all three and keeps list_to. The second takes c alone and empties
  // list_to, and cancelling fills in nobody and leaves list_to as it was.
  for (const auto& [answer, to, goes_on] : {std::tuple{kFirstOwn, Texts{"a@example.org", "b@example.org"}, true},
                                            {kSecondOwn, Texts(), true},
                                            {kCancel, Texts(), false}}) {
    ReplyBuilder repost = Builder();
    repost.list_to = {"!cooks"};
    prompts.answers = {answer};
    EXPECT_EQ(repost.RecipientsForRepost(mail.GetRecipients(message, 1).value()), goes_on);
    EXPECT_EQ(repost.list_to.empty(), answer == kSecondOwn);
    EXPECT_EQ(repost.to, to);
    EXPECT_EQ(repost.bcc, goes_on ? Texts{"c@example.org"} : Texts());
    // The labels follow the counts: three in all, and one unsent, hence the singular.
    EXPECT_EQ(prompts.shown[0].own_buttons, (Texts{"&All 3\nrecipients", "&Unsent\nrecipient"}));
    prompts.shown.clear();
  }
}

}  // namespace
}  // namespace items
