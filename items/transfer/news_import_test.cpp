/*
 * Sends made-up files through the whole import and compares the three counts, then looks at the
 * text in the spool. The helpers build articles whose id is also their subject, with or without a
 * count in front. A test's imports share one spool, so what an earlier one stored decides whether
 * a later article is new, a duplicate or the missing body.
 */
#include "items/transfer/news_import.h"

#include "core/kit/message_id.h"
#include "items/transfer/message_writer.h"
#include "items/transfer/testing/transfer_fixture.h"

namespace items {
namespace {

std::string ArticleText(const std::string& id, const std::string& body = "Hello\n",
                        const std::string& group = "news.test") {
  // With an empty body even the empty line is left out, so the article is a header only.
  return "From: ben@example.org\nNewsgroups: " + group + "\nSubject: " + id + "\nMessage-ID: <" + id +
         "@example.org>\n" + (body.empty() ? "" : "\n" + body);
}
std::string Counted(const std::string& article) {
  // Each line end is a single "\n" here, so the size of the string is the count the format asks
  // for.
  return "#! rnews " + std::to_string(article.size()) + "\n" + article;
}

class NewsImportTest : public TransferFixture {
 protected:
  void SetUp() override {
    TransferFixture::SetUp();
    std::optional<std::uint32_t> group = home.news->StoreGroup({.name = "news.test"});
    // The group needs a reader, or its articles would be rejected like those of "alt.unread"
    // below.
    ASSERT_TRUE(group && home.news->AddReader(*group, 1) && home.news->Subscribe(*group));
  }
  // "added duplicates rejected"
  std::string Import(const std::string& text) {
    // A new object for each call starts the counts at 0, while the spool keeps its articles.
    NewsImport import(home);
    if (!import.Open(Write(text))) return "can't be opened";
    NewsImport::Result result;
    while ((result = import.ImportSome()) == NewsImport::kMore) {
    }
    import.Close();
    return std::to_string(import.added()) + " " + std::to_string(import.duplicates()) + " " +
           std::to_string(import.rejected()) + (result == NewsImport::kFailed ? " failed" : "");
  }
};

TEST_F(NewsImportTest, AllForms) {
  EXPECT_EQ(Import(Counted(ArticleText("1", "#! rnews 5 is text here\n")) + Counted(ArticleText("2"))), "2 0 0");
  EXPECT_TRUE(TextOf(*home.news_spool, "<1@example.org>").ends_with("\n#! rnews 5 is text here\n"));
  // Article 3 is new, 2 came with the first import, and nobody reads the group of 4.
  EXPECT_EQ(Import("#! rnews\n" + ArticleText("3") + "#! rnews\n" + ArticleText("2") + "#! rnews\n" +
                   ArticleText("4", "Hello\n", "alt.unread")),
            "1 1 1");
  // The empty line in front is skipped, and article 6 ends with the file instead of an "@@@@END".
  EXPECT_EQ(Import("\n" + ArticleText("5") + "@@@@END\n" + ArticleText("6")), "2 0 0");
  EXPECT_TRUE(TextOf(*home.news_spool, "<5@example.org>").ends_with("\n\nHello\n"));
  // The count ends within the header.
  EXPECT_EQ(Import("#! rnews 40\n" + ArticleText("7") + Counted(ArticleText("8"))), "1 0 0");
}

TEST_F(NewsImportTest, ABodyThatComesLater) {
  // Header alone, the same again, then the body, which counts as added, and at last a true
  // duplicate.
  EXPECT_EQ(Import(Counted(ArticleText("1", ""))), "1 0 0");
  EXPECT_EQ(Import(Counted(ArticleText("1", ""))), "0 1 0");
  EXPECT_EQ(Import(Counted(ArticleText("1"))), "1 0 0");
  EXPECT_EQ(Import(Counted(ArticleText("1"))), "0 1 0");
  EXPECT_TRUE(TextOf(*home.news_spool, "<1@example.org>").ends_with("\nHello\n"));
}

// Anybody can write to a list, under any name.
TEST_F(NewsImportTest, LettersOfAListReplaceNothing) {
  const auto group = home.news->StoreGroup({.name = "!cooks", .flags = store::NewsGroup::kMailingList});
  ASSERT_TRUE(group && home.news->AddReader(*group, 1) && home.news->Subscribe(*group));
  const auto letter = [](const std::string& id, const std::string& lines) {
    return Counted("X-Mailing-Lists: !cooks\nFrom: ben@example.org\nSubject: x\nMessage-ID: <" + id +
                   "@example.org>\n" + lines + "\nHello\n");
  };
  const std::string replaces = "Supersedes: <1@example.org>\n";
  EXPECT_EQ(Import(letter("1", "") + letter("2", replaces)), "2 0 0");
  // The list is named in "Newsgroups" this time, and the first letter must still survive.
  EXPECT_EQ(Import(Counted("Newsgroups: !cooks\nFrom: ben@example.org\nSubject: x\nMessage-ID: <3@example.org>\n" +
                           replaces + "\nHello\n")),
            "1 0 0");
  EXPECT_TRUE(TextOf(*home.news_spool, "<1@example.org>").ends_with("\nHello\n"));
  // The same letter sent on has the old Message-ID but counts as new, because of its
  // Resent-Message-ID. The id is made once, so the second import brings the very same letter.
  const std::string sent_on = letter("1", "Resent-Message-ID: " + NewMessageId(1, "example.com") + "\n");
  EXPECT_EQ(Import(sent_on), "1 0 0");
  EXPECT_EQ(Import(sent_on), "0 1 0");
}

TEST_F(NewsImportTest, ArticlesOfAnyLength) {
  std::string body;
  // 200000 bytes of body. The second article is found only if the count is followed to its end.
  for (int i = 0; i < 40000; ++i) body += "line\n";
  EXPECT_EQ(Import(Counted(ArticleText("1", body)) + Counted(ArticleText("2"))), "2 0 0");
  EXPECT_TRUE(TextOf(*home.news_spool, "<1@example.org>").ends_with("\n\n" + body));
}

TEST_F(NewsImportTest, PartsThatComeTogetherAreJoined) {
  const auto part = [](const std::string& number, const std::string& body) {
    return Counted("Content-Type: message/partial; id=x; total=2; number=" + number + "\n" + ArticleText(number, body));
  };
  // The body of part 1 begins with the header of the whole message, whose id the joined text is
  // found by. Joining adds nothing to the counts.
  EXPECT_EQ(Import(part("1", "Message-ID: <whole@example.org>\nSubject: Whole\n\none\n") + part("2", "two\n")),
            "2 0 0");
  EXPECT_TRUE(TextOf(*home.news_spool, "<whole@example.org>").ends_with("\n\none\ntwo\n"));
}

TEST_F(NewsImportTest, WrittenBatchesAreReadAgain) {
  // "From here" and the empty line at the end would show if a batch were marked or closed like a
  // mailbox.
  ASSERT_EQ(Import(Counted(ArticleText("1", "Hello\nFrom here\n\n")) + Counted(ArticleText("2"))), "2 0 0");
  ExportFile file;
  const std::string path = folder.Path("batch");
  ASSERT_TRUE(file.Open(path, GENERIC_WRITE, 0, CREATE_ALWAYS));
  for (const char* id : {"<1@example.org>", "<2@example.org>"}) {
    const std::uint32_t message = home.news->FindByMessageId(id)->number;
    ASSERT_TRUE(
        WriteStoredMessage({*home.news_spool, message, {}}, {.separator = Separator::kNewsBatch}, AppendTo(file)));
    // Otherwise both articles would come back as duplicates.
    ASSERT_TRUE(home.news_spool->UnfileArticle(message));
  }
  ASSERT_TRUE(file.Close());
  EXPECT_EQ(TextOf(*home.news_spool, "<1@example.org>"), "");
  EXPECT_EQ(Import(Contents(path)), "2 0 0");
  EXPECT_EQ(TextOf(*home.news_spool, "<1@example.org>"), ArticleText("1", "Hello\nFrom here\n\n"));
}

}  // namespace
}  // namespace items
