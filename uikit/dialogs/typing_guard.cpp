#include "uikit/dialogs/typing_guard.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "platform/base/letters.h"
#include "platform/window/key_flags.h"
#include "uikit/dialogs/alerts.h"

namespace uikit {
namespace {

bool IsDown(const MSG& key, WPARAM code) { return key.message == WM_KEYDOWN && key.wParam == code; }
bool IsLetter(const MSG& key) { return key.message == WM_CHAR && key.wParam > ' '; }
bool MovesFocus(const MSG& key) {
  return IsDown(key, VK_TAB) || (key.message == WM_KEYDOWN && key.wParam >= VK_LEFT && key.wParam <= VK_DOWN);
}

bool PressesMarked(const MSG& key) { return IsDown(key, VK_RETURN) || IsDown(key, VK_SPACE); }

// Such as Ctrl+E, which opens a new message. A field has uses for the others.
bool IsForeignCommand(const MSG& key) {
  return key.message == WM_KEYDOWN && GetKeyState(VK_CONTROL) < 0 && key.wParam >= 'A' && key.wParam <= 'Z' &&
         std::string_view("ACVXZ").find(char(key.wParam)) == std::string_view::npos;
}

bool IsWithin(const MSG& key, DWORD since, double pauses) {
  return int(key.time - since) < int(pauses * GetAlertReadingTime());
}

}  // namespace

void TypingGuard::Begin(DWORD now) {
  if (!quiet_since_) quiet_since_ = now;
}

void TypingGuard::Note(Typed typed, const MSG& key) {
  typed_ = typed;
  last_ = key.wParam;
  if (quiet_since_) quiet_since_ = key.time;
}

bool TypingGuard::Drops(const MSG& key, bool fits) {
  using enum Typed;
  if (IsForeignCommand(key)) {
    Note(kCommand, key);
    return false;
  }
  const bool enter = IsDown(key, VK_RETURN), letter = IsLetter(key), presses = PressesMarked(key);
  if (enter ? typed_ == kNothing : !letter && !presses && !MovesFocus(key)) return false;

  // Whoever has written words without a look at the box may stop to think, and go on.
  constexpr double kPausesBehindWord = 6;
  const bool behind_word = typed_ >= kWord;
  const auto was_quiet = [&](double pauses) { return quiet_since_ && !IsWithin(key, *quiet_since_, pauses); };
  const bool may_be_answer = typed_ != kCommand && !(presses && behind_word);
  const bool has_waited = may_be_answer && was_quiet(behind_word ? kPausesBehindWord : 1);
  const bool is_pressed_again = (presses || letter) && key.wParam == last_ && !(HIWORD(key.lParam) & KF_REPEAT);
  if (fits && (has_waited || (is_pressed_again && was_quiet(behind_word ? 1 : 0.5)))) {
    typed_ = kNothing;
    return false;
  }
  const bool is_word = behind_word || (letter && (typed_ == kKey || !fits));
  Note(presses ? std::max(typed_, kKey) : is_word ? kWord : kKey, key);
  return true;
}

std::optional<MSG> TypingGuard::Filter(const MSG& key, bool fits) {
  if (letter_ && (IsLetter(key) || key.message == WM_KEYDOWN)) {
    const MSG letter = *std::exchange(letter_, std::nullopt);
    if (IsDown(key, VK_ESCAPE)) return key;
    if (IsDown(key, VK_RETURN) || IsDown(key, WPARAM(ToUpper(char(letter.wParam))))) return letter;
    if (!IsForeignCommand(key)) return Note(Typed::kWord, key), std::nullopt;
  }
  if (Drops(key, fits)) return std::nullopt;
  // Whoever walks through a list that the question has covered presses Enter without a look at the marked button.
  if (MovesFocus(key)) moved_at_ = key.time;
  if (PressesMarked(key) && moved_at_ && IsWithin(key, *moved_at_, 0.5)) return std::nullopt;
  if (!IsLetter(key) || GetAlertReadingTime() == 0) return key;
  letter_ = key;
  return std::nullopt;
}

std::optional<MSG> TypingGuard::TakeLetter() { return std::exchange(letter_, std::nullopt); }

}  // namespace uikit
