#include "uikit/dialogs/typing_guard.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "uikit/dialogs/alerts.h"

namespace uikit {

bool MovesFocus(WPARAM key) { return key == VK_TAB || (key >= VK_LEFT && key <= VK_DOWN); }

namespace {

constexpr unsigned kFewLetters = 2;

// Such as Ctrl+E, which opens a new message. The text for it may come much later. A field has uses for the others.
bool IsForeignCommand(WPARAM key) {
  return key >= 'A' && key <= 'Z' && std::string_view("ACVXZ").find(char(key)) == std::string_view::npos;
}

}  // namespace

void TypingGuard::Begin(DWORD now) {
  if (!quiet_since_) quiet_since_ = now;
}

void TypingGuard::NoteText(DWORD time) {
  is_typing_ = true;
  entered_at_.reset();
  if (quiet_since_) quiet_since_ = time;
}

void TypingGuard::NoteWord(DWORD time) {
  NoteText(time);
  letters_ = std::max(letters_, kFewLetters);
}

bool TypingGuard::Drops(const MSG& key, bool fits) {
  const auto is_soon_after = [&](DWORD time, double pauses = 1) {
    return int(key.time - time) < int(pauses * GetAlertReadingTime());
  };
  const bool down = key.message == WM_KEYDOWN;
  if (down && GetKeyState(VK_CONTROL) < 0 && IsForeignCommand(key.wParam)) {
    NoteWord(key.time);
    awaits_text_ = true;
    return false;
  }
  const bool has_typed_words = letters_ >= kFewLetters || awaits_text_;
  if (down && key.wParam == VK_RETURN && is_typing_) {
    const std::optional<DWORD>& last = has_typed_words ? entered_at_ : quiet_since_;
    is_typing_ = !last || is_soon_after(*last);
    entered_at_ = key.time;
    return is_typing_;
  }
  const bool is_text = key.message == WM_CHAR && key.wParam > ' ';
  if (!is_text && !(down && (key.wParam == VK_SPACE || MovesFocus(key.wParam)))) return false;
  // Whoever has written words without a look at the box may stop to think, and go on.
  constexpr unsigned kPausesBehindWords = 6;
  const unsigned pauses = has_typed_words ? kPausesBehindWords : 1;
  is_typing_ = awaits_text_ || !quiet_since_ || is_soon_after(*quiet_since_, pauses) || !fits;
  // Nobody writes the same letter twice so slowly: it is the answer of somebody who was too quick.
  const bool is_repeated = is_text && letters_ > 0 && key.wParam == last_letter_ && fits;
  if (is_repeated && quiet_since_ && !is_soon_after(*quiet_since_, has_typed_words ? 1 : 0.5)) is_typing_ = false;
  awaits_text_ = false;
  if (is_text) last_letter_ = key.wParam;
  letters_ = is_typing_ ? letters_ + is_text : 0;
  if (is_typing_) NoteText(key.time);
  return is_typing_;
}

}  // namespace uikit
