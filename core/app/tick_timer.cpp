/*
 * Keeps a list of shared entries, one for each started timer, and runs those whose period is over.
 * Start and Stop change the list, while RunTickTimers walks a copy, whose pointers keep an entry
 * alive even when its callback destroys the TickTimer. The flag started skips entries stopped
 * meanwhile, and running keeps a nested RunTickTimers out of a callback that has not returned.
 */
#include "core/app/tick_timer.h"

#include "core/records/open_file_table.h"

namespace core {

struct TickTimer::Entry {
  std::function<void()> callback;
  DWORD period = 0, last_run = 0;
  bool started = true, running = false;
};

std::vector<std::shared_ptr<TickTimer::Entry>>& TickTimer::Timers() {
  static auto& timers = *new std::vector<std::shared_ptr<Entry>>;  // timers may end with the process
  return timers;
}

void TickTimer::Start(std::uint16_t seconds, std::function<void()> callback) {
  Stop();
  entry_ = std::make_shared<Entry>(std::move(callback));
  Timers().push_back(entry_);
  Restart(seconds);
}

void TickTimer::Restart(std::uint16_t seconds) {
  if (!entry_) return;
  entry_->period = seconds > 0 ? seconds * 1000u : 500u;
  entry_->last_run = GetTickCount();
}

void TickTimer::Stop() {
  if (!entry_) return;
  entry_->started = false;
  std::erase(Timers(), entry_);
  entry_.reset();
}

void RunTickTimers(DWORD now) {
  GetOpenFileTable().NextPass();
  auto timers = TickTimer::Timers();  // a copy: callbacks start and stop timers
  for (const auto& timer : timers) {
    if (!timer->started || timer->running || now - timer->last_run <= timer->period) continue;
    timer->running = true;
    timer->last_run = now;
    DWORD begun = GetTickCount();
    timer->callback();
    // With a period of 500 ms, a callback that begins at 0 and takes 3000 is due again after 3500.
    timer->last_run += GetTickCount() - begun;  // a slow callback still leaves its period to others
    timer->running = false;
  }
}

}  // namespace core
