/*
 * Tests the spool together with a real news base and real group files in a temporary folder. The
 * fixture creates two subscribed groups, comp.a as number 1 and comp.b as number 2, and its
 * helpers file an article from header lines and read back text, flags or a group's entry. After
 * each test the files are checked for consistency, so a test need only state what it is about. The
 * cases cover filing, bodies, a crash at many points, replacement, mailing lists and the joining
 * of fragments.
 */
#include "store/spool/news_spool.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "core/base/testing/scripted_prompts.h"
#include "core/file/testing/dying_disk.h"
#include "core/kit/kit.h"
#include "store/news/group_files.h"
#include "store/spool/testing/test_mail.h"
#include "testkit/processes.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;
using Numbers = std::vector<std::uint32_t>;

class NewsSpoolTest : public testing::Test {
 protected:
  void SetUp() override {
    KitNewInstallation();
    // Base and spool are created with a reference to each other, as the base is the spool's
    // partner in its transactions.
    ASSERT_TRUE(base.Create(folder.Path("NEWSBASE"), 0, spool) && spool.Create(folder.Path("NSPOOL"), base));
    for (const char* name : {"comp.a", "comp.b"})
      ASSERT_TRUE(base.StoreGroup({.name = name, .flags = NewsGroup::kSubscribed, .keep_period = 86400}));
  }
  // The consistency checks return a list of complaints, which has to be empty. A group that never
  // got an article may have no file, and then there is nothing to check.
  void TearDown() override {
    EXPECT_EQ(spool.Check(), Texts());
    for (std::uint32_t group : {1, 2}) {
      std::optional<GroupFiles::Handle> file = groups.Acquire(group);
      EXPECT_EQ(file && *file ? (*file)->Check() : Texts(), Texts());
    }
    // Nothing in these tests may lead to a question or message for the user.
    EXPECT_TRUE(prompts.shown.empty());
  }
  // Files one article and expects that the call succeeds, though it may store nothing. Without
  // has_body only the header lines are handed over and the body argument is ignored.
  NewsSpool::Filed File(Texts lines, const Texts& body = {"Hello"}, bool has_body = true) {
    MessageHeader header(true);
    header.ParseHeaders(lines);
    TextBlocks text;
    for (const std::string& line : body) text.Append(line);
    ArticleFiling filing{&header, {.header = lines}, has_body};
    // The filing only points to the header and the blocks of the body, so both must live until
    // FileArticle has returned.
    if (has_body) filing.text = {.header = lines, .has_empty_line = true, .body = &text};
    std::optional<NewsSpool::Filed> filed = spool.FileArticle(filing);
    EXPECT_TRUE(filed);
    return filed.value_or(NewsSpool::Filed());
  }
  // All articles come from the same author unless a test overwrites the first line, which is why
  // From has to stay in front.
  static Texts Header(const std::string& id, const std::string& groups = "comp.a", const Texts& more = {}) {
    Texts lines{"From: ann@example.com", "Newsgroups: " + groups, "Subject: " + id,
                "Date: Tue, 15 Dec 1998 10:00:00 +0000", "Message-ID: <" + id + "@example.com>"};
    lines.insert(lines.end(), more.begin(), more.end());
    return lines;
  }
  // Gives the header lines, then an empty line and the body if there is one, so back() is the last
  // line of the body.
  Texts Read(std::uint32_t message) {
    std::optional<StoredText> text = spool.ReadMessage(message);
    EXPECT_TRUE(text);
    return text ? Lines(text->lines) : Texts();
  }
  // Empty when it isn't in the group.
  std::string ArticleIn(std::uint32_t group, std::uint32_t message) {
    std::optional<GroupFiles::Handle> file = groups.Acquire(group);
    StoredRecord record;
    return file && *file && (*file)->FindArticle(message, record) == Found::kFound ? record.bytes : "";
  }
  // The message must exist, as the result is used without a test.
  std::uint16_t FlagsOf(std::uint32_t message) { return base.GetMessageIdText(message)->flags; }

