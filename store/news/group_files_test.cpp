/*
 * Tests the names, the opening and closing, and the contents of group files against a real news
 * base and spool in a temporary folder. Most tests store articles through the fixture, each in a
 * committed transaction, then change them and compare what the files and the base still hold.
 * Groups are reached through GroupFiles, so the handling of open files is exercised throughout.
 */
#include "store/news/group_files.h"

#include "core/records/file_transaction.h"
#include "store/news/testing/news_fixture.h"

namespace store {
namespace {

using Numbers = std::vector<std::uint32_t>;

class GroupFilesTest : public NewsFixture {
 protected:
  // Nonzero references and a nonzero set in the given article are only placeholders: they are
  // replaced by numbers that the base hands out for fixed ids, so all articles stored here share
  // the same reference and the same set.
  std::uint32_t Store(std::uint32_t group, const std::string& id, Article article = {}) {
    FileTransaction transaction({&base, &spool});
    article.message = base.AddMessage("<" + id + "@example.com>", 1, 1, CurrentTime())->number;
    for (std::uint32_t& reference : article.references) reference = base.AddReference("<r@example.com>")->number;
    if (article.set) article.set = base.AddReference("<set@example.com>")->number;
    EXPECT_TRUE(groups.AddArticle(group, article) && transaction.Commit());
    return article.message;
  }
  GroupFiles::Handle File(std::uint32_t group) { return groups.Acquire(group, true).value(); }

