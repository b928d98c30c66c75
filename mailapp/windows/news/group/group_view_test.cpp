/*
 * Drives the view with keys and commands on a small group, and checks rows, glyphs, alerts and
 * stored kill rules. Input for a dialog and answers to alerts are set up before the step that
 * brings the dialog or alert up, because that step returns only when they are closed. The last
 * test needs no window and checks the rules made from subjects.
 */
#include "mailapp/windows/news/group/group_view.h"

#include "mailapp/windows/news/group/group_row.h"
#include "mailapp/windows/news/kill/group_kill_rules.h"
#include "mailapp/windows/news/kill/kill_dialog.h"
#include "mailapp/windows/news/kill/kill_rule_editor.h"
#include "mailapp/windows/news/kill/kill_rules_dialog.h"
#include "mailapp/windows/news/testing/news_fixture.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class GroupViewTest : public NewsFixture {
 protected:
  // Two threads: a(b(c)) and z.
  void SetUp() override {
    NewsFixture::SetUp();
    // Filed before the group is opened, so each test starts with both threads collapsed and four
    // unread articles.
    File({{.id = "a"},
          {.id = "b", .references = {"a"}, .minute = 1},
          {.id = "c", .references = {"a", "b"}, .minute = 2},
          {.id = "z", .minute = 3}});
    PressKey('N', MK_CONTROL);
  }
  static ItemNode& Row(int row) { return *view().list()->ItemAtRow(row); }
  // One letter for each visible row, as the subjects here are the same as the ids.
  static std::string Rows() {
    std::string rows;
    for (int row = 0; row < view().row_count(); row++) rows += Row(row).GetSubject().value_or("?");
    return rows;
  }
  static std::vector<std::string> Rules() {
    store::KillRules in_force;
    std::vector<std::string> rules;
    // Loaded from the base each time, so a rule that was only entered in a dialog doesn't count.
    const auto stored = GroupKillRules(base(), in_force, view().list()->id()).Load();
    for (const store::KillRule& rule : stored.value()) rules.push_back(DescribeKillRule(rule));
    return rules;
  }
};

TEST_F(GroupViewTest, ACommandOnACollapsedThreadActsOnAllOfIt) {
  EXPECT_EQ(Rows(), "az");
  RunCommand(command::kMarkRead);
  // Of the four unread articles a, b and c are now read, which leaves z.
  EXPECT_EQ(view().list()->unread(), 1);
  RunCommand(command::kExpandAllThreads);
  EXPECT_EQ(Rows(), "abcz");
  view().SelectOnly(1);
  RunCommand(command::kMarkUnread);
  EXPECT_EQ(view().list()->unread(), 2);
  view().SelectOnly(2);
  PressKey(VK_F8);
  // Article c was read before it was kept. An unread one would go on showing the unread glyph.
  EXPECT_EQ(StatusGlyph(Row(2)), kGlyphKept);
}

TEST_F(GroupViewTest, AReplyFarToTheRightComesIntoView) {
  std::vector<TestArticle> replies;
  // All of them answer the same article, so the lines need many lanes and the last reply lies far
  // to the right.
  for (int i = 0; i < 100; i++)
    replies.push_back({.id = "r" + std::to_string(i), .references = {"a"}, .minute = 5 + i});
  File(replies);
  RunCommand(command::kExpandAllThreads);
  view().SelectOnly(view().list()->RowOf(*view().list()->threads().front()->items().back()));
  EXPECT_GT(view().GetScrollPosition().x, 0);
  view().SelectOnly(0);
  EXPECT_EQ(view().GetScrollPosition().x, 0);
}

TEST_F(GroupViewTest, ThreadsKeepTheirPlacesUntilRefresh) {
  view().SelectOnly(1);
  // Makes z interesting, which would put it first if the threads were sorted now.
  PressKey('I', MK_CONTROL);
  EXPECT_EQ(Rows(), "az");
  RunCommand(command::kRefreshGroup);
  EXPECT_EQ(Rows(), "za");
}

TEST_F(GroupViewTest, ABrokenThreadCanBeRejoined) {
  RunCommand(command::kExpandAllThreads);
  view().SelectOnly(1);
  RunCommand(command::kBreakThread);
  // The thread a(b(c)) has become a and b(c), beside z.
  EXPECT_EQ(view().list()->threads().size(), 3u);
  RunCommand(command::kRejoinThread);
  EXPECT_EQ(view().list()->threads().size(), 2u);
  EXPECT_EQ(view().CurrentArticle()->GetSubject(), "b");
}

