#include "uikit/dialogs/typing_guard.h"

#include "uikit/dialogs/alerts.h"

namespace uikit {

bool MovesFocus(WPARAM key) { return key == VK_TAB || (key >= VK_LEFT && key <= VK_DOWN); }

void TypingGuard::Begin(DWORD now) {
  if (!quiet_since_) quiet_since_ = now;
}

void TypingGuard::NoteText(DWORD time) {
  is_typing_ = true;
  entered_at_.reset();
  if (quiet_since_) quiet_since_ = time;
}

bool TypingGuard::Drops(const MSG& key, bool fits) {
  const auto is_soon_after = [&](DWORD time) { return int(key.time - time) < int(GetAlertReadingTime()); };
  const bool down = key.message == WM_KEYDOWN;
  // A command such as Ctrl+E begins something else.
  if (down && GetKeyState(VK_CONTROL) < 0 && quiet_since_) quiet_since_ = key.time;
  if (down && key.wParam == VK_RETURN && is_typing_) {
    is_typing_ = !entered_at_ || is_soon_after(*entered_at_);
    entered_at_ = key.time;
    return is_typing_;
  }
  const bool is_text = key.message == WM_CHAR && key.wParam > ' ';
  if (!is_text && !(down && (key.wParam == VK_SPACE || MovesFocus(key.wParam)))) return false;
  is_typing_ = !quiet_since_ || is_soon_after(*quiet_since_) || !fits;
  if (is_typing_) NoteText(key.time);
  return is_typing_;
}

}  // namespace uikit
