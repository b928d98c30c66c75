// One session with a news server: it signs on, posts, fetches what is requested and what is new, and brings the list of
// groups up to date.
#pragma once

#include <map>
#include <mutex>
#include <optional>

#include "duvariv/net/news/article_intake.h"
#include "duvariv/net/news/id_news.h"
#include "duvariv/net/session/break_memory.h"
#include "duvariv/net/session/net_settings.h"

namespace duvariv {

class NewsTask : public Conversation {
 public:
  NewsTask(const store::Installation& home, Reporter& reporter, BreakMemory& memory, store::NewsServer server,
           const NewsWork& work, std::uint32_t post_delay);

  void Talk(Channel& channel) override;
  // Adds work to this session; any thread may call it. Returns false if the session is already ending.
  [[nodiscard]] bool Again(const NewsWork& work);

 private:
  std::optional<NewsWork> TakeWork();
  bool SignOn();
  bool LogIn();
  void NoteWelcome(const NewsReply& reply);
  void Work();
  bool Post(const NewsWork& work);
  bool Collect();
  bool FetchWanted(ArticleIntake& intake);
  bool FetchUnfinished(ArticleIntake& intake);
  void AskFor(ArticleIntake& intake, const ArticleIntake::Wanted& wanted);
  void TakeArticle(ArticleIntake& intake, const ArticleIntake::Wanted& wanted, const NewsReply& reply);
  void CountFetched();

  const store::Installation& home_;
  Reporter& reporter_;
  BreakMemory& memory_;
  const store::NewsServer server_;
  const std::uint32_t post_delay_;
  StatusLine fetching_, posting_;
  std::optional<IdNews> link_;
  std::optional<NewsReply> prohibition_;  // of posting
  bool was_greeted_ = false, has_posted_all_ = false;
  std::uint32_t fetched_ = 0, posted_ = 0;
  // Wanted articles at which the connection broke in earlier sessions, by how often it did.
  std::map<std::pair<unsigned, std::string>, ArticleIntake::Wanted> unfinished_;
  bool has_broken_off_ = false;

  std::mutex mutex_;  // guards what follows
  NewsWork waiting_work_;
  NewsWork all_work_;
  bool is_ending_ = false;
};

}  // namespace duvariv