  GroupFiles groups{base, folder.path()};
};

// The extension is the group number in base 36: 36 gives 010, and 46655, which is 36 * 36 * 36 -
// 1, gives ZZZ. The stem is the last eight characters left without vowels and dots, so
// comp.lang.misc shrinks to cmplngmsc and then mplngmsc. Device names such as prn get a Z in
// front, and a name with nothing usable takes the number as its stem.
TEST(GroupFileNames, AreShortAndTheirOwn) {
  for (auto [group, number, name] : {
           std::tuple{"comp.lang.misc", 1u, "mplngmsc.001"},
           {"rec.food.sourdough.recipes", 36u, "rdghrcps.010"},
           {"alt.test.12345678", 46655u, "12345678.ZZZ"},
           {"Alt.TEST", 2u, "lttst.002"},
           {"aeiou", 3u, "aeiou.003"},
           {"prn", 4u, "Zprn.004"},
           {"lpt1", 5u, "Zlpt1.005"},
           {"!..", 6u, "006.006"},
       })
    EXPECT_EQ(GroupFileName(group, number), name);
}

TEST_F(GroupFilesTest, KeepsAFewFilesOpen) {
  Numbers numbers;
  for (int i = 0; i < 6; ++i) numbers.push_back(AddGroup("comp." + std::to_string(i)));
  // Without permission to create, a known group that has no file gives a null handle, as does an
  // unknown group even with it. Neither is a failure, so value() is there.
  EXPECT_EQ(groups.Acquire(numbers[0]).value(), nullptr);
  EXPECT_EQ(groups.Acquire(1000, true).value(), nullptr);
  GroupFiles::Handle held = File(numbers[0]);
  for (std::uint32_t number : numbers) EXPECT_TRUE(File(number));
  // Opening the fifth file passes over the first, which is held, and closes the second; the sixth
  // closes the third. Four remain, the held one among them.
  EXPECT_EQ(groups.count(), 4u);
  EXPECT_EQ(File(numbers[0]), held);
  groups.CloseIdle();
  EXPECT_EQ(groups.count(), 1u);
}

// More files than are kept open, all of them changed before the transaction ends.
TEST_F(GroupFilesTest, OneTransactionCanChangeManyGroups) {
  Numbers numbers;
  for (int i = 0; i < 8; ++i) numbers.push_back(AddGroup("comp." + std::to_string(i)));
  for (bool commit : {false, true}) {
    {
      FileTransaction transaction({&base, &spool});
      std::uint32_t message = base.AddMessage("<a@example.com>", 1, 8, CurrentTime())->number;
      for (std::uint32_t number : numbers) EXPECT_TRUE(groups.AddArticle(number, {.message = message, .flags = 3}));
      // In the first round the transaction ends without a commit, so each file must come back with
      // 0 articles; in the second each has 1. The comparison with the bool relies on this.
      EXPECT_EQ(commit && transaction.Commit(), commit);
    }
    // Closing the files makes the checks open them anew instead of looking at objects that took
    // part in the transaction.
    groups.CloseIdle();
    for (std::uint32_t number : numbers) {
      EXPECT_EQ(File(number)->CountArticles(), commit) << number;
      EXPECT_EQ(File(number)->Check(), std::vector<std::string>());
    }
  }
  EXPECT_TRUE(prompts.shown.empty());
}

TEST_F(GroupFilesTest, RemovedArticlesLeaveNothingBehind) {
  std::uint32_t group = AddGroup("comp.a");
  Article article{.flags = 3, .subject = "Hello", .sender = {"Ann", "ann@example.com"}, .references = {1}, .set = 1};
  std::uint32_t message = Store(group, "a", article), other = Store(group, "b", {.flags = 3, .subject = "hello"});
  GroupFiles::Handle file = File(group);
  StoredRecord record;
  ASSERT_EQ(file->FindArticle(message, record), Found::kFound);
  std::string subject;
  TextPair sender;
  EXPECT_TRUE(file->GetSubject(ArticleRecord(record.bytes).subject(), subject) &&
              file->GetSender(ArticleRecord(record.bytes).sender(), sender));
  EXPECT_EQ(subject + " " + sender.second, "Hello ann@example.com");
  EXPECT_EQ(file->Check(), std::vector<std::string>());

  // The second removal finds no article and must still succeed, without releasing anything twice.
  for (int times : {1, 2}) EXPECT_TRUE(groups.RemoveArticle(group, message)) << times;
  EXPECT_TRUE(groups.RemoveArticle(group, other));
  EXPECT_EQ(file->CountArticles(), 0u);
  std::string key(8, '\0');
  // Indexes 2 to 9 are all those of a group file; a key left in one of them would point to a
  // removed record.
  for (unsigned index = 2; index < 10; ++index) EXPECT_EQ(file->FirstKey(index, key), Found::kNone) << index;
  for (const char* id : {"<a@example.com>", "<r@example.com>", "<set@example.com>"})
    EXPECT_EQ(base.FindByMessageId(id)->number, 0u) << id;
}

TEST_F(GroupFilesTest, FindsWhatIsOver) {
  constexpr std::uint32_t kDay = 86400;
  const TimeValue now = CurrentTime();
  std::uint32_t group = AddGroup("comp.a");
  auto expired = [&] { return File(group)->FindExpired(2 * kDay).value(); };
  Store(group, "new", {.flags = 3, .arrival = now});
  // An arrival 9999 days back beside a date of yesterday is not believed, so this article must not
  // be reported.
  Store(group, "wrong clock", {.flags = 3, .date = now - kDay, .arrival = now - 9999 * kDay});
  // Although it came 9 days ago and the period is 2 days, its own expiry date, which is tomorrow,
  // decides.
  Store(group, "later", {.flags = 7, .arrival = now - 9 * kDay, .expires = now + kDay});
  std::uint32_t old = Store(group, "old", {.flags = 3, .arrival = now - 3 * kDay});
  std::uint32_t over = Store(group, "over", {.flags = 7, .arrival = now, .expires = now - kDay});
  EXPECT_EQ(expired(), old);
  EXPECT_TRUE(File(group)->KeepArticle(old, true));
  EXPECT_EQ(expired(), over);
  EXPECT_TRUE(groups.WithdrawArticle(group, over, false));  // without its body, its arrival counts
  EXPECT_EQ(expired(), 0u);
  EXPECT_TRUE(File(group)->KeepArticle(old, false));
  EXPECT_EQ(expired(), old);
  // A new storing time of now replaces the arrival 3 days ago, so the period of 2 days starts
  // again.
  EXPECT_TRUE(groups.MarkStored(group, old, now));
  EXPECT_EQ(expired(), 0u);
  EXPECT_EQ(File(group)->Check(), std::vector<std::string>());
}

TEST_F(GroupFilesTest, CollectsFragmentsThatHaveBodies) {
  std::uint32_t group = AddGroup("comp.a");
  auto part = [&](const std::string& id, std::uint16_t number) {
    return Store(group, id, {.flags = 3, .set = 1, .fragment = number});
  };
  // The second part is stored before the first, so the expected order can only come from the
  // fragment numbers. The top bit in 0x8002 marks part 2 as the last one.
  const std::uint32_t second = part("b", 0x8002), first = part("a", 1), withdrawn = part("a2", 1);
  Store(group, "other", {.flags = 3});
  EXPECT_TRUE(groups.WithdrawArticle(group, withdrawn, true));
  const auto found = groups.CollectPartSet(group, base.FindByMessageId("<set@example.com>")->number);
  ASSERT_EQ(found->size(), 2u);
  EXPECT_EQ((Numbers{found->at(0).message, found->at(1).message}), (Numbers{first, second}));
  EXPECT_TRUE(found->at(1).is_last);
}

TEST_F(GroupFilesTest, RefusesTheFileOfAnotherGroup) {
  std::uint32_t group = AddGroup("comp.a"), other = AddGroup("comp.b");
  Store(group, "a");
  // The file must be closed before its bytes are copied under the other group's name.
  groups.CloseIdle();
  folder.Write(GroupFileName("comp.b", other), folder.Read(GroupFileName("comp.a", group)));
  // A file that belongs to another group is a failure, so the result is empty rather than a null
  // handle, and the user is told once.
  EXPECT_FALSE(groups.Acquire(other, true));
  EXPECT_EQ(prompts.shown.size(), 1u);
  EXPECT_EQ(File(group)->CountArticles(), 1u);
}

}  // namespace
}  // namespace store