  ScriptedPrompts prompts;
  TestFolder folder;
  // The order of these members matters: the group files refer to the base and the folder, and the
  // spool to the group files, so each must be built after what it uses and destroyed before it.
  NewsBase base;
  GroupFiles groups{base, folder.path()};
  NewsSpool spool{groups};
};

TEST_F(NewsSpoolTest, FilesAnArticleIntoItsGroupsOnce) {
  Texts header = Header("a", "comp.a,comp.unknown,comp.b", {"References: <r1@example.com> <r2@example.com>"});
  NewsSpool::Filed filed = File(header);
  EXPECT_NE(ArticleIn(1, filed.message), "");
  std::string bytes = ArticleIn(2, filed.message);
  ArticleRecord article(bytes);
  // 11 is 1 + 2 + 8, which means that all three flags are set. The article counts as cross-posted
  // because two of the three groups want it.
  EXPECT_EQ(article.flags() & (kArticleFiled | kArticleHasBody | kArticleCrossPosted), 11);
  ASSERT_EQ(article.references().size(), 2u);
  EXPECT_EQ(base.GetMessageIdText(article.references()[0])->text, "<r2@example.com>");  // the one it answers
  std::string block = spool.ReadHeader(filed.message).value();
  // The groups follow 41 fixed bytes and two references of 4 bytes each. The 0 stands for
  // comp.unknown, which is named but not wanted.
  EXPECT_EQ(ReadIds<std::uint32_t>(std::string_view(block).substr(41 + 2 * 4)), (Numbers{1, 0, 2}));

  // The same id with another body changes nothing; the first text stays.
  EXPECT_TRUE(File(header, {"again"}).was_known);
  EXPECT_EQ(Read(filed.message).back(), "Hello");
  EXPECT_EQ(File(Header("b", "comp.unknown")).message, 0u);

  // The 0 of the unknown group is left out. When the last group has let the article go, its text,
  // its id and the ids that it referred to are gone from the store as well.
  EXPECT_EQ(spool.UnfileArticle(filed.message), (Numbers{1, 2}));
  EXPECT_EQ(spool.CountMessages(), 0u);
  EXPECT_EQ(base.FindByMessageId("<r1@example.com>")->number, 0u);
  EXPECT_EQ(base.FindByMessageId("<a@example.com>")->number, 0u);
}

TEST_F(NewsSpoolTest, BodiesComeAndGo) {
  Texts header = Header("a");
  // Only the header is filed, as when a body is fetched later.
  std::uint32_t message = File(header, {}, false).message;
  EXPECT_EQ(Read(message), header);
  EXPECT_FALSE(FlagsOf(message) & kArticleHasBody);

  Texts whole = header;
  whole.insert(whole.end(), {"", "one", "two"});
  TextBlocks body;
  body.Append("one");
  body.Append("two");
  // The first round adds the body, the second finds it there and must not add it again.
  for (bool known : {false, true}) {
    std::optional<NewsSpool::Filed> filed = spool.CompleteArticle(message, {.body = &body});
    ASSERT_TRUE(filed);
    EXPECT_EQ(filed->was_known, known);
    EXPECT_EQ(Read(message), whole);
  }
  EXPECT_TRUE(FlagsOf(message) & kArticleHasBody);
  // The second withdrawal meets an article that has no body any more and must leave it as it is.
  for (int times : {1, 2}) {
    EXPECT_EQ(spool.WithdrawArticle(message, false), Found::kFound) << times;
    EXPECT_EQ(Read(message), header);
    EXPECT_EQ(FlagsOf(message) & (kArticleHasBody | kArticleWithdrawn), kArticleWithdrawn);
  }
  // A body that wasn't withdrawn for good can come back, and the article still counts as one
  // message after all these changes.
  EXPECT_TRUE(spool.CompleteArticle(message, {.body = &body}));
  EXPECT_EQ(Read(message), whole);
  EXPECT_EQ(spool.CountMessages(), 1u);
  // For a number that doesn't exist, completing succeeds with message 0, while withdrawing says
  // kNone.
  EXPECT_EQ(spool.CompleteArticle(1000, {.body = &body})->message, 0u);
  EXPECT_EQ(spool.WithdrawArticle(1000, false), Found::kNone);
}

