/*
 * Drives a news stand with keys, commands and prepared answers to boxes, then checks its group
 * names, unread totals, titles and alert texts. The fixture supplies a stand named "News" whose
 * settings list alt.test and alt.other, in that order. Tests fill answers before a step that asks
 * something and read alerts after it. Some tests end and start the program again, or build a
 * second stand from the same settings, to see what has been stored.
 */
#include "mailapp/windows/news/stand/news_stand.h"

#include "mailapp/display/parts/part_view.h"
#include "mailapp/shell/lists/search_dialog.h"
#include "mailapp/windows/news/stand/stand_view.h"
#include "mailapp/windows/news/testing/news_fixture.h"
#include "mailapp/windows/readers/doc_r_text.h"
#include "store/news/group_file.h"
#include "store/spool/news_spool.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class NewsStandTest : public NewsFixture {
 protected:
  // Name and unread count in the order of the stand, so one comparison checks order and counts
  // together.
  static std::vector<std::string> Groups() {
    std::vector<std::string> groups;
    for (const auto& list : stand().groups()) groups.push_back(list->name() + " " + std::to_string(list->unread()));
    return groups;
  }
  // Needs a current article in the group view, as the result is dereferenced unchecked.
  static std::string Current() { return *view().CurrentArticle()->GetSubject(); }
};

TEST_F(NewsStandTest, NextUnreadLeadsThroughAllGroupsAndACrossPostingIsReadOnce) {
  File({{.id = "both", .groups = "alt.test,alt.other"},
        {.id = "reply", .references = {"both"}, .minute = 1},
        {.id = "other", .minute = 2, .groups = "alt.other"}});
  EXPECT_THAT(Groups(), ElementsAre("alt.test 2", "alt.other 2"));

  std::vector<std::string> read;
  // Some presses only select a group or an article, so a falling total tells which ones opened
  // something. The limit of ten ends the loop if the closing alert never comes.
  for (int presses = 0; presses < 10 && alerts.empty(); presses++) {
    const int before = stand().GetTotals().unread;
    PressKey('U', MK_CONTROL);
    if (stand().GetTotals().unread < before) read.push_back(Current());
  }
  // "both" was unread in the two groups, but reading it in alt.test has marked it in alt.other
  // too.
  EXPECT_THAT(read, ElementsAre("both", "reply", "other"));
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("All articles have been read")));
}

TEST_F(NewsStandTest, NextUnreadFindsWhatArrivedWhileAnArticleWasOpen) {
  File({{.id = "one"}, {.id = "other", .groups = "alt.other"}});
  PressKey('N', MK_CONTROL);
  PressKey(VK_RETURN);
  // The list behind the open reader doesn't have this reply yet. NextUnread has to refresh it and
  // look again before it goes on to alt.other, which has an unread article as well.
  File({{.id = "reply", .references = {"one"}, .minute = 1}});
  PressKey('U', MK_CONTROL);
  EXPECT_EQ(stand().CurrentGroupName(), "alt.test");
  // "one" and "reply" are read, which leaves "other".
  EXPECT_EQ(stand().GetTotals().unread, 1);
}

TEST_F(NewsStandTest, OrderAndMarksOutlastTheProgramAndARemovedGroupIsOfferedForUnsubscribing) {
  File({{.id = "one"}, {.id = "two", .groups = "alt.other"}});
  PressKey('N', MK_CONTROL);
  answers = {IDYES};
  PressKey('L', MK_CONTROL);
  PressKey('S', MK_CONTROL);
  RunCommand(command::kMoveGroupDown);
  ASSERT_TRUE(Restart());
  CountArticles();
  EXPECT_THAT(Groups(), ElementsAre("alt.other 1", "alt.test 0"));

  stand().list_view().SelectOnly(0);
  answers = {IDYES};
  RunCommand(command::kRemoveNewsgroup);
  // Drops what the removal brought up, so that the count at the end covers the restart alone.
  alerts.clear();
  answers = {IDNO};
  ASSERT_TRUE(Restart());
  EXPECT_THAT(Groups(), ElementsAre(HasSubstr("alt.test")));
  EXPECT_THAT(alerts, testing::SizeIs(1));
}

