// Binds a TCP connection, direct or over a dial-up connection.
#pragma once

#include "games/comms/line/binder.h"
#include "games/comms/tscapi.h"

namespace games {

class CSocketBinder : public Binder {
 public:
  // A port that is no number between 0 and 65535 counts as 0.
  explicit CSocketBinder(const tsSocketLine& line);

 private:
  Failure PushDialler(ModuleStack& stack, LineSettings& settings) const override;
  Failure Configure(CModule& head) const override;

  std::string dial_up_entry_, host_;
  std::uint16_t port_ = 0;
};

}  // namespace games
