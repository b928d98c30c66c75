/*
 * Runs whole sessions of NewsTask against a scripted server and looks at what reaches the store,
 * the status lines and the log. Answer() plays a server in good order; a test bends single replies
 * through odd_replies, raises count to make new articles appear, and calls Run() once per session.
 * The store, the server settings and the BreakMemory outlive a session, so a test can check what
 * the next one makes of them. Expiry, scan positions and the parsers of listings are tested here
 * too.
 */
#include "duvariv/net/news/news_task.h"

#include <map>

#include "core/base/text.h"
#include "duvariv/net/news/group_scan.h"
#include "duvariv/net/news/listing_lines.h"
#include "duvariv/net/news/news_expiry_task.h"
#include "duvariv/net/testing/site_fixture.h"

namespace duvariv {
namespace {

using namespace store;

// A server with the group a.b, whose articles <1@x> to <count@x> have those numbers.
class NewsTaskTest : public SiteFixture {
 protected:
  static std::string Id(unsigned number) { return "<" + std::to_string(number) + "@x>"; }

  std::string Answer(const std::string& line) {
    std::string_view rest = line;
    const std::string verb(TakeWord(rest));
    // Between POST and the lone "." the lines are the article's and get no reply. The "." itself
    // goes on to the lookup, so a test can replace its answer.
    if (in_text && line != ".") return "";
    in_text = false;
    // The whole line is looked up before its verb, so "ARTICLE <6@x>" can fail while other
    // articles come.
    for (const std::string& key : {line, verb})
      if (odd_replies.contains(key)) return odd_replies[key];
    if (verb == "XHDR") TakeWord(rest);
    // Skips a "<", so that "<5@x>" gives 5 and the range "16-20" gives 16. The lists below run
    // from there to count, whatever the end of the range.
    const unsigned number = ParseNumber(rest.substr(rest.starts_with('<')));
    auto list = [&](std::string text, unsigned first, const std::function<std::string(unsigned)>& line_of) {
      for (unsigned i = first; i <= count; ++i) text += line_of(i) + "\r\n";
      return text + ".\r\n";
    };
    const std::string header =
        "Newsgroups: a.b\r\nSubject: s" + std::to_string(number) + "\r\nMessage-ID: " + Id(number) + "\r\n";
    if (verb == "NEWNEWS") return list("230\r\n", 1, Id);
    if (verb == "GROUP") return rest == "a.b" ? FormatStr("211 %1!lu! 1 %1!lu! a.b\r\n", count) : "411\r\n";
    if (verb == "STAT") return rest.starts_with("<w") ? "430\r\n" : FormatStr("223 %1!lu! %2\r\n", number, Id(number));
    if ((verb == "XHDR" || verb == "XOVER") && rest.empty()) return "412\r\n";
    if (verb == "XHDR") return list("221\r\n", number, [](unsigned i) { return std::to_string(i) + " " + Id(i); });
    if (verb == "XOVER")
      return list("224\r\n", number, [](unsigned i) { return FormatStr("%1!lu!\ts%1!lu!\t\t\t%2", i, Id(i)); });
    if (verb == "ARTICLE") return "220\r\n" + header + "\r\nBody\r\n.\r\n";
    if (verb == "HEAD") return "221\r\n" + header + ".\r\n";
    if (verb == "BODY") return "222\r\nBody\r\n.\r\n";
    // The mailing list's name and the empty line must not become groups; a later test counts two.
    if (verb == "LIST") return "215\r\na.b 1 1 y\r\na.mod 1 1 m\r\n!list 1 1 y\r\n\r\n.\r\n";
    if (verb == "NEWGROUPS") return "231\r\n.\r\n";
    in_text = verb == "POST";
    return in_text ? "340\r\n" : line == "." ? "240\r\n" : "500\r\n";
  }

