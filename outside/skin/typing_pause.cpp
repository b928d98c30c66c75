/*
 * Drops the keys of a player who was still typing until one that is no text comes after a pause.
 */
#include "outside/skin/typing_pause.h"

namespace skin {

namespace {

// Keys that only change the next one.
bool IsModifier(WPARAM key) { return key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU || key == VK_CAPITAL; }

}  // namespace

bool TypingPause::Drops(const MSG& message) {
  constexpr int kReadingMilliseconds = 500;
  if (message.message != WM_KEYDOWN || !typed_at_ || IsModifier(message.wParam)) return false;
  const bool is_text = BYTE(message.lParam >> 16) >= ' ' || message.wParam == VK_BACK || message.wParam == VK_DELETE;
  // The unsigned subtraction stays right when the tick count wraps round to zero.
  const bool has_paused = int(message.time - *typed_at_) >= kReadingMilliseconds;
  if (has_paused && !is_text) return typed_at_.reset(), false;
  typed_at_ = message.time;
  return true;
}

}  // namespace skin
