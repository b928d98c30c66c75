// The line in play mode, when it carries game frames (see outside/line/game_frame.h). The data of a handshake with the
// service is 4 bytes:
//
//   2   end probe 1, end answer 2, start probe 3, start answer 4   the start answer's value (16 bits, low byte first)
#pragma once

#include <optional>

#include "games/comms/engine/engine.h"

namespace games {

class PlayLine {
 public:
  // The engine must be in play mode.
  explicit PlayLine(Engine& engine) : engine_(engine), head_(*engine.line.head()) {}

  [[nodiscard]] bool Send(std::string_view data, int destination);
  // kData, kClunk, kError, or nothing. A packet that is not exactly one frame is dropped.
  tsEvent Receive();

  // Returns the service's value, which is the player's seat.
  [[nodiscard]] std::optional<int> StartHandshake();
  [[nodiscard]] bool EndHandshake();

 private:
  enum Signal : std::uint8_t { kEndProbe = 1, kEndAnswer, kStartProbe, kStartAnswer };

  bool SendSignal(Signal signal);
  std::optional<tsEvent> Probe(Signal probe);
  bool Settle(Signal probe, Signal answer);
  tsEvent ReceiveUntil(LineClock::time_point deadline);

  Engine& engine_;
  CModule& head_;
};

}  // namespace games