  // Returns the commands. The odd replies count for this session only.
  Texts Run(const char* greeting = "200 hello\r\n") {
    ScriptedChannel channel(greeting, [&](const std::string& line) { return Answer(line); });
    // As a user has asked, the delay of 60 isn't passed on to the poster.
    NewsTask(home(), reporter, memory, server, {.user_asked = true}, 60).Talk(channel);
    odd_replies.clear();
    return channel.sent;
  }

  unsigned CountWhole() {
    unsigned whole = 0;
    // An article of which only the header is stored doesn't end like this and isn't counted.
    for (unsigned i = 1; i <= count; ++i) whole += Article(Id(i)).ends_with("\nBody\n");
    return whole;
  }
  bool IsRequested(unsigned number) {
    ArticleRequest request;
    return news().FindRequest(Id(number), request) == Found::kFound;
  }

  BreakMemory memory;
  NewsServer server{.host = "news", .max_queue = 2};
  unsigned count = 0;
  bool in_text = false;
  std::map<std::string, std::string> odd_replies;  // by command, or by verb
};

TEST_F(NewsTaskTest, FindsArticlesInWhicheverWayTheServerKnows) {
  Subscribe("a.b");
  Subscribe("a.gone");
  // The first round knows all commands, the second lacks NEWNEWS, the third XHDR as well. The last
  // knows XHDR but refuses the range of its new articles, 16 to 20. Five ARTICLE commands a round
  // show that nothing old is fetched again. The 411 for a.gone must not count as a failure.
  for (const Texts& unknown : {Texts{}, {"NEWNEWS"}, {"NEWNEWS", "XHDR"}, {"NEWNEWS", "XHDR Message-ID 16-20"}}) {
    count += 5;
    for (const std::string& command : unknown) odd_replies[command] = "502 no\r\n";
    EXPECT_EQ(std::ranges::count_if(Run(), [](const std::string& line) { return line.starts_with("ARTICLE"); }), 5);
    EXPECT_EQ(CountWhole(), count);
    EXPECT_EQ(Failure(Service::kNewsIn), "");
    EXPECT_THAT(Log(), Not(HasSubstr("Unexpected")));
  }
}

TEST_F(NewsTaskTest, ASessionThatIsCutShortLosesNothing) {
  Subscribe("a.b");
  server.use_newnews = false;
  for (const char* reply :
       {"220\r\nSubject: half\r\n<drop>", "480 who?\r\n", "400 going down\r\n", "nonsense\r\n", ""}) {
    count += 6;
    // Of six new articles only the last gets the bad reply, so after the first session 5 are
    // whole, and the next session brings the sixth.
    odd_replies = {{"ARTICLE " + Id(count), reply}};
    Run();
    EXPECT_EQ(CountWhole(), count - 1) << reply;
    EXPECT_NE(Failure(Service::kNewsIn), "") << reply;
    ASSERT_TRUE(news().Unsubscribe(Subscribe("a.other")));
    Run();
    EXPECT_EQ(CountWhole(), count) << reply;
    EXPECT_FALSE(IsRequested(count));
  }
  odd_replies = {{"ARTICLE", "430 gone\r\n"}};
  ++count;
  Run();
  EXPECT_FALSE(IsRequested(count));
}

TEST_F(NewsTaskTest, AnArticleThatNeverComesWholeHoldsUpNoOther) {
  Subscribe("a.b");
  for (const char* reply : {"220\r\nSubject: half\r\n<drop>", "403 internal fault\r\n"}) {
    const std::string bad = Id(++count);
    // At first <1@x> is the bad one, and count goes 3, 6, 9 over three sessions. When its reply
    // drops the connection, the others get through because later sessions leave it to the end: 8
    // of 9 are whole. The run without an odd reply brings the ninth.
    for (const unsigned more : {2, 3, 3}) {
      count += more;
      odd_replies = {{"ARTICLE " + bad, reply}};
      Run();
    }
    EXPECT_EQ(CountWhole(), count - 1) << reply;
    Run();
    EXPECT_EQ(CountWhole(), count) << reply;
  }
}

TEST_F(NewsTaskTest, AKilledArticleKeepsOnlyItsHeader) {
  const std::uint32_t group = Subscribe("a.b");
  ASSERT_TRUE(news().SaveKillRules({KillRule::Make(group, KillRule::kSubject, 0, "s2").value()}));
  count = 3;
  EXPECT_THAT(Run(), AllOf(Contains("BODY <1@x>"), Not(Contains("BODY <2@x>"))));
  EXPECT_THAT(Article(Id(2)), HasSubstr("Subject: s2"));
  // The killed article must not be asked for again, neither its header nor its body.
  EXPECT_THAT(Run(), Not(Contains(HasSubstr("@x>"))));
  EXPECT_EQ(CountWhole(), 2u);
  ASSERT_TRUE(news().AddRequest(Id(2), ArticleRequest::kAll, 0));
  Run();
  EXPECT_EQ(CountWhole(), 3u);
}

TEST_F(NewsTaskTest, ARuleForAHeaderLineDecidesOnTheWholeHeader) {
  const std::uint32_t group = Subscribe("a.b");
  ASSERT_TRUE(news().SaveKillRules({KillRule::Make(group, KillRule::kExpression, 0, "!/^x-good: yes/h").value()}));
  server.use_newnews = false;  // So it gives overviews, which lack this line.
  count = 1;
  // Only this HEAD reply has the line that saves the article; a decision on the overview would
  // kill it.
  odd_replies = {{"HEAD", "221\r\nX-Good: yes\r\nNewsgroups: a.b\r\nMessage-ID: <1@x>\r\n.\r\n"}};
  Run();
  Run();
  EXPECT_EQ(CountWhole(), 1u);
}

TEST_F(NewsTaskTest, AnswersInAThreadComeWithoutTextOnlyOnceAllReadersHaveKilledIt) {
  const std::uint32_t group = Subscribe("a.b");
  ASSERT_TRUE(news().AddReader(group, 1) && news().AddReader(group, 2));
  count = 1;
  Run();
  const std::uint32_t first = news().FindByMessageId(Id(1))->number;
  // Each round adds one kill. After the first, one of the two readers still follows the thread and
  // <2@x> comes whole. After the second nobody does, so <3@x> comes without its text and the count
  // stays 2. The References line ties both answers to <1@x>.
  for (const unsigned answer : {2u, 3u}) {
    ASSERT_TRUE(news().AddThreadKill(first, group));
    count = answer;
    const std::string header = "Newsgroups: a.b\r\nReferences: <1@x>\r\nMessage-ID: " + Id(answer) + "\r\n";
    odd_replies = {{"HEAD " + Id(answer), "221\r\n" + header + ".\r\n"}};
    Run();
    EXPECT_EQ(CountWhole(), 2u) << answer;
  }
}

TEST_F(NewsTaskTest, WhatOneServerLacksIsAskedOfTheOthers) {
  constexpr std::uint8_t kBoth = 3;
  for (std::uint32_t number : {0, 1}) ASSERT_TRUE(news().StoreServer({.number = number, .host = "news"}));
  const std::uint16_t subscribed = NewsGroup::kSubscribed;
  const std::optional<std::uint32_t> group = news().StoreGroup(
      {.name = "a.b", .flags = subscribed, .mask = subscribed, .keep_period = 3 * 86400, .servers = kBoth});
  count = 1;
  // The empty NEWNEWS leaves the stored request as the reason to ask for <1@x>. It must outlast
  // the 430 of server 0, as server 1 may still have the article.
  odd_replies = {{"NEWNEWS", "230\r\n.\r\n"}, {"ARTICLE", "430 gone\r\n"}};
  ASSERT_TRUE(news().AddRequest(Id(1), ArticleRequest::kAll, 0, group.value()));
  Run();
  EXPECT_TRUE(IsRequested(1));
  server.number = 1;
  odd_replies = {{"NEWNEWS", "230\r\n.\r\n"}, {"ARTICLE", "430 gone\r\n"}};
  Run();
  EXPECT_FALSE(IsRequested(1));
}

TEST_F(NewsTaskTest, TakesTheWholeGroupListUntilItHasComeToItsEnd) {
  // Neither an empty list nor one that breaks off counts as whole, so the third session still
  // sends LIST. Only the fourth can do with NEWGROUPS.
  for (const char* reply : {"215\r\n.\r\n", "215\r\na.b 1 1 y\r\n<drop>"}) {
    odd_replies = {{"LIST", reply}};
    Run();
  }
  EXPECT_THAT(Run(), Contains("LIST"));
  EXPECT_THAT(Run(), Contains(StartsWith("NEWGROUPS")));
  // A date from before the clock was set back says nothing.
  NewsServer server = news().LoadServers({})->front();
  // This changes the stored server, not the fixture's member, which the local variable hides. So
  // the session must go by the date in the store.
  server.last_group_list = CurrentTime() + 86'400;
  ASSERT_TRUE(news().StoreServer(server));
  EXPECT_THAT(Run(), Contains("LIST"));
  NewsGroup group;
  ASSERT_EQ(news().FindGroup("a.mod", group), Found::kFound);
  EXPECT_EQ(group.flags, NewsGroup::kModerated);
  EXPECT_EQ(news().CountGroups()->groups, 2u);
}

TEST_F(NewsTaskTest, PostsOnceOrSaysWhyNot) {
  Write({"Newsgroups: a.b"});
  odd_replies = {{"POST", "480 who?\r\n"}};
  Run();
  // The connection goes after the whole article was sent, so nobody knows whether the server took
  // it. It stays in the out tray, and the next session asks with STAT first: 223 means that it
  // arrived, and it isn't posted twice.
  odd_replies = {{".", "<drop>"}};
  Run();
  EXPECT_EQ(CountOutTray(), 1u);
  odd_replies = {{"STAT <written1@example.com>", "223 0\r\n"}};
  EXPECT_THAT(Run(), Not(Contains("POST")));
  EXPECT_THAT(InTray(), IsEmpty());

  Write({"Newsgroups: a.b"});
  EXPECT_THAT(Run("201 read only\r\n"), Not(Contains("POST")));
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("201 read only")));

