// Binds a modem line. The registry says whether TAPI dials it, or the modem module with commands of its own.
#pragma once

#include "games/comms/line/binder.h"
#include "games/comms/tscapi.h"

namespace games {

class CSerialBinder : public Binder {
 public:
  explicit CSerialBinder(const tsSerialLine& line);

 private:
  Failure PushDialler(ModuleStack& stack, LineSettings& settings) const override;
  Failure Configure(CModule& head) const override;

  const tsSerialLine line_;
  const bool use_tapi_;
};

}  // namespace games
