// The line as a game or a launcher has it, through TSGAPI. A program that uses it names "tsgapi" under NEEDS.
#pragma once

#include <chrono>
#include <memory>

#include "outside/line/game_frame.h"
#include "platform/base/types.h"

namespace outside {

class GameLine {
 public:
  // Null when TSGAPI is missing, no games client has a line on offer, or another program has taken it.
  static std::unique_ptr<GameLine> Take();
  ~GameLine();  // returns the line

  [[nodiscard]] bool Send(std::string_view payload, int destination = GameFrame::kAllOthers);
  enum class Received { kFrame, kNothing, kLineLost };
  [[nodiscard]] Received Receive(GameFrame& frame, std::chrono::milliseconds wait = {});

  // See comm_string.h for the keys.
  std::optional<std::string> GetEntry(char key);
  [[nodiscard]] bool SetEntry(char key, const std::string& text);

 private:
  explicit GameLine(HANDLE module) : module_(module) {}

  const HANDLE module_;
};

}  // namespace outside
