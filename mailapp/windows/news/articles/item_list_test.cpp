/*
 * These tests drive an article list against real news files. Articles are filed into the spool,
 * the list reads them in, and its threads are written out as one short string to compare. Marks
 * are set through the nodes and then checked in two places: in memory, and in the news base or in
 * a list opened afresh, which shows what was really stored. Some tests open a second group's list
 * next to the first, to see that a change reaches both.
 */
#include "mailapp/windows/news/articles/item_list.h"

#include <gtest/gtest.h>

#include <fstream>

#include "items/transfer/rewritten_text.h"
#include "mailapp/windows/news/articles/testing/test_group.h"
#include "message/mime/testing/recorded_display.h"

namespace mailapp {
namespace {

using store::Found;

// The fixture holds one list of alt.test. The files behind it, `home`, `folder`, `scores` and
// `user_news`, come from TestNews, and a test may close or change them behind the list's back.
class ItemListTest : public testing::Test, public TestNews {
 protected:
  void SetUp() override {
    ASSERT_TRUE(Create());
    ASSERT_TRUE(AddTestGroup(home.news, "alt.test"));
    list = Open("alt.test");
  }

  // The spool is filled first and the list updated once afterwards, so articles given together are
  // threaded together. Two calls therefore test something else than one: how later arrivals fit
  // into a list that already has its order.
  void File(const std::vector<TestArticle>& articles) {
    for (const TestArticle& article : articles) ASSERT_TRUE(FileTestArticle(home.news_spool, article)) << article.id;
    ASSERT_TRUE(list->UpdateNow());
  }
  // A plain assignment would open the second list while the first still lived. Resetting first
  // makes sure that the old list's nodes aren't there any more.
  void Reopen() {
    list.reset();
    list = Open("alt.test");
  }
  // The id is given without "@test". Neither lookup is checked, so the article must be known to
  // the news base and stand in the list; a placeholder will do.
  ItemNode& Item(const std::string& id, ItemList* in = nullptr) {
    return *(in ? in : list.get())->FindItem(home.news.FindByMessageId(id + "@test")->number);
  }
  static std::string Name(const ItemNode& item) {
    // Takes what stands between the opening bracket and the "@": for "<early@test>" the "@" is at
    // 6, so five characters from 1 on give "early".
    const std::string id = *item.GetMessageId();
    return id.substr(1, id.find('@') - 1);
  }
  // "a(b ?c(d)) e": "?" is a placeholder, "~" a link by subject.
  static std::string Tree(const ItemNode& item) {
    std::string text = (item.parent && item.Is(ItemNode::kBySubject) ? "~" : "");
    text += (item.Is(ItemNode::kPresent) ? "" : "?") + Name(item);
    // The first child opens the bracket and the others follow a space, so the string also fixes
    // the order of the children.
    for (const ItemNode* child : item.children) text += (child == item.children.front() ? "(" : " ") + Tree(*child);
    return item.children.empty() ? text : text + ")";
  }
  std::string Shape() {
    std::string text;
    for (const auto& thread : list->threads()) text += (text.empty() ? "" : " ") + Tree(thread->head());
    return text;
  }
  // Asks the news base itself, so it can disagree with the kRequested mark that a node shows.
  bool IsWanted(const std::string& id) {
    store::ArticleRequest request;
    return home.news.FindRequest(id + "@test", request) == Found::kFound;
  }

