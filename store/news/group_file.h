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

class GroupFile : public RecordFile {
 public:
  GroupFile(NewsBase& base, const NewsGroup& group, const std::string& folder, RecordEngine& engine);

  std::uint32_t number() const { return number_; }

  // Returns kNone if the file doesn't exist and `create` is false.
  [[nodiscard]] Found OpenOrCreate(bool create);

  [[nodiscard]] bool AddArticle(const Article& article);
  // The following functions do nothing if the article isn't in the group. RemoveArticle also releases one hold on the
  // article in the base, and on the messages that it refers to.
  [[nodiscard]] bool RemoveArticle(std::uint32_t message);
  [[nodiscard]] bool WithdrawArticle(std::uint32_t message, bool for_good);
  [[nodiscard]] bool MarkStored(std::uint32_t message, TimeValue time);
  [[nodiscard]] bool KeepArticle(std::uint32_t message, bool keep);  // A kept article never expires.

  // Reads an ArticleRecord.
  [[nodiscard]] Found FindArticle(std::uint32_t message, StoredRecord& article);
  // Steps through the articles by message number. `position` starts as IndexKey() and stays valid when the file
  // changes.
  [[nodiscard]] Found NextArticle(IndexKey& position, StoredRecord& article);
  [[nodiscard]] bool GetSubject(std::uint32_t id, std::string& subject);
  [[nodiscard]] bool GetSender(std::uint32_t id, TextPair& name_and_address);
  [[nodiscard]] std::optional<std::uint32_t> CountArticles();

  // Returns an article that is older than `keep_period` or past its expiry date, or 0 if there is none.
  [[nodiscard]] std::optional<std::uint32_t> FindExpired(std::uint32_t keep_period);

  [[nodiscard]] std::optional<std::vector<FragmentCopy>> CollectPartSet(std::uint32_t set);

  // Returns one line for each inconsistency in the file.
  std::vector<std::string> Check();

 protected:
  void CompleteHeader() override;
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