// One group has its file already; the other gets it just then.
TEST_F(NewsSpoolTest, ACrashLeavesAnArticleInAllItsGroupsOrInNone) {
  File(Header("first"));
  const auto close = [&] {
    // A file keeps its lock for a moment after it was read.
    while (groups.count() > 0) groups.CloseIdle();
    return spool.Close() && base.Close();
  };
  ASSERT_TRUE(close());
  // The state before the new article, taken while all files are closed. Every round starts from it
  // again, so that the crash of one round can't influence the next.
  std::map<std::string, std::string> files;
  for (const auto& file : std::filesystem::directory_iterator(folder.path()))
    files[file.path().filename()] = folder.Read(file.path().filename().string());
  const Texts lines = Header("new", "comp.a,comp.b");
  int missing = 0;
  // Lets the disk die later in each round, at n = 1, 3, 5 and so on, until the child gets through
  // and returns 0. The second argument of the disk is true for n = 1, 5, 9 and false for 3, 7, 11,
  // so both ways are tried in turn.
  for (int n = 1, ended = -1; ended != 0; n += 2) {
    ASSERT_TRUE(close());
    for (const auto& file : std::filesystem::directory_iterator(folder.path())) std::filesystem::remove(file);
    for (const auto& [name, bytes] : files) folder.Write(name, bytes);
    // The child has its own disk, cache and engine, and the parent's objects stay closed
    // meanwhile. It returns 0 if everything succeeded and 1 if a call reported failure.
    ended = InChild([&] {
      DyingDisk disk(n, n % 4 == 1);
      BlockCache cache(64, disk);
      RecordEngine engine(cache);
      NewsBase dying_base(engine);
      GroupFiles dying_groups(dying_base, folder.path(), engine);
      NewsSpool dying(dying_groups, engine);
      MessageHeader header(true);
      header.ParseHeaders(lines);
      return !(dying_base.Open(folder.Path("NEWSBASE"), 0, dying) && dying.Open(folder.Path("NSPOOL"), 0, dying_base) &&
               dying.FileArticle({&header, {.header = lines}, false}) && dying.Close() && dying_base.Close());
    });
    // Dying is expected, but a call that refuses politely would end with 1 and point to an error
    // that has nothing to do with the crash.
    ASSERT_TRUE(ended == 0 || ended == -1) << "refused at change " << n;
    // The parent opens the files through its ordinary engine, as a program does that starts again
    // after a crash.
    ASSERT_TRUE(base.Open(folder.Path("NEWSBASE"), 0, spool) && spool.Open(folder.Path("NSPOOL"), 0, base));
    ASSERT_EQ(spool.Check(), Texts()) << "after change " << n;
    const std::uint32_t number = base.FindByMessageId("<new@example.com>")->number;
    missing += number == 0;
    // The first article has number 1, so the new one gets 2. The groups are asked by this number
    // because the base may not know the id, and an entry left behind in a group must still be
    // noticed.
    constexpr std::uint32_t kSecondArticle = 2;
    // Both groups must agree with the base, whichever way the crash went.
    for (std::uint32_t group : {1, 2})
      ASSERT_EQ(ArticleIn(group, kSecondArticle).empty(), number == 0) << "after change " << n;
  }
  // Makes sure that the loop really met crashes that left nothing of the article, and didn't just
  // succeed at once.
  EXPECT_GT(missing, 5);
}

