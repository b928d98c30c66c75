#include "store/spool/news_spool.h"

#include <gtest/gtest.h>

#include "core/base/scripted_prompts.h"
#include "core/kit/kit.h"
#include "core/records/file_transaction.h"
#include "store/spool/test_mail.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;
using Numbers = std::vector<std::uint32_t>;

class TestNewsBase : public BaseFile {
 public:
  bool Create(const std::string& path, PairedSpool& spool) { return CreateBase(path, "News", 5, 0, 2, spool); }

 protected:
  void DeclareIndexes() override {
    DeclareIndex(2, 12);
    DeclareIndex(3, 8);
    DeclareIndex(4, 8);
  }
  std::uint16_t FileVersion() const override { return 19; }
  std::size_t ChangeSerialOffset() const override { return 52; }
};

// Groups 1, 2, ... in memory.
class TestGroups : public Newsgroups {
 public:
  explicit TestGroups(BaseFile& base) : base_(base) {}

  Found FindGroup(std::string_view name, Group& group) override {
    auto found = std::ranges::find(names, name);
    group = {.number = std::uint32_t(found - names.begin() + 1), .is_wanted = true};
    return found == names.end() ? Found::kNone : Found::kFound;
  }
  bool AddMailingList(std::string_view name) override {
    Group group;
    if (FindGroup(name, group) == Found::kNone) names.emplace_back(name);
    return true;
  }
  bool AddArticle(std::uint32_t group, const Article& article) override {
    return articles[group].emplace(article.message, article).second;
  }
  bool RemoveArticle(std::uint32_t group, std::uint32_t message) override {
    auto node = articles[group].extract(message);
    if (!node) return true;
    Numbers named = node.mapped().references;
    if (node.mapped().set) named.push_back(node.mapped().set);
    for (std::uint32_t number : named)
      if (!base_.ReleaseMessage(false, number)) return false;
    return base_.ReleaseMessage(true, message);
  }
  bool WithdrawArticle(std::uint32_t group, std::uint32_t message, bool) override {
    std::uint16_t& flags = articles[group].at(message).flags;
    flags = std::uint16_t((flags & ~kArticleHasBody) | kArticleWithdrawn);
    return true;
  }
  bool MarkStored(std::uint32_t group, std::uint32_t message, TimeValue) override {
    std::uint16_t& flags = articles[group].at(message).flags;
    flags = std::uint16_t((flags & ~kArticleWithdrawn) | kArticleHasBody);
    return true;
  }
  std::optional<ArticleSet> CollectPartSet(std::uint32_t group, std::uint32_t set) override {
    std::map<unsigned, std::uint32_t> parts;
    unsigned last = 0;
    for (const auto& [message, article] : articles[group]) {
      if (article.set != set || !(article.flags & kArticleHasBody)) continue;
      parts[article.fragment & 0x3FFF] = message;
      if (article.fragment & 0x8000) last = article.fragment & 0x3FFF;
    }
    ArticleSet found{.earliest = 1, .latest = 1};
    if (last > 0 && parts.size() == last)
      for (auto [part, message] : parts) found.messages.push_back(message);
    return found;
  }

  Texts names{"comp.a", "comp.b"};
  std::map<std::uint32_t, std::map<std::uint32_t, Article>> articles;

 private:
  BaseFile& base_;
};

class NewsSpoolTest : public testing::Test {
 protected:
  void SetUp() override {
    KitNewInstallation();
    ASSERT_TRUE(base.Create(folder.Path("NEWSBASE"), spool) && spool.Create(folder.Path("NSPOOL"), base));
  }
  NewsSpool::Filed File(Texts lines, const Texts& body = {"Hello"}, bool has_body = true) {
    MessageHeader header(true);
    header.ParseHeaders(lines);
    TextBlocks text;
    for (const std::string& line : body) text.Append(line);
    ArticleFiling filing{&header, {.header = lines}, has_body};
    if (has_body) filing.text = {.header = lines, .has_empty_line = true, .body = &text};
    std::optional<NewsSpool::Filed> filed = spool.FileArticle(filing);
    EXPECT_TRUE(filed);
    return filed.value_or(NewsSpool::Filed());
  }
  static Texts Header(const std::string& id, const std::string& groups = "comp.a", const Texts& more = {}) {
    Texts lines{"From: ann@example.com", "Newsgroups: " + groups, "Subject: " + id,
                "Date: Tue, 15 Dec 1998 10:00:00 +0000", "Message-ID: <" + id + "@example.com>"};
    lines.insert(lines.end(), more.begin(), more.end());
    return lines;
  }
  Texts Read(std::uint32_t message) {
    std::optional<StoredText> text = spool.ReadMessage(message);
    EXPECT_TRUE(text);
    return text ? Lines(text->lines) : Texts();
  }
  std::uint16_t FlagsOf(std::uint32_t message) { return base.GetMessageIdText(message)->flags; }

  ScriptedPrompts prompts;
  TestFolder folder;
  TestNewsBase base;
  TestGroups groups{base};
  NewsSpool spool{groups};
};

