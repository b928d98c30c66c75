// A household with newsgroups and one user's marks on them, for tests and benchmarks.
#pragma once

#include <string>
#include <vector>

#include "items/score_rules.h"
#include "mailapp/windows/news/articles/item_list.h"
#include "mailapp/windows/news/articles/news_lists.h"
#include "store/delivery/testing/test_household.h"
#include "store/news/user_news_file.h"

namespace mailapp {

// Ids are bare here. FileTestArticle adds the angle brackets and "@test" to the id and to the
// references alike, so a reference names another article simply by its id.
struct TestArticle {
  std::string id;
  std::vector<std::string> references = {};  // the oldest first, as in a header
  int minute = 0;                            // its date
  std::string subject = {};                  // none: its id
  std::string groups = "alt.test";
  std::string from = "Dora <dora@example.org>";
  bool has_body = true;
  std::vector<std::string> body = {"Hello"};
};

// Returns its number; 0 when that failed.
inline std::uint32_t FileTestArticle(store::NewsSpool& spool, const TestArticle& article) {
  // For instance, minute 90 gives 01:30 on 1 January 2020.
  const core::TimeValue date = core::TimeValue::FromFields(2020, 1, 1, 0, 0, 0) + 60 * article.minute;
  std::vector<std::string> lines{"Message-ID: <" + article.id + "@test>", "From: " + article.from,
                                 "Newsgroups: " + article.groups, "Date: " + date.FormatRfc822(0),
                                 "Subject: " + (article.subject.empty() ? article.id : article.subject)};
  // The ids are appended to the last line, so "References:" must come after all other headers. For
  // {"a", "b"} it becomes "References: <a@test> <b@test>"; with no references the loop does
  // nothing and Subject stays the last line.
  if (!article.references.empty()) lines.push_back("References:");
  for (const std::string& id : article.references) lines.back() += " <" + id + "@test>";
  message::MessageHeader header(true);
  header.ParseHeaders(lines);
  message::TextBlocks body;
  for (const std::string& line : article.body) body.Append(line);
  const auto filed = spool.FileArticle(
      {&header,
       {.header = lines, .has_empty_line = article.has_body, .body = article.has_body ? &body : nullptr},
       article.has_body});
  return filed ? filed->message : 0;
}

// Reader 1 is the seat that TestNews::Create sets. A failure in any step gives 0, even when the
// group itself has been stored already.
inline std::uint32_t AddTestGroup(store::NewsBase& base, const std::string& name, std::uint16_t flags = 0) {
  constexpr std::uint32_t kKeepPeriod = 3 * 86400;
  const std::uint32_t number =
      base.StoreGroup({.name = name, .flags = flags, .keep_period = kKeepPeriod, .servers = 1}).value_or(0);
  return number && base.Subscribe(number) && base.AddReader(number, 1) ? number : 0;
}

struct TestNews {
  bool Create() {
    // `lists` keeps a reference to this installation, so it sees what is set here. The news base
    // has to be created before the user's file can be opened on it.
    home.installation.seat = 1;
    home.installation.user_news = &user_news;
    return home.Create(folder) && user_news.OpenOrCreate(folder.Path("USERNEWS"), home.news);
  }
  ~TestNews() {
    // The household is closed only if the user's file could be closed.
    if (user_news.Close()) home.Close();
  }

  // Null when there is no such group or its list couldn't be loaded. The caller has to hold the
  // result, because `lists` doesn't keep it alive.
  std::shared_ptr<ItemList> Open(const std::string& name) {
    store::NewsGroup group;
    if (home.news.FindGroup(name, group) != store::Found::kFound) return nullptr;
    const std::shared_ptr<ItemList> list = lists.OpenList(group);
    return list->UpdateNow() ? list : nullptr;
  }

  // The order counts: `home` is built on the folder, and `lists` refers to `home` and `scores`.
  // Destruction runs the other way, so nothing goes before its user.
  TestFolder folder;
  store::Household home{folder};
  store::UserNewsFile user_news;
  items::ScoreRules scores;
  NewsLists lists{home.installation, scores};
};

}  // namespace mailapp