TEST_F(NewsSpoolTest, OnlyTheAuthorReplacesAnArticle) {
  std::uint32_t first = File(Header("a")).message;
  Texts stranger = Header("b", "comp.a", {"Supersedes: <a@example.com>"});
  stranger[0] = "From: eve@example.net";
  File(stranger);
  stranger = Header("c", "comp.a", {"Control: cancel <a@example.com>"});
  stranger[0] = "From: eve@example.net";
  // A cancel message is never stored, whether it is obeyed or not, so the next line has to look at
  // the article itself.
  EXPECT_EQ(File(stranger).message, 0u);
  EXPECT_NE(ArticleIn(1, first), "");
  // While the article is kept, even its own author can't replace it. The second round takes the
  // flag away again and so prepares the replacement below.
  for (bool keep : {true, false}) {
    EXPECT_EQ(spool.KeepArticle(first, keep), Found::kFound);
    EXPECT_EQ(FlagsOf(first) & kArticleKept, keep ? kArticleKept : 0);
    if (keep) File(Header("kept", "comp.b", {"Supersedes: <a@example.com>"}));
    EXPECT_NE(ArticleIn(1, first), "");
  }
  // What was replaced is hidden, but a server that still offers it brings nothing back.
  const auto is_withdrawn = [&](std::uint32_t group, std::uint32_t message) {
    // The mark is read from the group's entry and the body flag from the base, so this also shows
    // that both were changed.
    std::string bytes = ArticleIn(group, message);
    return ArticleRecord(bytes).fragment() & ArticleRecord::kNotWantedAgain && !(FlagsOf(message) & kArticleHasBody);
  };
  // This comes from the author and the article is no longer kept, so now it works, even though the
  // new article is in another group.
  std::uint32_t second = File(Header("d", "comp.b", {"Supersedes: <a@example.com>"})).message;
  EXPECT_TRUE(is_withdrawn(1, first));
  EXPECT_TRUE(File(Header("a")).was_known);
  // The cancel message reports message 0 like the stranger's, but this one is by the author and
  // takes effect.
  EXPECT_EQ(File(Header("e", "comp.b", {"Control: cancel <d@example.com>"})).message, 0u);
  EXPECT_TRUE(is_withdrawn(2, second));
}

TEST_F(NewsSpoolTest, FilesMailOfMailingLists) {
  // Control and Expires are there to be ignored: in mail the first doesn't make a control message,
  // and the second must not limit how long the list keeps the letter.
  Texts lines{"From: ann@example.com",       "To: list@example.com", "Subject: Plan",
              "Message-ID: <m@example.com>", "Control: quality",     "Expires: 1 Jan 1999 00:00 GMT"};
  MessageHeader header;
  header.ParseHeaders(lines);
  std::optional<NewsSpool::Filed> filed =
      spool.FileToMailingLists({"!cooks", "!bakers"}, {&header, {.header = lines, .has_empty_line = true}});
  ASSERT_TRUE(filed);
  EXPECT_EQ(Read(filed->message).front(), "X-Mailing-Lists: !cooks,!bakers");
  // The two lists are new and get the numbers after those of the two newsgroups.
  for (std::uint32_t group : {3, 4}) EXPECT_NE(ArticleIn(group, filed->message), "");
  // The lists are entered in a copy of the header, not in the caller's.
  EXPECT_TRUE(header.newsgroups.empty());
  EXPECT_FALSE(FlagsOf(filed->message) & kArticleExpires);

  // Anybody can post under the name of its author, and name the list beside a newsgroup.
  EXPECT_EQ(ArticleIn(3, File(Header("u", "comp.a,!cooks", {"Supersedes: <m@example.com>"})).message), "");
  File(Header("s", "comp.a", {"Supersedes: <m@example.com>"}));
  File(Header("t", "comp.a", {"Control: cancel <m@example.com>"}));
  // All three attempts carry the address of the letter's author, so a comparison of addresses
  // alone would have let them through.
  EXPECT_TRUE(FlagsOf(filed->message) & kArticleHasBody);
}

// The order to replace stands in the header of each part and again in the message inside, so it
// could take effect when a part is filed or when the whole is.
TEST_F(NewsSpoolTest, AListsLetterInPartsReplacesNothing) {
  const std::uint32_t article = File(Header("a")).message;
  NewsSpool::Filed last;
  for (const int number : {1, 2}) {
    Texts lines{"From: ann@example.com", "Message-ID: <p" + std::to_string(number) + "@example.com>",
                "Supersedes: <a@example.com>",
                "Content-Type: message/partial; id=x; total=2; number=" + std::to_string(number)};
    MessageHeader header;
    header.ParseHeaders(lines);
    TextBlocks body;
    // The body of each part has the same lines; those of the first supply the header of the whole.
    for (const char* line : {"Message-ID: <whole@example.com>", "Supersedes: <a@example.com>", "", "text"})
      body.Append(line);
    last = *spool.FileToMailingLists({"!cooks"}, {&header, {.header = lines, .has_empty_line = true, .body = &body}});
  }
  EXPECT_TRUE(spool.JoinFragments(last, "home.local"));
  // Shows that the parts were really joined, without which the next line would prove nothing about
  // the whole.
  EXPECT_NE(base.FindByMessageId("<whole@example.com>")->number, 0u);
  EXPECT_TRUE(FlagsOf(article) & kArticleHasBody);
}

