// Requests the bodies of articles for the next connection, and asks whether their threads are meant as well.
//
// One of these serves one command, so that the user is asked only once.
#pragma once

#include <optional>
#include <vector>

#include "mailapp/windows/news/articles/item_list.h"

namespace mailapp {

class NewsStand;

bool IsRequestable(const ItemNode& item);

class ArticleRequests {
 public:
  enum class Answer { kArticle, kThread };
  struct Options {
    std::optional<Answer> answer;  // given beforehand
    bool asks_first = false;       // The user only wanted to open the article.
    bool just_this = false;        // even if it heads a collapsed thread
  };
  ArticleRequests(NewsStand& stand, const Options& options) : stand_(stand), options_(options) {}

  void RequestOne(ItemNode& item);
  void RequestAll(const std::vector<ItemNode*>& items);  // those that can be requested

 private:
  // If the result is false, the command must stop.
  bool RequestArticle(ItemNode& item);
  bool RequestMissing(ItemNode& item);
  bool RequestBrowsed(ItemNode& item);
  std::optional<Answer> AskAboutKilledThread() const;
  std::optional<Answer> AskAboutThread(const ItemNode& item) const;

  NewsStand& stand_;
  Options options_;
  bool several_ = false;
};

}  // namespace mailapp
