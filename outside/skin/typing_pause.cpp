#include "outside/skin/typing_pause.h"

namespace skin {

bool TypingPause::Drops(const MSG& message, Text text) {
  constexpr int kReadingMilliseconds = 500;
  if (message.message != WM_KEYDOWN || !typed_at_) return false;
  const bool is_text = BYTE(message.lParam >> 16) >= ' ';
  const bool has_paused = int(message.time - *typed_at_) >= kReadingMilliseconds;
  if (has_paused && !(is_text && text == Text::kDropped)) return typed_at_.reset(), false;
  typed_at_ = message.time;
  return true;
}

}  // namespace skin