  Write({"Newsgroups: a.b"});
  server.account = "ann";
  // MODE READER gets 500 here, so it is the login alone that lifts the 201 of the greeting.
  odd_replies = {{"AUTHINFO", "281\r\n"}};
  EXPECT_THAT(Run("201 until you log in\r\n"), Contains("."));
  EXPECT_EQ(CountOutTray(), 0u);
}

TEST_F(NewsTaskTest, AnAccentedLoginLeavesInUtf8) {
  server.account = "j\xFCrg";
  server.password = "gr\xFCn";
  // The byte FC becomes C3 BC. A password in other bytes would get 500, which after the 381 counts
  // as a refusal and would leave a failure.
  odd_replies = {{"AUTHINFO USER j\xC3\xBCrg", "381\r\n"}, {"AUTHINFO PASS gr\xC3\xBCn", "281\r\n"}};
  Run();
  EXPECT_EQ(Failure(Service::kNewsIn), "");
}

TEST_F(NewsTaskTest, ExpiryTakesWhatIsOverAndThenTheGroup) {
  const std::uint32_t group = Subscribe("a.b");
  count = 3;
  const auto article = [](const std::string& line) {
    return "220\r\nNewsgroups: a.b\r\n" + line + "1 Jan 1999 00:00 GMT\r\n\r\nBody\r\n.\r\n";
  };
  // <1@x> is over by its own Expires line. In <2@x> the same date stands in a Received line and
  // must not count.
  odd_replies = {{"ARTICLE <1@x>", article("Expires: ")}, {"ARTICLE <2@x>", article("Received: from a by gateway; ")}};
  Run();
  const std::uint32_t empty = Subscribe("a.empty");
  ASSERT_TRUE(news().Unsubscribe(group) && news().Unsubscribe(empty));
  NewsExpiryTask expiry(home(), reporter);
  expiry.Start();
  ASSERT_TRUE(RunUntil([&] { return !expiry.IsBusy(); }));
  EXPECT_EQ(Article(Id(1)), "");
  EXPECT_EQ(CountWhole(), 2u);
  EXPECT_EQ(news().CountGroups()->listed, 1u);
}

