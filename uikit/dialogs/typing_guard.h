// Tells answers from what somebody goes on typing for another window, without a look at the box that has just opened:
//
//   bool PreTranslateMessage(const MSG& message) { if (typing_.Drops(message)) return true; ...
//
// The box can be read after a third of a second. From then on, whatever presses or marks a button counts at once, and
// Enter does so from the beginning. But who was writing text when the box came up, gives a command for another window
// or presses what the box has no use for is busy elsewhere. Then nothing counts until he has paused for a second.
#pragma once

#include <optional>

#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

class TypingGuard {
 public:
  // `written_at`: when he last typed text, if that was the last thing he did.
  void Open(std::optional<DWORD> written_at) { elsewhere_at_ = written_at; }
  void Show(DWORD now);                           // when the box is on the screen
  enum class Letter { kText, kAnswer, kUnused };  // for a field, for a button, or for neither
  bool Drops(const MSG& key, Letter letter = Letter::kText);

 private:
  std::optional<DWORD> shown_at_, elsewhere_at_;
};

}  // namespace uikit
