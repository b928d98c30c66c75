// When mail is collected and news is exchanged while the program is online: at once, and then by each one's interval.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "duvariv/net/net_services.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "platform/base/types.h"

namespace duvariv {

class Schedule {
 public:
  struct Starters {
    std::function<void(const MailboxAccount&)> collect_mail;
    // False when there is no room for another session; it is asked again at the next tick.
    std::function<bool(std::uint32_t slot, const NewsWork&)> start_news;
  };
  struct Plan {
    ProgramSettings settings;
    MailboxAccountList accounts;
    std::vector<store::NewsServer> news_servers;
    std::string connection;  // the one in use; a news server may belong to another
  };

  explicit Schedule(Starters starters) : starters_(std::move(starters)) {}

  // Keeps the times at which work has last run.
  void SetPlan(Plan plan);
  // The servers of the plan that are switched off or belong to another connection.
  const std::map<std::uint32_t, std::string>& idle_news_servers() const { return idle_news_servers_; }
  void Start();
  void Stop();
  // Starts what is due. The time is that of GetTickCount.
  void Tick(DWORD now);

  // For the user's commands: these don't ask whether the work is scheduled or switched on. False when there is no
  // account.
  bool CollectMailNow(DWORD now);
  // The others say why there is no server to ask.
  enum class NewsStart { kDone, kNoServer, kSwitchedOff, kOtherConnection };
  NewsStart ExchangeNewsNow(const NewsWork& work, DWORD now);
  // An article has just come into the out tray. It is posted once its delay is over, not at the next collection.
  void NoteNewArticle(DWORD now) { new_articles_.push_back(now); }
  void DropWaitingNews() { waiting_news_.clear(); }

 private:
  using LastRuns = std::map<std::uint32_t, DWORD>;

  static bool IsDue(const LastRuns& runs, std::uint32_t number, std::uint16_t interval, DWORD now);
  void AddNewsWork(std::uint32_t slot, const NewsWork& work, DWORD now);
  void StartWaitingNews();

  const Starters starters_;
  Plan plan_;
  std::map<std::uint32_t, std::string> idle_news_servers_;
  NewsStart news_start_ = NewsStart::kNoServer;
  bool is_running_ = false;
  LastRuns mail_runs_, news_runs_;
  std::map<std::uint32_t, NewsWork> waiting_news_;
  std::vector<DWORD> new_articles_;  // when they came
};

}  // namespace duvariv
