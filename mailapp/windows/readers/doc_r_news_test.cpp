/*
 * Checks the news reader by opening it on a fake article, running commands and comparing what the
 * reader asked of that article. The fake appends a word for each request it notes to a list owned
 * by the fixture, so the list can still be read after the article has gone. One test replaces the
 * article in the middle of a command; the other runs the answering commands and looks at the
 * writer that opens.
 */
#include "mailapp/windows/readers/doc_r_news.h"

#include "mailapp/windows/readers/testing/text_fixture.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Stands in for a news stand: it writes down what it is asked to do.
class NotedArticle : public ArticleSource {
 public:
  NotedArticle(items::MessageItem item, std::vector<std::string>& calls) : item_(std::move(item)), calls_(calls) {}

  Group shown_group{.name = "misc.test"};
  State shown_state{.is_present = true, .refers_to_earlier = true};
  std::function<void()> on_next;

  items::StoredItem* item() override { return &item_; }
  Group group() const override { return shown_group; }
  State state() const override { return shown_state; }
  bool LookForBody() override { return item_.HasText(); }
  std::optional<Parts> CollectParts() override { return Parts(); }
  bool IsRead(std::uint32_t) const override { return false; }
  void SetRead(std::uint32_t, bool read) override { calls_.emplace_back(read ? "read" : "unread"); }
  void GoToArticle(Focus) override {}
  void OpenPrevious(const Parts&) override {}
  // The callback makes the reader drop this article for another while this method still runs.
  // Reading shown_group afterwards works only because the running command shares ownership of the
  // article. An empty on_next would throw, so a test sets it before it runs the command.
  void OpenNext(const Parts&) override {
    on_next();
    calls_.push_back("left " + shown_group.name);  // It still exists.
  }
  void OpenNextUnread() override {}
  void SearchAgain() override {}
  void ClassifyThread(Interest) override {}
  void BreakThread() override {}
  void Keep(bool) override {}
  void Kill() override {}
  void RequestBody(Request) override {}
  void CancelRequest() override {}
  void Decode(const Parts&) override {}
  void Export(const Parts&) override {}
  bool IsReadByOthers() const override { return false; }
  bool RemoveAttachments(const std::vector<items::RemovedPart>&, const Parts&) override { return false; }
  void NoteAnswered(ReplyKind) override { calls_.emplace_back("answered"); }
  void ReportExpired() override {}
  void ReaderClosed() override { calls_.emplace_back("closed"); }

 private:
  items::MessageItem item_;
  std::vector<std::string>& calls_;
};

class NewsReaderTest : public TextFixture {
 protected:
  void TearDown() override { EXPECT_TRUE(Exit()); }

  std::unique_ptr<NotedArticle> Article(const Lines& body) {
    Lines header = HeaderOf("Walks");
    header.push_back("Newsgroups: misc.test");
    return std::make_unique<NotedArticle>(ReceiveMessage(header, body), calls);
  }

  Lines calls;
};

TEST_F(NewsReaderTest, ShowsTheNextArticleInTheSameWindow) {
  auto first = Article({"One"}), second = Article({": Quoted", "Two"});
  first->on_next = [&] { OpenNewsReader(box(), std::move(second)); };
  auto* reader = static_cast<DocRNews*>(OpenNewsReader(box(), std::move(first)));
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->GetTitle(), "misc.test");
  RunCommand(command::kNextItem);
  EXPECT_EQ(NewsReaderOf(box()), reader);
  EXPECT_EQ(Shown(), ": Quoted\nTwo\n");
  EXPECT_EQ(reader->text().At(0)->kind(), BlockKind::kQuoted);
  // ": Quoted" takes positions 0 to 7 and its line end 8, so 9 is the first letter of "Two".
  EXPECT_EQ(reader->text().At(9)->kind(), BlockKind::kPlain);
  // The second "read" precedes "left" because the new article is shown inside OpenNext. There is
  // no "closed", as the window stays open.
  EXPECT_THAT(calls, ElementsAre("read", "read", "left misc.test"));
}

TEST_F(NewsReaderTest, AnswersWhereTheUserChooses) {
  struct Case {
    unsigned command;
    bool is_list, author_wants_mail;
    std::deque<int> answers;
    std::string goes_to;
    bool is_public;
  };
  const std::string author = "Cleo Sample <cleo@example.org>";
  // The author gets mail in the second and fourth cases through the answer to a question, in the
  // last through the command itself, even though the group is a list.
  for (const Case& test : {Case{command::kFollowUp, false, false, {}, "misc.test", true},
                           {command::kFollowUp, false, true, {IDYES}, author, false},
                           {command::kFollowUp, true, false, {}, "cooks@example.org", true},
                           {command::kReplyOrFollowUp, false, false, {uikit::kAlertSecond}, author, false},
                           {command::kReplyByEmail, true, false, {}, author, false}}) {
    auto article = Article({"Hello"});
    article->shown_state.author_wants_mail = test.author_wants_mail;
    if (test.is_list) article->shown_group.mailing_list = {"cooks", "cooks@example.org"};
    ASSERT_TRUE(OpenNewsReader(box(), std::move(article)));
    // Opening the article has already noted "read"; only what the command causes is to be
    // compared.
    calls.clear();
    answers = test.answers;
    RunCommand(test.command);
    ASSERT_TRUE(writer()) << test.goes_to;
    const items::ReplyBuilder header = writer()->ReadHeader();
    EXPECT_EQ(writer()->is_news() ? header.newsgroups : header.to.at(0), test.goes_to);
    EXPECT_THAT(Shown(), HasSubstr(">Hello"));
    // A public answer is noted on the article before its reader closes; a private one leaves only
    // "closed".
    EXPECT_EQ(calls, test.is_public ? (Lines{"answered", "closed"}) : Lines{"closed"});
  }
}

}  // namespace
}  // namespace mailapp
