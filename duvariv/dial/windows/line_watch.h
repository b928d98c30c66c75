// Watches a dialled line once a second: whether it is still up, and whether it has been idle for too long. While a
// server may be taking a message, the line isn't idle, unless it has been silent for ten minutes. The main window is
// told by msg::kLineDropped and msg::kIdleAnswer.
#pragma once

#include <functional>
#include <memory>

#include "core/app/tick_timer.h"
#include "duvariv/dial/connections/dialler.h"

namespace duvariv {

class LineWatch {
 public:
  static constexpr unsigned kPromptDialog = 1620;

  // A timeout of 0 seconds never hangs up. The controller outlives this object.
  LineWatch(HWND main_window, DialController& controller, unsigned idle_seconds,
            std::function<DWORD()> ticks = GetTickCount);
  ~LineWatch();

  void Tick();
  void NetworkActivity();  // Also closes the question whether to hang up.
  void StopIdleWatch();
  unsigned IdleSecondsLeft() const;

 private:
  class Prompt;

  const HWND main_window_;
  DialController& controller_;
  const std::function<DWORD()> ticks_;
  DWORD idle_limit_;  // in milliseconds
  DWORD last_activity_, silent_since_, prompt_since_ = 0;
  std::optional<LineCounters> counters_;
  std::unique_ptr<Prompt> prompt_;
  TickTimer timer_;
};

}  // namespace duvariv
