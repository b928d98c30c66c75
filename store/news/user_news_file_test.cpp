/*
 * Runs UserNewsFile against the fixture's news base and a file in its test folder. The tests check
 * that marks survive closing, that a request's outcome is told once, that marks of vanished
 * articles are purged, and that an unusable file is replaced while one in use is left alone. Some
 * tests rewrite the file's bytes between Close and the next opening to bring about the bad cases.
 */
#include "store/news/user_news_file.h"

#include "core/file/path_names.h"
#include "core/records/key_page.h"
#include "store/news/testing/news_fixture.h"
#include "store/records/packed_key.h"

namespace store {
namespace {

class UserNewsFileTest : public NewsFixture {
 protected:
  void SetUp() override {
    NewsFixture::SetUp();
    ASSERT_TRUE(file.OpenOrCreate(path, base));
  }
  // Adds an article with one holder, so a single ReleaseMessage with text removes it from the base
  // again.
  std::uint32_t Article(const std::string& id, std::uint16_t flags = 3) {
    return base.AddMessage("<" + id + "@example.com>", flags, 1, CurrentTime())->number;
  }

  const std::string path = folder.Path("USERNEWS");
  UserNewsFile file;
};

TEST_F(UserNewsFileTest, KeepsMarks) {
  // Marking twice is no error, and the number 5 needs no article in the base, since setting marks
  // doesn't look there.
  EXPECT_TRUE(file.SetMarked(5) && file.SetMarked(5) && file.AddThreadMark(5, UserNewsFile::kKilled));
  // The three rounds add a state, replace it and set it unchanged. Group 2 gets its own state for
  // the same article, which must not mix with that of group 1.
  for (std::uint16_t state : {2, 0x32, 0x32}) EXPECT_TRUE(file.SetState(1, 5, state) && file.SetState(2, 5, 4));
  // Reopening makes the checks below read what was really stored.
  ASSERT_TRUE(file.Close() && file.OpenOrCreate(path, base));
  EXPECT_EQ(file.FindMark(5), Found::kFound);
  EXPECT_EQ(file.FindMark(4), Found::kNone);
  EXPECT_EQ(file.GetThreadMark(5), UserNewsFile::kKilled);
  EXPECT_EQ(file.GetThreadMark(4), UserNewsFile::kNoMark);
  EXPECT_EQ(file.GetState(1, 5), 0x32);
  EXPECT_EQ(file.GetState(2, 5), 4);
  EXPECT_EQ(file.GetState(1, 4), 0);
  EXPECT_TRUE(file.SetState(1, 5, 0));
  EXPECT_EQ(file.GetState(1, 5), 0);
}

TEST_F(UserNewsFileTest, TellsOnceWhatBecameOfARequest) {
  using Request = UserNewsFile::Request;
  // Longer than the 39 bytes that a key can keep, so the cut shows in the result.
  const std::string text = "<a.very.long.message.id.of.some.article@example.com>";
  // Flags 3 and 1 differ in bit 2, which decides between fetched and missing; 0x11 has the bit of
  // a withdrawn article.
  for (auto [id, flags, expected] : {std::tuple{"fetched", 3, Request::kFetched},
                                     {"missing", 1, Request::kMissing},
                                     {"withdrawn", 0x11, Request::kNone}}) {
    std::uint32_t article = Article(id, static_cast<std::uint16_t>(flags));
    std::string message_id = base.GetMessageIdText(article)->text;
    // A request is entered on both sides: in the base under the Message-ID, and in the user's file
    // under the article's number.
    EXPECT_TRUE(base.AddRequest(message_id, ArticleRequest::kAll, 0) && file.AddRequest(article, text));
    EXPECT_EQ(file.CheckRequest(article)->state, Request::kPending);
    // Once the base has dropped the request, CheckRequest takes it for finished and judges by the
    // flags.
    EXPECT_TRUE(base.RemoveRequest(message_id));
    std::optional<Request> request = file.CheckRequest(article);
    EXPECT_EQ(request->state, expected) << id;
    EXPECT_EQ(request->text, expected == Request::kNone ? "" : text.substr(0, 39));
    // The call before has deleted the key, so nothing is left to tell.
    EXPECT_EQ(file.CheckRequest(article)->state, Request::kNone);
  }
}

TEST_F(UserNewsFileTest, ForgetsArticlesThatAreGone) {
  std::uint32_t kept = Article("kept"), gone = Article("gone");
  for (std::uint32_t article : {kept, gone})
    EXPECT_TRUE(file.SetMarked(article) && file.SetState(1, article, 2) && file.AddRequest(article, "x") &&
                file.AddThreadMark(article, UserNewsFile::kRequested));
  // Takes the only holder of an article that nobody mentions, so its record is deleted.
  EXPECT_TRUE(base.ReleaseMessage(true, gone));
  while (file.PurgeStep()) {
  }
  EXPECT_EQ(file.FindMark(kept), Found::kFound);
  EXPECT_EQ(file.GetState(1, kept), 2);
  EXPECT_EQ(file.FindMark(gone), Found::kNone);
  EXPECT_EQ(file.GetState(1, gone), 0);
  EXPECT_EQ(file.GetThreadMark(gone), UserNewsFile::kNoMark);
  // A leftover key would give kMissing here, since the base no longer knows the article.
  EXPECT_EQ(file.CheckRequest(gone)->state, UserNewsFile::Request::kNone);
}

TEST_F(UserNewsFileTest, PutsABadFileAsideButNeverOneInUse) {
  EXPECT_TRUE(file.SetMarked(5) && file.SaveChanges());
  UserNewsFile second;
  // The first object holds the file, so the second can't open it and must not rename it either.
  EXPECT_FALSE(second.OpenOrCreate(path, base));
  EXPECT_EQ(file.FindMark(5), Found::kFound);
  ASSERT_TRUE(file.Close());

  folder.Write("USERNEWS", "no such file");
  prompts.shown.clear();
  EXPECT_TRUE(file.OpenOrCreate(path, base));
  EXPECT_EQ(prompts.shown.back().title, "Replacing file");
  EXPECT_EQ(file.FindMark(5), Found::kNone);
  // The old bytes lie unchanged under the new name.
  EXPECT_EQ(folder.Read("USERNEWS001"), "no such file");
}

// Its articles could neither be marked nor read without an alert, for ever.
TEST_F(UserNewsFileTest, ADamagedPageLastsUntilTheNextStart) {
  // The mark's number has four different bytes, so that its page can be found by searching for
  // them.
  constexpr std::uint32_t kGroup = 1, kMarked = 0x12345678;
  const std::uint32_t killed = Article("killed");
  // The kill is entered in the base as well, as its count there is what the last check looks at.
  EXPECT_TRUE(file.AddThreadMark(killed, UserNewsFile::kKilled) && base.AddThreadKill(killed, kGroup));
  EXPECT_TRUE(file.SetMarked(kMarked) && file.Close());
  std::string bytes = folder.Read("USERNEWS");
  for (std::size_t at = 0; at + kPageSize <= bytes.size(); at += kPageSize) {
    KeyPage page;
    std::copy_n(&bytes[at], kPageSize, page.at(0));
    const bool has_mark = std::string_view(bytes).substr(at, kPageSize).find(PackKey(kMarked)) != std::string::npos;
    // One flipped bit spoils the page. Testing IsSound first leaves alone whatever isn't a proper
    // key page.
    if (page.IsSound() && has_mark) bytes[at + kPageSize - 1] ^= 1;
  }
  folder.Write("USERNEWS", bytes);
  // This opening still succeeds; the damage shows only when the page is read.
  ASSERT_TRUE(file.OpenOrCreate(path, base));
  EXPECT_EQ(file.FindMark(kMarked), Found::kFailed);
  EXPECT_FALSE(file.SetMarked(6));
  // Close stamps the file as damaged, which is why the next opening replaces it.
  EXPECT_TRUE(file.Close());

  prompts.shown.clear();
  ASSERT_TRUE(file.OpenOrCreate(path, base));
  EXPECT_EQ(prompts.shown.back().title, "Replacing file");
  EXPECT_TRUE(file.SetMarked(6));
  EXPECT_EQ(file.FindMark(kMarked), Found::kNone);
  EXPECT_TRUE(PathExists(folder.Path("USERNEWS001")));
  // What the user had killed no longer counts.
  EXPECT_EQ(base.CountThreadKills(killed, kGroup), 0u);
}

}  // namespace
}  // namespace store
