// What the news spool needs of the groups and their lists of articles.
//
// Each call is a part of the transaction in which the spool holds the news base and itself.
#pragma once

#include "store/news/article.h"
#include "store/records/fragment_copy.h"

namespace store {

class Newsgroups {
 public:
  virtual ~Newsgroups() = default;

  struct Group {
    std::uint32_t number = 0;
    bool is_wanted = false;       // somebody reads it, so its articles are filed
    bool keeps_articles = false;  // Its articles never expire.
  };
  [[nodiscard]] virtual Found FindGroup(std::string_view name, Group& group) = 0;
  // Makes sure that a mailing list has a group, and that the group is wanted.
  [[nodiscard]] virtual bool AddMailingList(std::string_view name) = 0;

  // The other calls are for articles that may be missing in the group: then they do nothing.
  [[nodiscard]] virtual bool AddArticle(std::uint32_t group, const Article& article) = 0;
  // Also releases the article once in the base, and all that it refers to.
  [[nodiscard]] virtual bool RemoveArticle(std::uint32_t group, std::uint32_t message) = 0;
  [[nodiscard]] virtual bool WithdrawArticle(std::uint32_t group, std::uint32_t message, bool for_good) = 0;
  // Sets whether the article is exempt from expiry.
  [[nodiscard]] virtual bool KeepArticle(std::uint32_t group, std::uint32_t message, bool keep) = 0;
  [[nodiscard]] virtual bool MarkStored(std::uint32_t group, std::uint32_t message, TimeValue time) = 0;

  // Returns those fragments of the set that are there with their bodies.
  [[nodiscard]] virtual std::optional<std::vector<FragmentCopy>> CollectPartSet(std::uint32_t group,
                                                                                std::uint32_t set) = 0;
};

}  // namespace store