TEST_F(NewsStandTest, ASearchOfTheStandOpensAMatchInAnotherGroup) {
  // The word stands only in the body of "two", so a match proves that the walk went past alt.test
  // and loaded alt.other.
  File({{.id = "one"}, {.id = "two", .groups = "alt.other", .body = {"A curlew"}}});
  Type(SearchDialog::kText, "curlew");
  Press(SearchDialog::kAllItems);
  Press(SearchDialog::kInText);
  Press(SearchDialog::kSearchFirst);
  // StartSearch asks before it goes through several groups, and any answer but IDOK gives it an
  // empty walk.
  answers = {IDOK};
  PressKey(VK_F3);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("may take some time")));
  EXPECT_EQ(ActiveDocument()->GetTitle(), "alt.other");
  EXPECT_TRUE(Exit());
}

TEST_F(NewsStandTest, ADamagedGroupIsNotReadAgainUntilTheUserTries) {
  File({{.id = "one"}});
  const std::string file = paths.news + store::GroupFileName("alt.test", stand().groups().front()->id());
  ASSERT_TRUE(Exit());
  // Makes sure that the junk replaces a real group file and doesn't create one under a wrong path.
  ASSERT_TRUE(std::filesystem::exists(file));
  std::ofstream(file) << "junk";
  ASSERT_TRUE(Start());
  CountArticles();
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("Bad or incompatible")));
  stand().list_view().SelectOnly(0);
  PressKey('N', MK_CONTROL);
  // The user's own attempt adds two alerts to the one from counting.
  EXPECT_THAT(alerts, testing::SizeIs(3));
}

// Articles of which only the headers came. The first's body arrives while it is open; the user asks for the second's
// before the windows have heard of it, and answers the third.
TEST_F(NewsStandTest, AnOpenHeaderShowsWhatWasRequestedAndTheBodyOnceItHasCome) {
  ASSERT_TRUE(AddTestGroup(base(), "alt.headers", store::NewsGroup::kHeadersOnly));
  stand().AddGroups({"alt.headers"});
  File({{.id = "one", .groups = "alt.headers", .has_body = false},
        {.id = "two", .minute = 1, .groups = "alt.headers", .has_body = false},
        {.id = "three", .minute = 2, .groups = "alt.headers", .has_body = false}});
  ASSERT_TRUE(NewsStand::OpenGroup("alt.headers"));
  PressKey(VK_RETURN);
  // Looked up at each call, since kNextItem may bring another document to the front.
  const auto reader = [this] { return dynamic_cast<DocRText*>(ActiveDocument()); };
  ASSERT_TRUE(reader());
  // The states of the two request buttons, for the body and for the thread. They belong to the
  // first object in the text, so this can be called only while that object is there.
  const auto requestable = [&] {
    std::vector<bool> buttons;
    for (const ButtonInfo& button : dynamic_cast<PartView&>(*reader()->text().objects().front()).GetButtons())
      buttons.push_back(button.enabled);
    return buttons;
  };
  // Completes the article in the spool alone. The windows hear of it through ShowNewsChanges.
  const auto fetch_body = [](std::uint32_t article) {
    message::TextBlocks body;
    body.Append("Hello");
    EXPECT_TRUE(GetApp().installation().news_spool->CompleteArticle(article, {.body = &body}));
  };
  EXPECT_THAT(requestable(), ElementsAre(true, true));
  RunCommand(command::kRequestMissingBody);
  EXPECT_THAT(requestable(), ElementsAre(false, true));
  fetch_body(view().CurrentArticle()->message);
  ShowNewsChanges({0});
  Settle();
  EXPECT_EQ(reader()->text().ExportText(), "Hello\n");
  // "one" counts as unread although its new body is on the screen.
  EXPECT_EQ(view().list()->unread(), 3);

  RunCommand(command::kNextItem);
  // Two fewer: "one", which was left, and "two", of which only the header is open. "three"
  // remains.
  EXPECT_EQ(view().list()->unread(), 1);
  RunCommand(command::kRequestMissingThread);
  EXPECT_THAT(requestable(), ElementsAre(false, false));
  fetch_body(view().CurrentArticle()->message);
  // The windows weren't told of this body, so the request itself finds it and has it shown.
  RunCommand(command::kRequestArticle);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("already available")));
  EXPECT_EQ(reader()->text().ExportText(), "Hello\n");

  RunCommand(command::kNextItem);
  RunCommand(command::kRequestMissingBody);
  fetch_body(view().CurrentArticle()->message);
  ShowNewsChanges({0});
  Settle();
  EXPECT_EQ(view().list()->unread(), 1);
  RunCommand(command::kFollowUp);
  // Answering "three" counts as reading it.
  EXPECT_EQ(view().list()->unread(), 0);
}