TEST_F(GroupViewTest, AThreadBrokenInTheReaderIsSelectedInTheList) {
  PressKey(VK_RETURN);
  RunCommand(command::kNextItem);
  RunCommand(command::kBreakThread);
  // The list was collapsed, so b had no row of its own until it headed a thread. Now it comes
  // right after a.
  EXPECT_EQ(view().current_row(), 1);
  EXPECT_TRUE(view().IsRowSelected(1));
}

TEST_F(GroupViewTest, TheReaderStepsThroughThreadsAndSaysWhereTheyEnd) {
  PressKey(VK_RETURN);
  // Opening read a; the three steps read b, c and z. Only the fourth finds nothing more.
  for (int i = 0; i < 3; i++) RunCommand(command::kNextItem);
  EXPECT_EQ(view().list()->unread(), 0);
  EXPECT_THAT(alerts, IsEmpty());
  RunCommand(command::kNextItem);
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("No more articles")));
}

TEST_F(GroupViewTest, ANewArticleAppearsButSeveralSelectedRowsAreNotDisturbedUnasked) {
  PressKey(VK_RETURN);
  PressKey('N', MK_CONTROL);  // The reader stays open behind the list.
  File({{.id = "m", .minute = 4}});
  EXPECT_EQ(Rows(), "azm");
  // From here on two rows are selected, so the next change is no longer taken over unasked.
  PressKey(VK_DOWN, MK_SHIFT);
  // The question comes up while the article is being filed.
  answers = {IDNO};
  File({{.id = "n", .minute = 5}});
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("have changed")));
  EXPECT_EQ(Rows(), "azm");
  // An explicit refresh overrides the refusal.
  RunCommand(command::kRefreshGroup);
  EXPECT_EQ(Rows(), "azmn");
}

TEST_F(GroupViewTest, AKilledArticleCanBeRequestedAndARemovedOneIsGone) {
  view().SelectOnly(1);
  Press(kill_dialog::kKillArticle);
  PressKey(VK_F9);
  EXPECT_EQ(StatusGlyph(Row(1)), kGlyphKilled);
  PressKey('Q', MK_CONTROL);
  // The article is still killed, but a request takes precedence in its glyph.
  EXPECT_EQ(StatusGlyph(Row(1)), kGlyphRequested);
  RunCommand(command::kCancelRequest);
  EXPECT_NE(StatusGlyph(Row(1)), kGlyphRequested);

  // Removing takes the row away, while killing alone left it in the list.
  Press(kill_dialog::kRemoveArticle);
  answers = {IDYES};
  PressKey(VK_F9);
  EXPECT_EQ(Rows(), "a");
}

TEST_F(GroupViewTest, OnlySoundKillRulesThatWereConfirmedAreStored) {
  Press(kill_dialog::kKillAuthor);
  PressKey(VK_F9);
  EXPECT_THAT(Rules(), ElementsAre(HasSubstr("dora@example.org")));

  // Cancel goes first, so the count must stay at the one rule from above before OK raises it to
  // two.
  for (const unsigned end : {IDCANCEL, IDOK}) {
    Press(kill_dialog::kReviewRules);
    Press(KillRulesDialog::kAdd);
    // The open bracket makes the expression invalid, so the first OK brings up the single alert
    // expected below and the editor stays open for the second.
    Type(KillRuleEditor::kFirstField + unsigned{store::KillRule::kExpression}, "/(");
    Press(IDOK);
    Type(KillRuleEditor::kFirstField + unsigned{store::KillRule::kLineLimit}, "200");
    Press(IDOK);
    Press(end);
    alerts.clear();
    PressKey(VK_F9);
    EXPECT_THAT(alerts, testing::SizeIs(1));
    EXPECT_EQ(Rules().size(), end == IDOK ? 2u : 1u);
  }
}

// Tries the rule on an article of which nothing but the subject is known.
bool Kills(const store::KillRule& rule, const std::string& subject) {
  store::RuleFields fields;
  fields.Add('s', subject);
  return rule.Matches(fields, 0);
}

TEST(KillRuleTest, ASubjectStandsForItselfWhateverSignsItHas) {
  // These signs have a meaning in regular expressions or set off an expression. The second check
  // below catches a rule that matches everything, as a bare ".*" would.
  for (const std::string subject : {"a/b", "*", "What? (1+1) [x] ^$ \\ |", ".*/ or /"}) {
    const std::optional<store::KillRule> rule = RuleAgainstSubject(1, subject);
    ASSERT_TRUE(rule) << subject;
    EXPECT_TRUE(Kills(*rule, subject)) << subject;
    EXPECT_FALSE(Kills(*rule, "Something else")) << subject;
  }
}

}  // namespace
}  // namespace mailapp
