// The engine's timer T. It takes Malarmset, whose value is seconds, or centiseconds when negative, and returns Malarm
// to the sender's port when that time has passed.
#pragma once

#include <functional>
#include <map>

#include "games/comms/stack/message_source.h"
#include "games/protocol/line_clock.h"

namespace games {

class AlarmTimer : public MessageSource {
 public:
  using Clock = std::function<LineClock::time_point()>;
  explicit AlarmTimer(Clock now = LineClock::now) : MessageSource(Routing::kPlain), now_(std::move(now)) {}

  std::optional<EngineMessage> Take() override;
  void Put(const EngineMessage& message) override;
  int Ready() override { return !alarms_.empty() && alarms_.begin()->first <= now_(); }

 private:
  Clock now_;
  std::multimap<LineClock::time_point, int> alarms_;  // to port ids
};

}  // namespace games
