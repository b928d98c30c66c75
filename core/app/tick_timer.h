// Callbacks that run every few seconds on the windows' thread.
//
//   timer_.Start(10, [this] { RefreshTrays(); });
//
// The main frame calls RunTickTimers twice a second.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "platform/base/clock.h"

namespace core {

class TickTimer {
 public:
  TickTimer() = default;
  TickTimer(const TickTimer&) = delete;
  ~TickTimer() { Stop(); }

  // Period in seconds; 0 means at every call. The callback may do anything to this timer, also end it.
  void Start(std::uint16_t seconds, std::function<void()> callback);
  void Restart(std::uint16_t seconds);  // with the same callback; the period begins anew
  void Stop();

 private:
  friend void RunTickTimers(DWORD now);
  struct Entry;
  static std::vector<std::shared_ptr<Entry>>& Timers();

  std::shared_ptr<Entry> entry_;
};

void RunTickTimers(DWORD now = GetTickCount());

}  // namespace core
