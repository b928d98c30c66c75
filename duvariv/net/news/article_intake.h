// The news base's side of a collection: which articles are wanted, and filing those that arrive.
//
// An article that is found becomes a request in the news base before its group's position moves on, and the request
// goes in the transaction that files it. So a session that is cut short loses nothing. Changes are gathered and stored
// in batches, in their order; nothing is locked while the server is waited for.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "duvariv/net/session/reporter.h"
#include "message/body/text_blocks.h"
#include "store/news/news_base.h"
#include "store/records/installation.h"
#include "store/rules/kill_rules.h"
#include "store/spool/news_spool.h"

namespace duvariv {

struct ArrivedArticle {
  enum class Kind { kOverview, kHeader, kBody, kWhole };

  Kind kind = Kind::kWhole;
  std::string message_id;  // as it was asked for or listed
  std::vector<std::string> header;
  message::TextBlocks body;
};

class ArticleIntake {
 public:
  ArticleIntake(const store::Installation& home, Reporter& reporter, std::uint8_t server);

  // Reads the kill rules, and the requests that wait for this server.
  [[nodiscard]] bool Begin();
  // Whether a group's bodies are fetched only after their headers have been looked at.
  bool NeedsHeaderFirst(const store::NewsGroup& group) const;

  // These changes are gathered, and stored in batches or by Flush.
  void NoteFound(std::string_view message_id, bool wants_body, std::uint32_t group = 0);  // 0: in one of several
  void FileArticle(ArrivedArticle article);
  void WithdrawRequest(std::string message_id);
  // This server doesn't have it. Another one from which its groups are read may.
  void NoteMissing(std::string message_id);
  void Then(std::function<bool()> change);  // of the news base, once all before it is stored
  // False from the first failure on.
  bool Flush();
  bool HasFailed() const { return has_failed_; }

  // The next request that still needs something, in the order in which they were found.
  struct Wanted {
    ArrivedArticle::Kind kind;
    std::string message_id;
  };
  std::optional<Wanted> NextWanted();
  std::size_t CountWanted() const { return wanted_.size(); }

 private:
  enum class Verdict { kKilled, kHeaderOnly, kWanted };  // the strongest of an article's groups counts

  void Gather(std::function<bool()> change, std::size_t bytes);
  bool Request(const std::string& message_id, std::uint8_t needs, std::uint32_t group);
  bool RemoveRequest(const std::string& message_id);
  bool PassRequestOn(const std::string& message_id);
  bool File(ArrivedArticle& article);
  bool FileWithHeader(ArrivedArticle& article, const store::BaseFile::KnownMessage& known,
                      const store::ArticleRequest& request);
  std::optional<store::NewsSpool::Filed> Replace(const store::BaseFile::KnownMessage& known,
                                                 const store::ArticleFiling& filing);
  std::optional<Verdict> Judge(const message::MessageHeader& header, const ArrivedArticle& article,
                               store::RuleHeader& header_fields);
  bool NoteFiled(const store::NewsSpool::Filed& filed);

  const store::Installation& home_;
  Reporter& reporter_;
  const std::uint8_t server_;
  store::KillRules kill_rules_;
  std::set<std::uint32_t> censored_groups_;  // with kill rules or killed threads

  std::vector<std::function<bool()>> changes_;
  std::size_t gathered_bytes_ = 0;
  std::set<std::uint32_t> changed_groups_;
  std::map<std::uint32_t, store::NewsSpool::Filed> fragments_;  // the last of each set
  std::deque<std::string> wanted_;
  std::set<std::string> listed_;  // all in `wanted_`
  bool has_failed_ = false;
};

}  // namespace duvariv