TEST_F(NewsSpoolTest, JoinsArticlesThatCameInParts) {
  auto part = [](int number, const std::string& set = "x") {
    return Texts{"Content-Type: message/partial; id=" + set + "; total=2; number=" + std::to_string(number)};
  };
  // The second part comes first. Joining then succeeds without a result, since an incomplete set
  // is no error.
  NewsSpool::Filed second = File(Header("p2", "comp.a", part(2)), {"two"});
  EXPECT_TRUE(spool.JoinFragments(second, "home.local"));
  EXPECT_EQ(base.FindByMessageId("<whole@example.com>")->number, 0u);
  NewsSpool::Filed first =
      File(Header("p1", "comp.a", part(1)), {"Message-ID: <whole@example.com>", "Subject: The whole", "", "one"});
  EXPECT_TRUE(spool.JoinFragments(first, "home.local"));
  std::uint32_t whole = base.FindByMessageId("<whole@example.com>")->number;
  EXPECT_NE(ArticleIn(1, whole), "");
  Texts lines = Read(whole);
  // Compares from the empty line on, because the header of the whole is put together from more
  // than one source.
  EXPECT_EQ(Texts(std::ranges::find(lines, ""), lines.end()), (Texts{"", "one", "two"}));
  // Once the whole is there, a fragment is left with its header only.
  EXPECT_EQ(Read(second.message), Header("p2", "comp.a", part(2)));

  // The whole can't be filed, so the fragments keep their texts.
  second = File(Header("q2", "comp.a", part(2, "y")), {"two"});
  // The message inside has the same id as the fragment that carries it, so FileArticle finds it
  // known and stores nothing.
  first = File(Header("q1", "comp.a", part(1, "y")), {"Message-ID: <q1@example.com>", "", "one"});
  EXPECT_TRUE(spool.JoinFragments(first, "home.local"));
  EXPECT_EQ(Read(second.message).back(), "two");
}

// Two articles claim to be part 1 of the same set. In the first round the forged one has another
// address and is left out, so the true parts are joined. In the second it uses the author's
// address, nothing tells the two apart, and no whole is filed.
TEST_F(NewsSpoolTest, NobodyElsesPartTakesTheTrueOnesPlace) {
  for (const std::string author : {"eve@example.net", "ann@example.com"}) {
    // The author's address is part of the ids and of the set's name, so the two rounds don't get
    // in each other's way.
    const auto file = [&](const std::string& id, int number, const Texts& body, const std::string& from) {
      Texts lines =
          Header(id + author, "comp.a",
                 {"Content-Type: message/partial; id=" + author + "; total=2; number=" + std::to_string(number)});
      lines[0] = "From: " + from;
      return File(lines, body);
    };
    const std::string whole = "<whole." + author + ">";
    file("p1", 1, {"Message-ID: " + whole, "", "one"}, "ann@example.com");
    const NewsSpool::Filed second = file("p2", 2, {"two"}, "ann@example.com");
    const NewsSpool::Filed forged = file("p3", 1, {"Message-ID: <forged." + author + ">", "", "forged"}, author);
    EXPECT_TRUE(spool.JoinFragments(forged, "home.local"));
    // The forged part keeps its body in both rounds, as only fragments that went into a whole lose
    // theirs.
    EXPECT_EQ(Read(forged.message).back(), "forged");
    const bool is_known_stranger = author != "ann@example.com";
    EXPECT_EQ(base.FindByMessageId(whole)->number != 0, is_known_stranger);
    // The true second part loses its body exactly when the whole was filed.
    EXPECT_EQ(Read(second.message).back() == "two", !is_known_stranger);
  }
}

}  // namespace
}  // namespace store