TEST_F(NewsStandTest, AGroupThatWasClosedToTheUserLeavesTheStand) {
  File({{.id = "a"}});
  ASSERT_TRUE(GetApp().mail().base().WriteNamedEntry("alt.test", store::kNewsOwner, {2}));
  core::GetUserRights().SignOn(GetApp().seat(), 0);
  // KeepsAccess warns and removes the group before any view is switched, so no list is shown
  // afterwards.
  stand().ShowGroup(*stand().groups().front(), NewsStand::Reader::kCloses);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("no longer read this newsgroup")));
  EXPECT_EQ(stand().shown_list(), nullptr);
  EXPECT_THAT(Groups(), ElementsAre("alt.other 0"));
}

TEST_F(NewsStandTest, ARenamedStandStillShowsTheNameOfItsOpenGroup) {
  stand().ShowGroup(*stand().groups().front(), NewsStand::Reader::kCloses);
  stand().Rename("Mine");
  // The new name waits behind the group's name until CloseGroup sets the title from name().
  EXPECT_EQ(stand().GetTitle(), "alt.test");
  stand().CloseGroup();
  EXPECT_EQ(stand().GetTitle(), "Mine");
}

TEST_F(NewsStandTest, AGroupThatSomebodyElseUnsubscribesIsBackWhenItIsSubscribedAgain) {
  core::GetUserRights().SignOn(GetApp().seat(), 0);
  ASSERT_TRUE(base().Unsubscribe(stand().groups().front()->id()));
  NewsStand without("News");
  without.LoadGroups();
  // The name of the lost group must stay in the settings, or the second stand couldn't find it
  // again below.
  EXPECT_EQ(without.groups().size(), 1u);

  ASSERT_TRUE(AddTestGroup(base(), "alt.test"));
  NewsStand with("News");
  with.LoadGroups();
  EXPECT_EQ(with.groups().size(), 2u);
  EXPECT_THAT(alerts, IsEmpty());
}

TEST_F(NewsStandTest, GroupsThatCannotBeReadStayInTheStandsSettings) {
  ASSERT_TRUE(base().Close());
  NewsStand unread("News");
  unread.LoadGroups();
  EXPECT_THAT(unread.groups(), IsEmpty());
  // This stand holds no groups, yet saving it must not wipe the stored names, or one failed start
  // would empty the stand for good.
  unread.SaveGroups();
  EXPECT_THAT(GetApp().settings().GetValues(kNewsStandSection, "News", "newsgroup"),
              ElementsAre("alt.test", "alt.other"));
}

TEST_F(NewsStandTest, AStandCanBeShutWhileAnArticleOfItIsRead) {
  File({{.id = "one"}});
  const std::size_t windows = WindowTitles().size();
  PressKey('N', MK_CONTROL);
  PressKey(VK_RETURN);
  ASSERT_EQ(WindowTitles().size(), windows + 1);
  stand().Shut();
  CountArticles();
  EXPECT_THAT(GetApp().Documents<NewsStand>(), IsEmpty());
  // Reader and stand are both gone: with 2 windows at first, there were 3 with the reader and now
  // there is 1.
  EXPECT_EQ(WindowTitles().size(), windows - 1);
}

}  // namespace
}  // namespace mailapp
