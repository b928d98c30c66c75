// Posts the articles of the out tray that belong to one news server. A refusal goes back to its writer as a report.
#pragma once

#include <optional>

#include "duvariv/net/mail/delivery_reports.h"
#include "duvariv/net/news/id_news.h"
#include "store/spool/spool_file.h"

namespace duvariv {

class ArticlePoster {
 public:
  ArticlePoster(const store::Installation& home, Reporter& reporter, const store::NewsServer& server, IdNews& link);

  struct Options {
    std::optional<std::uint32_t> post_delay;  // Empty when the user has asked for posting.
    std::optional<NewsReply> prohibition;     // the greeting of a server that takes no articles
  };
  // False when the files fail.
  [[nodiscard]] bool PostAll(const Options& options);
  std::uint32_t posted() const { return posted_; }

 private:
  struct Article {
    OutgoingItem item;
    std::size_t place = 0;  // in the envelope
    bool was_tried = false;
    store::StoredText text;
    message::MessageHeader header{true};
  };

  bool Post(Article& article, const Options& options);
  NewsReply Send(Article& article);
  bool Record(const Article& article, std::uint16_t status);
  bool Refuse(const Article& article, const NewsReply& reply);

  const store::Installation& home_;
  Reporter& reporter_;
  const store::NewsServer& server_;
  IdNews& link_;
  StatusLine status_;
  std::uint32_t posted_ = 0;
};

}  // namespace duvariv
