// The articles of one newsgroup, in the order in which its window lists them.
//
//   index 2  articles by message number
//         3  by subject
//         4  by arrival      an article is in one of these two, or in neither when it is kept whatever its age
//         5  by the time at which it expires
//         6  senders by hash    7  by id
//         8  subjects by hash   9  by id
//
// The file belongs to a news base; its lock comes after those of the base and its spool. A change of articles is a part
// of the transaction in which the caller holds these two.
#pragma once

#include "store/news/article_record.h"
#include "store/news/news_base.h"
#include "store/news/newsgroups.h"

namespace store {

// The file's name within the folder of the news base.
std::string GroupFileName(std::string_view group, std::uint32_t number);
bool IsGroupFileName(std::string_view name);  // other files may have such names, too

class GroupFile : public RecordFile {
 public:
  GroupFile(NewsBase& base, const NewsGroup& group, const std::string& folder, RecordEngine& engine);

  std::uint32_t number() const { return number_; }

  // kNone when there is no such file, and none shall be created.
  [[nodiscard]] Found OpenOrCreate(bool create);

  [[nodiscard]] bool AddArticle(const Article& article);
  // Nothing happens in the following when the article isn't in the group.
  // Also releases it once in the base, and all that it refers to.
  [[nodiscard]] bool RemoveArticle(std::uint32_t message);
  [[nodiscard]] bool WithdrawArticle(std::uint32_t message, bool for_good);
  [[nodiscard]] bool MarkStored(std::uint32_t message, TimeValue time);
  [[nodiscard]] bool KeepArticle(std::uint32_t message, bool keep);  // whatever its age

  // Reads an ArticleRecord.
  [[nodiscard]] Found FindArticle(std::uint32_t message, StoredRecord& article);
  // By message number; the position begins as IndexKey() and survives changes.
  [[nodiscard]] Found NextArticle(IndexKey& position, StoredRecord& article);
  [[nodiscard]] bool GetSubject(std::uint32_t id, std::string& subject);
  [[nodiscard]] bool GetSender(std::uint32_t id, TextPair& name_and_address);
  [[nodiscard]] std::optional<std::uint32_t> CountArticles();

  // An article that has been here longer than that, or whose own time is over; 0 for none.
  [[nodiscard]] std::optional<std::uint32_t> FindExpired(std::uint32_t keep_period);

  [[nodiscard]] std::optional<Newsgroups::ArticleSet> CollectPartSet(std::uint32_t set);

  // What doesn't fit together, one line each; nothing in a sound file.
  std::vector<std::string> Check();

  bool BeginWrite() override;

 protected:
  void DeclareIndexes() override;

 private:
  bool Open(bool& not_found);
  bool Create();
  bool ChangeArticle(std::uint32_t message, const std::function<void(ArticleRecord&)>& change);

  NewsBase& base_;
  const std::uint32_t number_;
  const std::string name_, path_;
};

}  // namespace store
