// Holds the line: the binder that was chosen and, while connected, the modules and the link channel on top of them.
#pragma once

#include <memory>
#include <optional>

#include "games/comms/line/binder.h"
#include "games/comms/stack/link_channel.h"

namespace games {

class CLine {
 public:
  enum class Ending { kWhenAllIsSent, kAtOnce };

  // Ignored while a line is connected.
  void SetBinder(std::unique_ptr<Binder> binder);
  // Returns ts_error::kOk or the connect error. Dialling can take minutes.
  int Connect(LineSettings& settings, ErrorList& errors);
  // Hangs up. All ports on the channel must be closed.
  void Release(Ending ending);

  // Null unless a line is connected.
  LinkChannel* channel() { return channel_ ? &*channel_ : nullptr; }
  CModule* head() { return channel_ ? &stack_->head() : nullptr; }

 private:
  std::unique_ptr<Binder> binder_;
  std::unique_ptr<ModuleStack> stack_;
  std::optional<LinkChannel> channel_;
};

}  // namespace games
