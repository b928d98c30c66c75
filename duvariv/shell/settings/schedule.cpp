/*
 * Starts the mail and news sessions that are due while the program is online, from the plan that
 * was set last. A tick hands due mail straight to its starter, whereas news work is first gathered
 * by slot, so that a refused session waits and takes in later requests. Setting a plan starts
 * nothing, and ticks do nothing before Start, but the user's commands work even then.
 */
#include "duvariv/shell/settings/schedule.h"

#include "core/base/text.h"

namespace duvariv {

void Schedule::SetPlan(Plan plan) {
  plan_ = std::move(plan);
  news_start_ = NewsStart::kNoServer;
  idle_news_servers_.clear();
  // Only servers that can be asked stay in the plan. One without a host is dropped without a
  // reason, and of several idle ones the last gives the reason, unless some server remains.
  std::erase_if(plan_.news_servers, [&](const store::NewsServer& server) {
    const bool belongs_here = server.connection.empty() || EqualsNoCase(server.connection, plan_.connection);
    if (server.host.empty()) return true;
    if (belongs_here && server.is_enabled) return false;
    news_start_ = belongs_here ? NewsStart::kSwitchedOff : NewsStart::kOtherConnection;
    idle_news_servers_.emplace(server.number, server.host);
    return true;
  });
  if (!plan_.news_servers.empty()) news_start_ = NewsStart::kDone;
}

void Schedule::Start() {
  mail_runs_.clear();
  news_runs_.clear();
  is_running_ = true;
}

void Schedule::Stop() {
  is_running_ = false;
  waiting_news_.clear();
  new_articles_.clear();
}

// Without an interval, once for each connection.
bool Schedule::IsDue(const LastRuns& runs, std::uint32_t number, std::uint16_t interval, DWORD now) {
  const auto last = runs.find(number);
  // The unsigned difference stays right when the tick count wraps to 0: from 0xFFFFFF00 to 0x100
  // makes 0x200, or 512 ms.
  return last == runs.end() || (interval > 0 && now - last->second >= interval * 1000u);
}

void Schedule::Tick(DWORD now) {
  if (!is_running_) return;
  const ProgramSettings& settings = plan_.settings;
  for (const auto& [number, account] : plan_.accounts) {
    if (!settings.CollectsMail() || !account.is_scheduled || !IsDue(mail_runs_, number, account.interval, now))
      continue;
    mail_runs_[number] = now;
    starters_.collect_mail(account);
  }
  for (const store::NewsServer& server : plan_.news_servers)
    if ((settings.collect_news || settings.post_news) && IsDue(news_runs_, server.number, server.interval, now))
      AddNewsWork(server.number, {settings.collect_news, settings.post_news, !news_runs_.contains(server.number)}, now);
  // The delay counts in whole seconds, hence one more.
  const auto has_waited = [&](DWORD came) { return (now - came) / 1000 > settings.net.sending.post_delay; };
  // Articles whose delay is over leave the list even when posting is off. One round posts them
  // all, however many have come due.
  if (std::erase_if(new_articles_, has_waited) > 0 && settings.post_news) ExchangeNewsNow({.collect = false}, now);
  StartWaitingNews();
}

bool Schedule::CollectMailNow(DWORD now) {
  for (const auto& [number, account] : plan_.accounts) {
    mail_runs_[number] = now;
    starters_.collect_mail(account);
  }
  return !plan_.accounts.empty();
}

Schedule::NewsStart Schedule::ExchangeNewsNow(const NewsWork& work, DWORD now) {
  for (const store::NewsServer& server : plan_.news_servers) AddNewsWork(server.number, work, now);
  StartWaitingNews();
  return news_start_;
}

void Schedule::AddNewsWork(std::uint32_t slot, const NewsWork& work, DWORD now) {
  // A session that only posts doesn't put the next collection off.
  if (work.collect || !plan_.settings.collect_news) news_runs_[slot] = now;
  NewsWork& waiting = waiting_news_.try_emplace(slot, work).first->second;
  waiting = {waiting.collect || work.collect, waiting.post || work.post, waiting.user_asked || work.user_asked};
}

void Schedule::StartWaitingNews() {
  // The loop walks over a copy, since erasing from the map itself would invalidate the iterator in
  // use.
  for (const auto& [slot, work] : std::map(waiting_news_))
    if (starters_.start_news(slot, work)) waiting_news_.erase(slot);
}

}  // namespace duvariv