TEST_F(NewsTaskTest, OnAnotherServerAMissingNumberIsNoPosition) {
  ASSERT_TRUE(news().SetLastArticle(Subscribe("a.b"), 3, "<3@old>"));
  ASSERT_TRUE(news().SetLastArticle(Subscribe("a.large"), 20, "<20@old>"));
  server.use_newnews = false;
  server.max_back = 50;
  count = 5;
  // The 423 shows that the 20 from before is no position on this server. The scan then takes the
  // last max_back articles, from 90000 - 50 + 1 = 89951.
  odd_replies = {{"GROUP a.large", "211 90000 1 90000 a.large\r\n"}, {"STAT 20", "423\r\n"}};
  EXPECT_THAT(Run(), Contains("XHDR Message-ID 89951-90000"));
  EXPECT_THAT(Log(), Not(HasSubstr("subscribed newsgroup")));
  Run();
  EXPECT_THAT(Log(), HasSubstr("news doesn't have the subscribed newsgroup a.large\n"));
}

TEST(GroupScan, GoesOnWhereItStopped) {
  using enum GroupScan::Position;
  struct Case {
    GroupScan::Position position;
    int own_back;
    std::uint32_t known;
    bool numbers_hold;
    std::uint32_t start;
  };
  // The group holds 101 to 300, and the limit is 50. A confirmed 120 goes on at 121, however many
  // articles that makes; a confirmed 300 leaves nothing, which is 0. Counting back includes the
  // last article: 10 give 291, 20 give 281, 50 give 251. An unknown 50 starts at 101 if the
  // numbers hold and at 251 if not, and 900 is ignored as it lies beyond the last. A fresh group
  // with no count of its own takes just 300.
  for (const Case& test : {Case{kConfirmed, 0, 120, true, 121},
                           {kConfirmed, 0, 300, true, 0},
                           {kConfirmed, -10, 120, true, 291},
                           {kUnknown, 0, 50, true, 101},
                           {kUnknown, 0, 50, false, 251},
                           {kUnknown, 0, 150, false, 151},
                           {kUnknown, 0, 900, true, 251},
                           {kFresh, 20, 0, false, 281},
                           {kFresh, 0, 0, false, 300},
                           {kFresh, 20, 200, false, 201}}) {
    const GroupScan scan{.own_back = test.own_back,
                         .position = test.position,
                         .known_number = test.known,
                         .count = 200,
                         .first = 101,
                         .last = 300};
    EXPECT_EQ(scan.FirstToTake(50, test.numbers_hold), test.start) << test.own_back << " " << test.known;
  }
  EXPECT_EQ((GroupScan{.count = 200, .first = 101, .last = 300}.FirstToTake(0, false)), 300u);
}

TEST(ListingLines, GiveHeadersAndRatings) {
  EXPECT_THAT(OverviewToHeaders("7\tHi\tann@x\t1 Jan 99\t<1@x>\t\t90\t3\tXref: host a.b:7 c.d:9", "a.b").header,
              ElementsAre("Subject: Hi", "From: ann@x", "Date: 1 Jan 99", "Message-ID: <1@x>", "Lines: 3",
                          "Xref: host a.b:7 c.d:9", "Newsgroups: a.b,c.d"));
  // r1 has nothing but "u", r3 lies beyond the two services and r0 is no place. So r2 alone
  // remains, for service 12, and its "u" is read as FF.
  const RatingList ratings = ReadGroupRatings(ParseGroupLine("a.b 9 1 y r1=uu r2=3u r3=1 r0=1", {11, 12}).ratings);
  EXPECT_THAT(ratings.ratings(), ElementsAre(Rating{.service = 12, .values = "\x03\xFF"}));
}

}  // namespace
}  // namespace duvariv
