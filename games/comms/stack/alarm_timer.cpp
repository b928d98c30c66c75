/*
 * Turns requests for an alarm into Malarm messages to their senders, the earliest due first.
 */
#include "games/comms/stack/alarm_timer.h"

namespace games {

std::optional<EngineMessage> AlarmTimer::Take() {
  if (!Ready()) return std::nullopt;
  EngineMessage alarm(MessageKind::Malarm);
  alarm.to = alarms_.begin()->second;
  alarms_.erase(alarms_.begin());
  return alarm;
}

void AlarmTimer::Put(const EngineMessage& message) {
  if (message.kind != MessageKind::Malarmset) return;
  using Centiseconds = std::chrono::duration<int, std::centi>;
  const int delay = std::int16_t(message.Number(0));
  // A negative delay counts centiseconds, a positive one seconds: -50 is half a second.
  alarms_.emplace(now_() + (delay < 0 ? Centiseconds(-delay) : std::chrono::duration<int>(delay)), message.from);
}

}  // namespace games
