/*
 * Fills a fresh household with thirty articles in a newsgroup and a mailing list, withdraws some,
 * marks others and takes one out, then rebuilds the news files and compares. SetUp turns the state
 * into lines of text, and after each rebuild the same lines must come out again. The rebuild runs
 * twice: first beside the old base, then with the base deleted, on the files that the first run
 * has made.
 */
#include "store/setup/news_salvage.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "core/kit/message_id.h"
#include "core/records/program_kind.h"
#include "store/setup/create_installation.h"
#include "store/setup/store_check.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;
constexpr int kArticles = 30;
// Both numbers divide by 3, so both copies go to !cooks. Article 27 carries the Message-ID of
// article 3.
constexpr int kFirstInList = 3, kSentOn = 27;  // one letter that has come into the list twice

class NewsSalvage : public testing::Test {
 protected:
  void SetUp() override {
    SetProgramKind(ProgramKind::kMail);
    ProfileStore settings;
    ASSERT_TRUE(CreateInstallation({folder.Path("home"), "Ann", "ann", "example.com", ""}, settings));
    paths = DataPaths::Read(settings);
    UserFiles files;
    Open(files);
    const Installation& home = files.installation();
    ASSERT_TRUE(home.news->StoreGroup({.name = "news.unread"}));
    for (const char* name : {"news.test", "!cooks"}) {
      std::optional<std::uint32_t> group = home.news->StoreGroup({.name = name, .keep_period = 86400});
      ASSERT_TRUE(group && home.news->Subscribe(*group) && home.news->AddReader(*group, 1));
    }
    for (int i = 0; i < kArticles; ++i) {
      // Article 9 names article 4 and a lost one that is never filed; article 0 names itself.
      Texts lines{"From: cleo@example.org", "Subject: plan", "Message-ID: " + Id(i == kSentOn ? kFirstInList : i),
                  "References: <lost@example.org> " + Id(i / 2),
                  i % 3 ? "Newsgroups: news.test" : "X-Mailing-Lists: !cooks"};
      // Both copies have the same Message-ID; this line is what tells the second from the first.
      if (i == kSentOn) lines.push_back("Resent-Message-ID: " + NewMessageId(1, "example.com"));
      MessageHeader header(true);
      header.ParseHeaders(lines);
      TextBlocks body;
      body.Append("Hello " + std::to_string(i));
      std::optional<NewsSpool::Filed> filed =
          home.news_spool->FileArticle({&header, {.header = lines, .has_empty_line = true, .body = &body}});
      ASSERT_TRUE(filed && filed->message);
      // Articles 0, 5, 10, 15, 20 and 25 are withdrawn, and 0, 7, 14, 21 and 28 are marked, so
      // article 0 is both.
      if (i % 5 == 0) {
        ASSERT_EQ(home.news_spool->WithdrawArticle(filed->message, false), Found::kFound);
      }
      if (i % 7 == 0) {
        ASSERT_TRUE(home.user_news->SetMarked(filed->message));
      }
    }
    // Article 11 was neither withdrawn nor marked, but articles 22 and 23 refer to it. Its removal
    // makes the expected count 29.
    ASSERT_TRUE(home.news_spool->UnfileArticle(home.news->FindByMessageId(Id(11))->number));
    ASSERT_EQ(CheckStore(home), Texts());
    before = Describe(files);
  }

  static std::string Id(int i) { return "<" + std::to_string(i) + "@example.org>"; }
  void Open(UserFiles& files) {
    ASSERT_EQ(files.SignOn(paths, "ann", ""), UserFiles::SignedOn::kDone);
    ASSERT_TRUE(files.Open());
  }
  // Each group's articles with their numbers, flags and marks.
  static Texts Describe(UserFiles& files) {
    const Installation& home = files.installation();
    Texts texts;
    NewsGroup group;
    while (home.news->FindNextListedGroup(group.number, group) == Found::kFound) {
      texts.push_back(group.name + " " + std::to_string(group.number));
      std::optional<GroupFiles::Handle> file = home.groups->Acquire(group.number);
      EXPECT_TRUE(file && *file);
      if (!file || !*file) continue;
      IndexKey position;
      StoredRecord record;
      while ((*file)->NextArticle(position, record) == Found::kFound) {
        ArticleRecord article(record.bytes);
        texts.push_back(home.news->GetMessageIdText(article.message())->text + " " + std::to_string(article.message()) +
                        " " + std::to_string(article.flags()) +
                        (home.user_news->FindMark(article.message()) == Found::kFound ? " marked" : ""));
      }
    }
    return texts;
  }

  TestFolder folder;
  DataPaths paths;
  Texts before;
};

TEST_F(NewsSalvage, ArticlesKeepTheirNumbersAndMarks) {
  for (bool with_base : {true, false}) {
    ScriptedPrompts prompts;
    if (!with_base) {
      // The new base from the first pass is deleted here, so what is kept now comes from the other
      // files.
      ASSERT_TRUE(DeleteFile(paths.NewsBase()));
    }
    std::optional<SalvagedNews> result = SalvageNews(paths);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->has_old_base, with_base);
    // The second copy of the letter counts on its own: 30 filed less the one taken out.
    EXPECT_EQ(result->articles, kArticles - 1u);
    EXPECT_EQ(result->lost, 0u);
    UserFiles files;
    Open(files);
    EXPECT_EQ(CheckStore(files.installation()), Texts());
    EXPECT_EQ(Describe(files), before);
    EXPECT_TRUE(prompts.shown.empty());
  }
}

}  // namespace
}  // namespace store