TEST_F(NewsSpoolTest, FilesAnArticleIntoItsGroupsOnce) {
  Texts header = Header("a", "comp.a,comp.unknown,comp.b", {"References: <r1@example.com> <r2@example.com>"});
  NewsSpool::Filed filed = File(header);
  EXPECT_EQ(groups.articles[1].size() + groups.articles[2].size(), 2u);
  const Article& article = groups.articles[2].at(filed.message);
  EXPECT_EQ(article.flags & (kArticleFiled | kArticleHasBody | kArticleCrossPosted), 11);
  ASSERT_EQ(article.references.size(), 2u);
  EXPECT_EQ(base.GetMessageIdText(article.references[0])->text, "<r2@example.com>");  // the one it answers
  std::string block = spool.ReadHeader(filed.message).value();
  EXPECT_EQ(ReadIds<std::uint32_t>(std::string_view(block).substr(41 + 2 * 4)), (Numbers{1, 0, 2}));

  EXPECT_TRUE(File(header, {"again"}).was_known);
  EXPECT_EQ(Read(filed.message).back(), "Hello");
  EXPECT_EQ(File(Header("b", "comp.unknown")).message, 0u);

  EXPECT_EQ(spool.UnfileArticle(filed.message), (Numbers{1, 2}));
  EXPECT_EQ(spool.CountMessages(), 0u);
  EXPECT_EQ(base.FindByMessageId("<r1@example.com>")->number, 0u);
  EXPECT_EQ(base.FindByMessageId("<a@example.com>")->number, 0u);
}

TEST_F(NewsSpoolTest, BodiesComeAndGo) {
  Texts header = Header("a");
  std::uint32_t message = File(header, {}, false).message;
  EXPECT_EQ(Read(message), header);
  EXPECT_FALSE(FlagsOf(message) & kArticleHasBody);

  Texts whole = header;
  whole.insert(whole.end(), {"", "one", "two"});
  TextBlocks body;
  body.Append("one");
  body.Append("two");
  for (bool known : {false, true}) {
    std::optional<NewsSpool::Filed> filed = spool.CompleteArticle(message, {.body = &body});
    ASSERT_TRUE(filed);
    EXPECT_EQ(filed->was_known, known);
    EXPECT_EQ(Read(message), whole);
  }
  EXPECT_TRUE(FlagsOf(message) & kArticleHasBody);
  for (int times : {1, 2}) {
    EXPECT_EQ(spool.WithdrawArticle(message, false), Found::kFound) << times;
    EXPECT_EQ(Read(message), header);
    EXPECT_EQ(FlagsOf(message) & (kArticleHasBody | kArticleWithdrawn), kArticleWithdrawn);
  }
  EXPECT_TRUE(spool.CompleteArticle(message, {.body = &body}));
  EXPECT_EQ(Read(message), whole);
  EXPECT_EQ(spool.CountMessages(), 1u);
  EXPECT_EQ(spool.CompleteArticle(1000, {.body = &body})->message, 0u);
  EXPECT_EQ(spool.WithdrawArticle(1000, false), Found::kNone);
}

TEST_F(NewsSpoolTest, OnlyTheAuthorReplacesAnArticle) {
  std::uint32_t first = File(Header("a")).message;
  Texts stranger = Header("b", "comp.a", {"Supersedes: <a@example.com>"});
  stranger[0] = "From: eve@example.net";
  File(stranger);
  stranger = Header("c", "comp.a", {"Control: cancel <a@example.com>"});
  stranger[0] = "From: eve@example.net";
  EXPECT_EQ(File(stranger).message, 0u);
  EXPECT_TRUE(groups.articles[1].contains(first));
  std::uint32_t second = File(Header("d", "comp.b", {"Supersedes: <a@example.com>"})).message;
  EXPECT_FALSE(groups.articles[1].contains(first));
  EXPECT_EQ(File(Header("e", "comp.b", {"Control: cancel <d@example.com>"})).message, 0u);
  EXPECT_FALSE(groups.articles[2].contains(second));
}

TEST_F(NewsSpoolTest, FilesMailOfMailingLists) {
  Texts lines{"From: ann@example.com", "To: list@example.com", "Subject: Plan", "Message-ID: <m@example.com>",
              "Control: quality"};
  MessageHeader header;
  header.ParseHeaders(lines);
  std::optional<NewsSpool::Filed> filed =
      spool.FileToMailingLists({"!cooks", "!bakers"}, {&header, {.header = lines, .has_empty_line = true}});
  ASSERT_TRUE(filed);
  EXPECT_EQ(Read(filed->message).front(), "X-Mailing-Lists: !cooks,!bakers");
  EXPECT_TRUE(groups.articles[3].contains(filed->message) && groups.articles[4].contains(filed->message));
  EXPECT_TRUE(header.newsgroups.empty());
}

TEST_F(NewsSpoolTest, JoinsArticlesThatCameInParts) {
  auto part = [](int number) {
    return Texts{"Content-Type: message/partial; id=x; total=2; number=" + std::to_string(number)};
  };
  NewsSpool::Filed second = File(Header("p2", "comp.a", part(2)), {"two"});
  EXPECT_TRUE(spool.JoinFragments(second, "home.local"));
  EXPECT_EQ(groups.articles[1].size(), 1u);
  NewsSpool::Filed first =
      File(Header("p1", "comp.a", part(1)), {"Message-ID: <whole@example.com>", "Subject: The whole", "", "one"});
  EXPECT_TRUE(spool.JoinFragments(first, "home.local"));
  std::uint32_t whole = base.FindByMessageId("<whole@example.com>")->number;
  ASSERT_TRUE(groups.articles[1].contains(whole));
  EXPECT_EQ(groups.articles[1].at(whole).subject, "The whole");
  Texts lines = Read(whole);
  EXPECT_EQ(Texts(std::ranges::find(lines, ""), lines.end()), (Texts{"", "one", "two"}));
  EXPECT_EQ(Read(second.message), Header("p2", "comp.a", part(2)));
}

}  // namespace
}  // namespace store
