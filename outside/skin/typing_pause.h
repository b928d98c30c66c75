// Keeps a window that opens while the player types from taking the next keys for its own.
#pragma once

#include <optional>

#include "platform/base/clock.h"
#include "platform/window/window.h"

namespace skin {

class TypingPause {
 public:
  void Await(bool is_typing) { typed_at_ = is_typing ? std::optional(GetTickCount()) : std::nullopt; }
  bool IsAwaited() const { return typed_at_.has_value(); }
  // Whether the window drops the message, for PreTranslateMessage: a key that follows without a pause to read, or text.
  // Whoever pauses for a thought goes on with that. Another key ends it.
  bool Drops(const MSG& message);

 private:
  std::optional<DWORD> typed_at_;
};

}  // namespace skin