  std::shared_ptr<ItemList> list;
};

TEST_F(ItemListTest, AGroupWithoutAFileIsEmptyUntilItGetsOne) {
  EXPECT_TRUE(list->IsUpToDate());
  EXPECT_EQ(list->CountRows(), 0);
  FileTestArticle(home.news_spool, {"a"});
  // Polling only notices that the file has changed. The rows come with UpdateNow, and the second
  // poll must not take that same change for a new one.
  list->PollChanges();
  EXPECT_FALSE(list->IsUpToDate());
  ASSERT_TRUE(list->UpdateNow());
  list->PollChanges();
  EXPECT_TRUE(list->IsUpToDate());
  EXPECT_EQ(list->unread(), 1);
}

TEST_F(ItemListTest, MissingAncestorsArePlaceholdersUntilTheyArrive) {
  // References are given from the oldest ancestor to the parent, so b is placed under a although
  // neither has arrived.
  File({{"c", {"a", "b"}, 3}, {"d", {"a", "b"}, 2}});
  EXPECT_EQ(Shape(), "?a(?b(d c))");
  // A placeholder has no subject of its own and shows that of d, the older of the two replies
  // below it.
  EXPECT_EQ(Item("a").GetSubject(), "d");
  File({{"a"}});
  EXPECT_EQ(Shape(), "a(?b(d c))");
  // These are a, c and d. The placeholder b isn't present, so it doesn't count.
  EXPECT_EQ(list->unread(), 3);
}

TEST_F(ItemListTest, RepliesWithoutAncestorsGoUnderTheirSubject) {
  File({{"b", {"x"}, 2, "Re: cats"}, {"c", {"y"}, 3, "Re: cats"}, {"e", {}, 4, "cats"}});
  // Both ancestors are missing, and the common subject links y below b. The last article has the
  // same subject but is no reply, so it starts its own thread.
  EXPECT_EQ(Shape(), "?x(b(~?y(c))) e");
  File({{"a", {}, 1, "cats"}});
  // Once an older article without "Re:" is there, both placeholders move below it. The later e
  // still stands alone.
  EXPECT_EQ(Shape(), "a(~?x(b) ~?y(c)) e");
}

TEST_F(ItemListTest, ReferencesInACircleStillMakeATree) {
  File({{"a", {"c"}, 1}, {"b", {"a"}, 2}, {"c", {"b"}, 3}, {"d", {"d"}, 4}});
  // Following the references leads from a to c to b and back to a. The link from b to a is the one
  // given up, which makes b the head; d refers to itself and simply has no parent.
  EXPECT_EQ(Shape(), "b(c(a)) d");
}

TEST_F(ItemListTest, ThePartsOfAPostingAreOneThreadAndAreCollectedWhenAllAreThere) {
  File({{"p3", {}, 1, "cat.jpg (3/3)"},
        {"p1", {}, 2, "cat.jpg (1/3)"},
        {"q2", {}, 3, "cat.jpg (2/3)", "alt.test", "e@x.org"}});
  // Part 3 is the head because it is the oldest. The article q2 has a fitting number but another
  // sender, so it isn't joined.
  EXPECT_EQ(Shape(), "p3(~p1) q2");
  // The result has a value but no parts: the texts could be read, only part 2 of this sender is
  // missing.
  EXPECT_TRUE(Item("p1").CollectParts()->empty());
  File({{"p2", {}, 4, "cat.jpg (2/3)"}});
  // The parts come by their number, not by date or by their place in the tree.
  EXPECT_EQ(*Item("p3").CollectParts(), (std::vector{&Item("p1"), &Item("p2"), &Item("p3")}));
}

TEST_F(ItemListTest, RowsGoByDateAndBranchesHaveLanes) {
  File({{"a"}, {"b", {"a"}, 1}, {"d", {"a"}, 2}, {"c", {"a", "b"}, 3}, {"early", {"d"}, -5}, {"z", {}, 9}});
  EXPECT_EQ(list->CountRows(), 2);
  // While the thread is collapsed, its replies share the row of its head.
  EXPECT_EQ(list->RowOf(Item("c")), 0);
  ThreadNode& thread = *Item("a").thread;
  list->SetCollapsed(thread, false);
  std::string rows;
  // The loop ends when ItemAtRow finds nothing after the last row. RowOf must be its exact inverse
  // for each row on the way.
  for (int row = 0; const ItemNode* item = list->ItemAtRow(row); row++) {
    rows += Name(*item) + std::to_string(item->lane) + " ";
    EXPECT_EQ(list->RowOf(*item), row);
  }
  // The article "early" has the oldest date but can't stand above its parent, so it follows d
  // directly. It stays in lane 1, which d opened, while c goes on in lane 0 below b.
  EXPECT_EQ(rows, "a0 b0 d1 early1 c0 z0 ");
  EXPECT_EQ(thread.LineTarget(1, 0), nullptr);
  // The arguments are lane and row. In row 1, that of b, lane 1 passes by on its way down to d; in
  // row 2, that of d, lane 0 leads on to c.
  EXPECT_EQ(thread.LineTarget(1, 1), &Item("d"));
  EXPECT_EQ(thread.LineTarget(0, 2), &Item("c"));
  EXPECT_EQ(thread.LineTarget(1, 4), nullptr);
}

TEST_F(ItemListTest, AReloadKeepsTheOrderAndResortingFollowsTheClasses) {
  File({{"a", {}, 1}, {"b", {}, 2}, {"c", {}, 3}, {"d", {}, 4}});
  Item("a").thread->Classify(ItemNode::kUninteresting);
  Item("b").SetRead(true, true);
  Item("d").thread->Classify(ItemNode::kInteresting);
  list->SetCollapsed(*Item("d").thread, false);
  File({{"e", {"d"}, 5}, {"f", {}, 6}});
  // The new reply joins its thread and f goes to the end, but nothing moves up or down until
  // Resort is called.
  EXPECT_EQ(Shape(), "a b c d(e) f");
  // Six rows show that d's thread stayed open over the update; collapsed, it would give five.
  EXPECT_EQ(list->CountRows(), 6);
  // Unread are c, d, e and f, since a is uninteresting and b is read. Of these d and e are
  // interesting: the reply took over its thread's class.
  EXPECT_EQ(list->unread(), 4);
  EXPECT_EQ(list->unread_interesting(), 2);
  list->Resort();
  // Interesting threads come first, then unread ones, read ones and uninteresting ones. Opening
  // the list sorts in the same way.
  EXPECT_EQ(Shape(), "d(e) c f b a");
  Reopen();
  EXPECT_EQ(Shape(), "d(e) c f b a");
}

TEST_F(ItemListTest, ABrokenThreadStaysSoUntilItIsRejoined) {
  File({{"a"}, {"b", {"a"}, 1}, {"c", {"a", "b"}, 2}, {"z", {}, 9}});
  ASSERT_TRUE(list->BreakThread(Item("b")));
  // The reply c names both a and b, but stays with its parent b and isn't drawn back to a.
  EXPECT_EQ(Shape(), "a b(c) z");
  Reopen();
  EXPECT_EQ(Shape(), "a b(c) z");
  ASSERT_TRUE(list->RejoinThread(Item("b")));
  EXPECT_EQ(Shape(), "a(b(c)) z");
}

TEST_F(ItemListTest, AnArticleThatIsGoneStaysOnlyForItsReplies) {
  File({{"a"}, {"b", {"a"}, 1}, {"z", {}, 9}});
  ASSERT_TRUE(home.news_spool.UnfileArticle(Item("a").message));
  ASSERT_TRUE(Item("z").Remove());
  // The first article was unfiled behind the list's back and still counts, while Remove took z out
  // of the count at once. That leaves a and b until the update.
  EXPECT_EQ(list->unread(), 2);
  ASSERT_TRUE(list->UpdateNow());
  EXPECT_EQ(Shape(), "?a(b)");
  EXPECT_EQ(list->unread(), 1);
}

TEST_F(ItemListTest, LoadingInPortionsChangesNothingUntilTheEnd) {
  for (const char* id : {"a", "b", "c"}) FileTestArticle(home.news_spool, {id});
  // Two of three articles have been read, so there is more to do, and no row is shown yet.
  EXPECT_EQ(list->Update(2), ItemList::Step::kMore);
  EXPECT_EQ(list->CountRows(), 0);
  // An invalidation that comes while loading doesn't stop it, but it isn't lost either: the list
  // finishes and is still out of date.
  list->Invalidate();
  EXPECT_EQ(list->Update(2), ItemList::Step::kDone);
  EXPECT_EQ(list->CountRows(), 3);
  EXPECT_FALSE(list->IsUpToDate());
}

TEST_F(ItemListTest, ACrossPostedArticleIsReadInEveryGroup) {
  AddTestGroup(home.news, "alt.other");
  File({{.id = "a", .groups = "alt.test,alt.other"}});
  const std::shared_ptr<ItemList> other = Open("alt.other");
  // Hold hands out the item for a command to work on. What is done through it must still reach the
  // nodes in both lists.
  ASSERT_TRUE(list->Hold(Item("a"))->SetRead(true, true));
  EXPECT_EQ(list->unread() + other->unread(), 0);
  ASSERT_TRUE(Item("a", other.get()).SetRead(false, true));
  EXPECT_EQ(list->unread() + other->unread(), 2);
}

TEST_F(ItemListTest, ARequestShowsInEveryGroupWhoseArticlesReferToIt) {
  AddTestGroup(home.news, "alt.other");
  File({{.id = "a", .has_body = false}, {.id = "b", .references = {"a"}, .groups = "alt.test,alt.other"}});
  const std::shared_ptr<ItemList> other = Open("alt.other");
  // In alt.other the article is only a placeholder, since just b was posted there. It can be
  // requested all the same.
  ASSERT_TRUE(Item("a", other.get()).Request());
  EXPECT_TRUE(Item("a").Is(ItemNode::kRequested));
  ASSERT_TRUE(Item("a").CancelRequest());
  EXPECT_FALSE(Item("a", other.get()).Is(ItemNode::kRequested));
}

TEST_F(ItemListTest, RequestsAreToldOnceWhenTheyHaveEnded) {
  File({{.id = "a", .has_body = false}, {.id = "b", .has_body = false}});
  Item("a").SetRead(true, true);
  ASSERT_TRUE(Item("a").Request() && Item("b").Request());
  // The request has cleared the read mark, and while the body is missing this call changes
  // nothing, though it reports success.
  Item("a").SetRead(true, true);
  Reopen();
  EXPECT_TRUE(Item("a").Is(ItemNode::kRequested) && !Item("a").IsRead() && IsWanted("a"));
  EXPECT_EQ(list->unread(), 0);

  message::TextBlocks body;
  body.Append("Here");
  ASSERT_TRUE(home.news_spool.CompleteArticle(Item("a").message, {.body = &body}));
  // The requests are taken from the news base only; the user's own file still has them. From that
  // difference the update learns that they have ended, and the text decides how.
  ASSERT_TRUE(home.news.RemoveRequest("a@test") && home.news.RemoveRequest("b@test") && list->UpdateNow());
  const ItemList::RequestResults results = list->TakeRequestResults();
  EXPECT_EQ(results.arrived, std::vector<std::string>{"a"});
  EXPECT_EQ(results.unavailable, std::vector<std::string>{"b"});
  // Only a counts now. An article that was requested in vain isn't unread.
  EXPECT_EQ(list->unread(), 1);
  Reopen();
  EXPECT_TRUE(list->TakeRequestResults().unavailable.empty());
  EXPECT_TRUE(Item("b").Is(ItemNode::kUnavailable));
}

TEST_F(ItemListTest, AMarkThatCannotBeStoredIsNotShown) {
  File({{.id = "a", .has_body = false}});
  ASSERT_TRUE(user_news.Close());
  EXPECT_FALSE(Item("a").Request());
  EXPECT_FALSE(Item("a").SetRead(true, false));
  EXPECT_FALSE(Item("a").thread->Classify(ItemNode::kInteresting));
  EXPECT_EQ(Item("a").marks, 0);
  // Request writes to the news base before it tries the user's file, so the base must have undone
  // its entry when the transaction wasn't committed.
  EXPECT_FALSE(IsWanted("a"));
}

TEST_F(ItemListTest, ThreadMarksReachLaterRepliesAndUninterestingCancelsRequests) {
  File({{.id = "a", .has_body = false}});
  ASSERT_TRUE(Item("a").thread->RequestAll());
  File({{.id = "b", .references = {"a"}, .has_body = false}});
  // The mark was set on a, but the base finds it for the reply that came later.
  EXPECT_EQ(home.news.CountThreadRequests(Item("b").message), 1u);
  EXPECT_TRUE(Item("b").Is(ItemNode::kInteresting));
  ASSERT_TRUE(Item("a").thread->Classify(ItemNode::kUninteresting));
  EXPECT_FALSE(IsWanted("a"));
  EXPECT_EQ(home.news.CountThreadRequests(Item("b").message), 0u);
}

TEST_F(ItemListTest, AKilledThreadKeepsItsHeaders) {
  File({{"a"}, {"b", {"a"}, 1}});
  // Within ChangeFile the list makes the changes itself, so the poll afterwards must not find it
  // out of date.
  list->ChangeFile([&] { ASSERT_TRUE(Item("a").thread->Kill()); });
  list->PollChanges();
  EXPECT_TRUE(list->IsUpToDate());
  Reopen();
  EXPECT_EQ(Shape(), "a(b)");
  EXPECT_TRUE(Item("b").Is(ItemNode::kKilled) && Item("b").Is(ItemNode::kThreadKilled) && !Item("b").HasText());
  ASSERT_TRUE(Item("a").thread->Unkill());
  // Unkilling brings the texts back by requesting them again.
  EXPECT_TRUE(IsWanted("b"));
  EXPECT_EQ(home.news.CountThreadKills(Item("b").message, list->id()), 0u);
}

TEST_F(ItemListTest, WhatOthersReadOrSomebodyKeepsIsGoneOnlyForTheUser) {
  File({{"a"}, {"b", {"a"}, 1}, {"kept", {"a"}, 2}});
  ASSERT_TRUE(Item("kept").KeepForever(true));
  ASSERT_TRUE(home.news.AddReader(list->id(), 2));
  ASSERT_TRUE(Item("a").thread->Kill() && Item("b").Remove());
  EXPECT_EQ(list->unread(), 0);
  Reopen();
  EXPECT_EQ(Shape(), "a(kept)");
  // The flags are read from the news base, which all users share. The list would only tell what
  // this user sees.
  for (const char* id : {"a", "b", "kept"})
    EXPECT_TRUE(home.news.FindByMessageId(std::string(id) + "@test")->flags & store::kArticleHasBody) << id;

  // With the last other reader goes all but what is kept.
  ASSERT_TRUE(home.news.RemoveUserReaders(2));
  // The thread is already marked as killed, but its bodies were spared, so killing it again must
  // still take them.
  ASSERT_TRUE(Item("a").thread->Kill());
  EXPECT_TRUE(!Item("a").HasText() && Item("kept").HasText());
}

TEST_F(ItemListTest, ThreadsThatWereKilledCountNoMoreOnceTheUserHasLeft) {
  File({{"a"}, {.id = "b", .has_body = false}});
  ASSERT_TRUE(Item("a").thread->Kill());
  ASSERT_TRUE(user_news.ReleaseKills({list->id()}));
  EXPECT_TRUE(home.news.GroupsWithKilledThreads()->empty());

  // SetThreadMark does nothing when a node already has the mark it is given, so the old one is
  // cleared before the thread is killed again.
  ASSERT_TRUE(Item("a").SetThreadMark(0) && Item("a").thread->Kill() && Item("b").thread->RequestAll());
  const std::uint32_t requested = Item("b").message;
  ASSERT_TRUE(user_news.Close());
  // This works from the file's path alone, with the user's own object closed, and clears kills,
  // thread requests and single requests from the shared base.
  ASSERT_TRUE(store::UserNewsFile().ReleaseAll(folder.Path("USERNEWS"), home.news));
  EXPECT_TRUE(home.news.GroupsWithKilledThreads()->empty());
  EXPECT_EQ(home.news.CountThreadRequests(requested), 0u);
  EXPECT_FALSE(IsWanted("b"));
}

TEST_F(ItemListTest, AThreadThatWasKilledInOneGroupCanBeUnkilledInAnother) {
  AddTestGroup(home.news, "alt.other");
  File({{"a"}, {.id = "b", .references = {"a"}, .groups = "alt.test,alt.other"}});
  ASSERT_TRUE(Item("a").thread->Kill());
  list.reset();
  list = Open("alt.other");
  // The kill was stored for alt.test, but it is undone from a list with another group id. No group
  // may be left with it.
  ASSERT_TRUE(Item("b").thread->Unkill());
  EXPECT_TRUE(home.news.GroupsWithKilledThreads()->empty());
}

TEST_F(ItemListTest, AnArticleIsStoredAgainWithoutItsAttachment) {
  File({{.id = "a", .body = {"Before", "begin 644 x", "`", "end", "After"}}});
  // The lines are counted from the top of the article, headers included, and the last one belongs
  // to the range: 7 to 9 are "begin", the grave accent and "end".
  ASSERT_TRUE(Item("a").StoreReassembled({{.first_line = 7, .last_line = 9, .summary = "a file"}}, {}));
  Reopen();
  for (const auto& [word, is_there] : {std::pair{"Before", true}, {"After", true}, {"begin 644", false}})
    EXPECT_EQ(Item("a").MatchesSearch({items::ItemSearch::In::kText, word})->found, is_there) << word;
}

TEST_F(ItemListTest, AFileInSeveralPartsIsRemovedFromAllOfThem) {
  const std::string data = "M" + std::string(60, '!');
  File({{.id = "p1", .subject = "cat.jpg (1/3)", .body = {"Before", "begin 644 cat.jpg", data, data, data, data, data}},
        {.id = "p2", .subject = "cat.jpg (2/3)", .body = {"Between", data, data, data, data, data}},
        {.id = "p3", .subject = "cat.jpg (3/3)", .body = {data, data, data, data, data, "`", "end", "After"}}});
  std::vector<std::uint32_t> parts{Item("p1").message, Item("p2").message, Item("p3").message};
  message::RecordedText text;
  message::RecordedParts files;
  message::RecordedDocument document(message::ReadPurpose::kReading);
  // The result doesn't matter here, only the files that were recorded while the three parts were
  // read as one.
  static_cast<void>(Item("p2").OpenSectionsInReader(parts, {.text = &text, .parts = &files, .document = &document}));
  ASSERT_FALSE(files.files.empty());
  const message::EncodedFileInfo& file = files.files[0];
  // The end of `lines` is exclusive and `last_line` is not, hence the subtraction. The lines in
  // the other parts go along as `further_lines`.
  ASSERT_TRUE(Item("p2").StoreReassembled({{.first_line = file.lines.begin,
                                            .last_line = file.lines.end - 1,
                                            .summary = "a file",
                                            .further_lines = file.further_lines}},
                                          parts));
  Reopen();
  for (const auto& [word, is_there] :
       {std::pair{"Before", true}, {"a file", true}, {"Between", true}, {"After", true}, {"M!!!", false}})
    EXPECT_EQ(Item("p2").MatchesSearch({items::ItemSearch::In::kText, word})->found, is_there) << word;
  EXPECT_FALSE(Item("p1").HasText() || Item("p3").HasText());
}

TEST_F(ItemListTest, ScoresBlockArticlesAndWatchThreads) {
  std::ofstream(folder.Path("SCORE")) << "/spam/s :i\n/eve@/a :s\n";
  ASSERT_TRUE(scores.Load(folder.Path("SCORE")));
  File({{"spam", {}, 1}, {"a", {}, 2}, {"b", {}, 3}, {"c", {"b"}, 4, "", "alt.test", "eve@example.org"}});
  // By date the order would be spam, a, b. The rule for the sender of c lifts its whole thread to
  // the top, and the rule for the subject puts the oldest article last and out of the unread
  // count.
  EXPECT_EQ(Shape(), "b(c) a spam");
  EXPECT_EQ(list->unread(), 3);
  ASSERT_TRUE(list->MarkAllRead());
  Reopen();
  EXPECT_EQ(list->unread(), 0);
}

}  // namespace
}  // namespace mailapp
