/*
 * Drives a news base through its calls and checks what it then reports about groups, readers,
 * thread marks, requests, kill rules, servers and ratings. NewsFixture sets up a base and spool
 * for each test, so records don't pass from one test to the next. Within a test the steps share
 * that base and build on each other, so their order matters. EXPECT lets a test go on after a
 * mismatch, while ASSERT ends it, as before lines that index into a result. The last test needs no
 * base and feeds raw bytes to ReadGroupRatings.
 */
#include "store/news/news_base.h"

#include "store/news/testing/news_fixture.h"

namespace store {
namespace {

using Names = std::vector<std::string>;
using Numbers = std::vector<std::uint32_t>;

class NewsBaseTest : public NewsFixture {
 protected:
  // Walks one name index with the key as its cursor. Any result but kFound ends the walk, so a
  // failed read of the index shows up only as missing rows.
  Names Rows(unsigned names) {
    Names rows;
    GroupNameKey key;
    NewsGroup group;
    for (Found found = key.First(base, names); found == Found::kFound; found = key.Next(base, names)) {
      EXPECT_EQ(base.ReadGroupRow(key, names, group), Found::kFound);
      rows.push_back(group.name);
    }
    return rows;
  }
  // The group's number is both the starting point and the result: it begins at 0, and each call
  // goes on from the group found last.
  Numbers ListedGroups() {
    Numbers numbers;
    NewsGroup group;
    while (base.FindNextListedGroup(group.number, group) == Found::kFound) numbers.push_back(group.number);
    return numbers;
  }
};

TEST_F(NewsBaseTest, ListsGroupsByNameInTheBestSpelling) {
  // Five names make three groups, because the spellings of comp.a differ only in case. "COMP.A"
  // comes last but has fewer small letters, so it must not replace "comp.a".
  for (const char* name : {"comp.b", "Comp.A", "comp", "comp.a", "COMP.A"}) EXPECT_NE(AddGroup(name, 0), 0u);
  EXPECT_EQ(Rows(NewsBase::kAllNames), (Names{"comp", "comp.a", "comp.b"}));
  EXPECT_EQ(base.CountGroups()->groups, 3u);
  // A name's length is stored in one byte, so 255 is the most that fits. A longer or empty name is
  // refused, which AddGroup reports as 0.
  EXPECT_NE(AddGroup(std::string(255, 'x')), 0u);
  EXPECT_EQ(AddGroup(std::string(256, 'x')), 0u);
  EXPECT_EQ(AddGroup(""), 0u);
}

TEST_F(NewsBaseTest, SubscribedGroupsStayOnTheListUntilTheirArticlesAreGone) {
  std::uint32_t group = AddGroup("comp.a", 0), listed = AddGroup("comp.b", NewsGroup::kListed);
  EXPECT_EQ(Group(listed).flags, NewsGroup::kListed);
  EXPECT_EQ(ListedGroups(), Numbers{listed});
  // The second round checks that subscribing again succeeds without adding a second row to the
  // list.
  for (int times : {1, 2}) {
    EXPECT_TRUE(base.Subscribe(group)) << times;
    EXPECT_EQ(Group(group).flags, NewsGroup::kSubscribed);
    EXPECT_EQ(Rows(NewsBase::kListedNames), (Names{"comp.a", "comp.b"}));
  }
  EXPECT_TRUE(Group(group).since.IsSet());
  // A longer record moves; the group must stay where it was.
  EXPECT_EQ(base.StoreGroup({.name = "comp.a", .ratings = std::string(100, 'r')}), group);
  // The call above gives no flags, yet the group must still be subscribed and on both lists.
  EXPECT_EQ(Rows(NewsBase::kListedNames), (Names{"comp.a", "comp.b"}));
  EXPECT_EQ(ListedGroups(), (Numbers{group, listed}));

  // A user who comes back goes on where the group had stopped.
  EXPECT_TRUE(base.SetLastArticle(group, 4711, "<a@example.com>"));
  EXPECT_TRUE(base.Unsubscribe(group) && base.Subscribe(group));
  EXPECT_EQ(Group(group).last_article_number(), 4711u);

  // Unsubscribing alone leaves the group on the list, so the count stays at 2. It drops to 1 once
  // kListed is cleared too, and the group's time goes with it.
  EXPECT_TRUE(base.Unsubscribe(group));
  EXPECT_EQ(base.CountGroups()->listed, 2u);
  EXPECT_TRUE(base.SetGroupFlags(group, NewsGroup::kListed, 0));
  EXPECT_EQ(ListedGroups(), Numbers{listed});
  EXPECT_EQ(base.CountGroups()->listed, 1u);
  EXPECT_FALSE(Group(group).since.IsSet());
}

TEST_F(NewsBaseTest, MailingListsAreGroups) {
  // AddGroup asks only for kSubscribed; the "!" in the name brings kMailingList.
  std::uint32_t list = AddGroup("!cooks");
  EXPECT_EQ(Group(list).flags, NewsGroup::kSubscribed | NewsGroup::kMailingList);
  // Of the settings for newsgroups, only this one is for them.
  EXPECT_TRUE(base.SetGroupInfo(list, {.flags = 0xFFFF, .keep_period = 5}));
  EXPECT_EQ(Group(list).flags, NewsGroup::kSubscribed | NewsGroup::kMailingList | NewsGroup::kAutoKeep);
  EXPECT_EQ(Group(list).keep_period, 5u);
  // The "!" is added only when it is missing, so either form of the name may be passed.
  EXPECT_EQ(MailingListGroupName("cooks"), "!cooks");
  EXPECT_EQ(MailingListGroupName("!cooks"), "!cooks");
  EXPECT_EQ(MailingListName("!cooks"), "cooks");
}

TEST_F(NewsBaseTest, TellsSinceWhenArticlesAreWanted) {
  constexpr std::uint32_t kDay = 86400;
  const TimeValue now = CurrentTime();
  NewsGroup group{.keep_period = 10 * kDay};
  // Half a day is added so that the division rounds to the nearest day. A limit 2 seconds short of
  // 10 days is 863998 seconds, which would otherwise count as 9. The group is captured by
  // reference, so each call sees the current `since`.
  auto days_ago = [&] { return (now.Seconds() - base.EffectiveSince(group).Seconds() + kDay / 2) / kDay; };
  // A time 20 days back is used although the keep period is only 10 days. One that is 94 days
  // back, in the future or unset gives way to the keep period.
  for (auto [since, expected] :
       {std::pair{now - 20 * kDay, 20u}, {now - 94 * kDay, 10u}, {now + kDay, 10u}, {TimeValue(), 10u}}) {
    group.since = since;
    EXPECT_EQ(days_ago(), expected);
  }
  // The group's own time is unset since the last round above, so the collection time decides here.
  // At 30 days back or 300 days ahead it is ignored, and the keep period's 10 days return.
  EXPECT_TRUE(base.SetCollectionTime(now - 3 * kDay));
  EXPECT_EQ(days_ago(), 3u);
  for (TimeValue unusable : {now - 30 * kDay, now + 300 * kDay}) {
    EXPECT_TRUE(base.SetCollectionTime(unusable));
    EXPECT_EQ(days_ago(), 10u);
  }
}

TEST_F(NewsBaseTest, TheLastArticleOfAServerIsForgottenWithATime) {
  std::uint32_t group = AddGroup("comp.a");
  EXPECT_TRUE(base.SetLastArticle(group, 4711, "<a@example.com>"));
  EXPECT_TRUE(base.SetLastArticle(group, 4712, "<b@example.com>"));
  // A group holds only one last article, so the entry of the first goes when the second takes its
  // place. Number 0 means that the base has no such message.
  EXPECT_EQ(base.FindByMessageId("<a@example.com>")->number, 0u);
  EXPECT_EQ(Group(group).last_article, base.FindByMessageId("<b@example.com>")->number);
  EXPECT_EQ(Group(group).last_article_number(), 4712u);
  // `since` holds either a time or the last article's number on the server. Setting a time must
  // therefore drop the last article, or 913712400 would be read as an article number.
  EXPECT_TRUE(base.SetGroupSince(group, TimeValue(913712400)));
  EXPECT_EQ(Group(group).last_article_number(), 0u);
  EXPECT_EQ(Group(group).since, TimeValue(913712400));
  EXPECT_EQ(base.FindByMessageId("<b@example.com>")->number, 0u);
}

TEST_F(NewsBaseTest, KnowsWhoReadsWhat) {
  // AddReader takes the group first and then the user, while SyncReaders takes a user with the
  // full set of groups read.
  EXPECT_TRUE(base.AddReader(7, 2) && base.SyncReaders(1, {5, 6}));
  // User 1 goes from groups 5 and 6 to 6 and 7, so 5 is returned as the one given up. Group 7 then
  // has two readers, users 1 and 2.
  EXPECT_EQ(base.SyncReaders(1, {6, 7}), Numbers{5});
  EXPECT_EQ(base.FindAnyReader(5), Found::kNone);
  EXPECT_EQ(base.CountReaders(5), 0u);
  EXPECT_EQ(base.CountReaders(7), 2u);
  EXPECT_EQ(base.FindReader(6, 1), Found::kFound);
  EXPECT_EQ(base.FindReader(6, 2), Found::kNone);
  EXPECT_TRUE(base.RemoveUserReaders(1));
  EXPECT_EQ(base.FindAnyReader(6), Found::kNone);
  EXPECT_EQ(base.FindReader(7, 2), Found::kFound);
}

TEST_F(NewsBaseTest, FindsWhatNobodyNeeds) {
  SeatTables seats;
  RuleTables rules(seats);
  rules.BeginRules();
  // The text contains zero bytes, so its length of 20 is passed. Built from the pointer alone, the
  // string would end before its first letter.
  rules.AddRule(RuleSink::kMailingLists, 0, {5, 0, 0, std::string("\0cooks\0example.org\0\0", 20)});
  rules.EndRules();
  std::uint32_t read = AddGroup("comp.a"), orphan = AddGroup("!gone");
  AddGroup("comp.b");
  AddGroup("comp.c", NewsGroup::kListed);
  AddGroup("!cooks");
  EXPECT_TRUE(base.AddReader(read, 1));
  // comp.a has a reader and comp.c is listed but not subscribed, which leaves comp.b.
  EXPECT_EQ(base.ListUnreadGroups()->newsgroups, Names{"comp.b"});
  EXPECT_EQ(base.ListUnreadGroups()->mailing_lists, (Names{"!gone", "!cooks"}));
  // No rule names "!gone", so it loses its subscription but stays listed. The rule for cooks keeps
  // "!cooks" subscribed, although nobody reads it.
  EXPECT_TRUE(base.DropOrphanListGroups(rules));
  EXPECT_EQ(Group(orphan).flags, NewsGroup::kListed | NewsGroup::kMailingList);
  EXPECT_EQ(base.ListUnreadGroups()->mailing_lists, Names{"!cooks"});
}

TEST_F(NewsBaseTest, CountsThreadMarksAndDropsThemWithTheirArticle) {
  // The second number has no message of its own; its marks show that releasing the first article
  // leaves others alone.
  std::uint32_t article = base.AddMessage("<a@example.com>", 1, 1, CurrentTime())->number, other = article + 1;
  // Marks are counted, not just set: after two requests, one removal leaves one.
  for (int times : {1, 2}) EXPECT_TRUE(base.AddThreadRequest(article) && base.AddThreadKill(article, 5)) << times;
  EXPECT_TRUE(base.AddThreadKill(article, 6) && base.AddThreadKill(other, 5) && base.AddThreadRequest(other));
  EXPECT_TRUE(base.RemoveThreadRequest(article));
  EXPECT_EQ(base.CountThreadRequests(article), 1u);
  EXPECT_EQ(base.CountThreadKills(article, 5), 2u);
  EXPECT_EQ(base.GroupsWithKilledThreads(), (Numbers{5, 6}));
  // The article has no mark in group 7, so one of its three marks in groups 5 and 6 goes instead.
  // The sum is checked because either group may lose it.
  EXPECT_TRUE(base.RemoveThreadKill(article, 7));  // cross-posted there
  EXPECT_EQ(*base.CountThreadKills(article, 5) + *base.CountThreadKills(article, 6), 2u);
  EXPECT_TRUE(base.ReleaseMessage(true, article));
  EXPECT_EQ(base.CountThreadRequests(article), 0u);
  // Group 5 remains because of the mark on the other article; group 6 had none but the released
  // one's.
  EXPECT_EQ(base.GroupsWithKilledThreads(), Numbers{5});
  EXPECT_EQ(base.CountThreadRequests(other), 1u);
}

TEST_F(NewsBaseTest, KeepsRequestsWhileSomebodyHoldsThem) {
  constexpr std::uint8_t kBody = ArticleRequest::kHeader | ArticleRequest::kBody;
  EXPECT_TRUE(base.AddRequest("<a@example.com>", kBody, 0));
  // The same id without brackets joins the first request instead of making a second. The needs are
  // widened to kAll, and server 3 is taken over.
  EXPECT_TRUE(base.AddRequest("a@example.com", ArticleRequest::kAll, 3));
  ArticleRequest request;
  EXPECT_EQ(base.FindRequest("<a@Example.com>", request), Found::kFound);
  EXPECT_EQ(request.needs, ArticleRequest::kAll);
  EXPECT_EQ(request.server, 3);
  // Two calls asked for the article, so the first removal leaves the request and the second ends
  // it.
  for (Found found : {Found::kFound, Found::kNone}) {
    EXPECT_TRUE(base.RemoveRequest("<a@example.com>"));
    EXPECT_EQ(base.FindRequest("<a@example.com>", request), found);
  }
}

TEST_F(NewsBaseTest, AnUnsubscribedGroupTakesAlongOnlyItsOwnRequests) {
  constexpr std::uint8_t kBody = ArticleRequest::kHeader | ArticleRequest::kBody;
  std::uint32_t group = AddGroup("comp.a"), other = AddGroup("comp.b");
  EXPECT_TRUE(base.AddRequest("<own@x>", kBody, 0, group) && base.AddRequest("<other@x>", kBody, 0, other));
  // These two requests have a second holder, another group or a call without a group, so they must
  // outlive the group's subscription.
  EXPECT_TRUE(base.AddRequest("<both@x>", kBody, 0, group) && base.AddRequest("<both@x>", kBody, 0, other));
  EXPECT_TRUE(base.AddRequest("<user@x>", kBody, 0, group) && base.AddRequest("<user@x>", ArticleRequest::kAll, 0));
  EXPECT_TRUE(base.SetLastArticle(group, 4711, "<own@x>") && base.SetLastArticle(other, 4712, "<other@x>"));
  EXPECT_TRUE(base.Unsubscribe(group));
  // The group's last article is among the dropped requests, and its position goes with it.
  EXPECT_EQ(Group(group).last_article_number(), 0u);
  EXPECT_EQ(Group(other).last_article_number(), 4712u);
  ArticleRequest request;
  EXPECT_EQ(base.FindRequest("<own@x>", request), Found::kNone);
  for (const char* id : {"<other@x>", "<both@x>", "<user@x>"}) EXPECT_EQ(base.FindRequest(id, request), Found::kFound);
}

TEST_F(NewsBaseTest, DropsKillRulesOfUnsubscribedGroups) {
  std::uint32_t group = AddGroup("comp.a"), other = AddGroup("comp.b");
  KillRules::List rules;
  // Odd rules belong to the group that stays, even ones to the other. The 300 left must keep their
  // order, from "subject 1" to "subject 599", so entry i has the number 2 * i + 1.
  for (int i = 0; i < 600; ++i)
    rules.push_back(*KillRule::Make(i % 2 ? group : other, KillRule::kSubject, 1, "subject " + std::to_string(i)));
  EXPECT_TRUE(base.SaveKillRules(rules) && base.Unsubscribe(other));
  // The second round loads after the other group is subscribed again, which must not bring its
  // rules back.
  for (int times : {1, 2}) {
    KillRules loaded;
    ASSERT_TRUE(base.LoadKillRules(loaded)) << times;
    ASSERT_EQ(loaded.rules()->size(), 300u);
    for (int i = 0; i < 300; ++i) EXPECT_EQ((*loaded.rules())[i].text, "subject " + std::to_string(2 * i + 1));
    EXPECT_TRUE(base.Subscribe(other));
  }
}

TEST_F(NewsBaseTest, KnowsItsServers) {
  ProfileStore settings;
  // Server 2 could find a password under its account or under its number; the one under the
  // account must win.
  settings.SetString("ACCESS", "ann", "NewsPassword", "secret");
  settings.SetString("ENEWS", "2", "NewsPassword", "other");
  std::optional<std::vector<NewsServer>> servers = base.LoadServers(settings);
  // With nothing stored there is still one server, with an empty host.
  ASSERT_EQ(servers->size(), 1u);
  EXPECT_EQ(servers->front().host, "");

  NewsServer server{.number = 2, .host = "news.example.com", .account = "ann", .port = "8119"};
  server.use_xover = false;
  EXPECT_TRUE(base.StoreServer(server));
  server.host = "news2.example.com";
  EXPECT_TRUE(base.StoreServer(server));
  servers = base.LoadServers(settings);
  // The list is indexed by server number, so storing number 2 makes three entries. Storing it
  // twice replaces the first version.
  ASSERT_EQ(servers->size(), 3u);
  const NewsServer& stored = servers->back();
  EXPECT_EQ(stored.host + " " + stored.password + " " + stored.port, "news2.example.com secret 8119");
  EXPECT_TRUE(stored.use_newnews && !stored.use_xover);
  EXPECT_EQ(stored.max_back, 50);
  // A server that is gone doesn't count, nor one whose place was cleared.
  EXPECT_TRUE(base.StoreServer({.number = 0}));
  ASSERT_TRUE(base.LoadServers(settings));
  // Only server 2 has a host now. Bits 0 and 2 therefore give 2, while bits 0 and 1 name no usable
  // server and fall back to server 2.
  EXPECT_EQ(base.ServerOf({.servers = 0b101}), 2);
  EXPECT_EQ(base.ServersOf({.servers = 0b011}), 1 << 2);
}

TEST_F(NewsBaseTest, ASubscribedGroupStaysWithItsServerWhenAnotherListsIt) {
  for (const unsigned number : {0u, 2u}) ASSERT_TRUE(base.StoreServer({.number = number, .host = "host"}));
  ASSERT_TRUE(base.LoadServers({}));
  constexpr std::uint16_t kSubscribed = NewsGroup::kSubscribed;
  const auto number = base.StoreGroup({.name = "a.b", .flags = kSubscribed, .mask = kSubscribed, .servers = 1 << 2});
  ASSERT_TRUE(number && base.StoreGroup({.name = "a.b", .servers = 1 << 0}));
  NewsGroup group;
  ASSERT_EQ(base.FindGroup(*number, group), Found::kFound);
  // Both servers have a host and both bits are set, so the bits alone can't tell which one the
  // group belongs to.
  EXPECT_EQ(base.ServerOf(group), 2);
  EXPECT_EQ(group.servers, 0b101);
}

TEST_F(NewsBaseTest, ANewRatingServiceRatesTheKnownGroupsToo) {
  // Both lists of groups are fresh, so the refresh asked for below comes from the new rating.
  ASSERT_TRUE(base.StoreServer({.number = 0, .host = "one", .last_group_list = CurrentTime()}));
  ASSERT_TRUE(base.StoreServer({.number = 2, .host = "two", .last_group_list = CurrentTime()}));
  ASSERT_TRUE(base.ReplaceRating(0, "(one)"));
  const std::vector<NewsServer> servers = base.LoadServers({}).value();
  EXPECT_TRUE(servers[0].refresh_groups && servers[2].refresh_groups);
}

TEST_F(NewsBaseTest, KeepsRatingServices) {
  std::uint32_t first = base.ReplaceRating(0, "(one)").value(), second = base.ReplaceRating(0, "(two)").value();
  // Id 0 adds a rating; another id replaces that one. The replacement is listed after the second
  // rating, not in the first one's place.
  std::uint32_t deleted = base.ReplaceRating(first, "-(one)").value();
  std::vector<RatingServices::Record> ratings = base.LoadRatings().value();
  ASSERT_EQ(ratings.size(), 2u);
  EXPECT_EQ(ratings[0].id, second);
  EXPECT_EQ(ratings[1].id, deleted);
  EXPECT_EQ(ratings[1].text, "-(one)");
}

TEST(GroupRatings, AreReadAsFarAsTheyGo) {
  using namespace std::string_literals;
  // The second byte counts two entries: service 7 with three characters, then 0x109 with one. The
  // "x" is no digit and becomes 0xFF. The literals are split because "\3" followed by "1" would be
  // read as one octal escape.
  RatingList list = ReadGroupRatings("\0\2\7\0\0\3"s + "1x0" + "\x09\x01\0\1"s + "4");
  ASSERT_EQ(list.ratings().size(), 2u);
  EXPECT_EQ(list.ratings()[0].values, "\1\xFF\0"s);
  EXPECT_EQ(list.Find(0x109)->values, "\4");
  // The entry claims 0x50 characters but only one follows, so it is dropped, whatever the count of
  // 5 says.
  EXPECT_EQ(ReadGroupRatings("\0\5\7\0\0\x50"s + "1").ratings().size(), 0u);
  EXPECT_EQ(ReadGroupRatings("").ratings().size(), 0u);
}

}  // namespace
}  // namespace store
