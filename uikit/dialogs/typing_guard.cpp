#include "uikit/dialogs/typing_guard.h"

#include <string_view>

#include "uikit/dialogs/alerts.h"

namespace uikit {
namespace {

bool IsDown(const MSG& key, WPARAM code) { return key.message == WM_KEYDOWN && key.wParam == code; }
bool MovesFocus(const MSG& key) {
  return IsDown(key, VK_TAB) || (key.message == WM_KEYDOWN && key.wParam >= VK_LEFT && key.wParam <= VK_DOWN);
}

// Such as Ctrl+E, which opens a new message. A field has uses for the others.
bool IsForeignCommand(const MSG& key) {
  return key.message == WM_KEYDOWN && GetKeyState(VK_CONTROL) < 0 && key.wParam >= 'A' && key.wParam <= 'Z' &&
         std::string_view("ACVXZ").find(char(key.wParam)) == std::string_view::npos;
}

}  // namespace

void TypingGuard::Show(DWORD now) {
  if (!shown_at_) shown_at_ = now;
}

bool TypingGuard::Drops(const MSG& key, Letter letter) {
  if (IsForeignCommand(key)) return elsewhere_at_ = key.time, false;
  const bool is_letter = key.message == WM_CHAR && key.wParam > ' ', is_enter = IsDown(key, VK_RETURN);
  if (!is_letter && !is_enter && !IsDown(key, VK_SPACE) && !MovesFocus(key)) return false;

  constexpr DWORD kPause = 3;
  const DWORD reading = GetAlertReadingTime();
  const auto is_within = [&](DWORD time, DWORD since) { return int(key.time - since) < int(time); };
  const bool is_early = !is_enter && (!shown_at_ || is_within(reading, *shown_at_));
  const bool is_busy = elsewhere_at_ && is_within(kPause * reading, *elsewhere_at_);
  const bool drops = is_early || is_busy || (is_letter && letter == Letter::kUnused);
  const bool may_be_answer = is_enter || (is_letter && letter == Letter::kAnswer);
  if (drops && !may_be_answer) elsewhere_at_ = key.time;
  return drops;
}

}  // namespace uikit
