// Tells answers from what somebody goes on typing for another window, without a look at the box that has just opened:
//
//   bool PreTranslateMessage(const MSG& message) { if (typing_.Drops(message)) return true; ...
//
// Letters, blanks and the keys that move between fields do nothing before anybody can have read the box, and neither
// does what follows them without a pause, or a command such as Ctrl+E. Behind such text, Enter first answers when it is
// pressed again.
#pragma once

#include <optional>

#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

bool MovesFocus(WPARAM key);

class TypingGuard {
 public:
  void Begin(DWORD now);  // When the box is on the screen. Until then, all is typed for another window.
  // `fits`: the box has a use for the letter.
  bool Drops(const MSG& key, bool fits = true);
  void NoteWord(DWORD time);  // What the box got has turned out to begin a text.

 private:
  void NoteText(DWORD time);

  std::optional<DWORD> quiet_since_;  // since when the box could be read and nothing was typed
  std::optional<DWORD> entered_at_;   // when Enter was last dropped
  bool is_typing_ = false, awaits_text_ = false;
  unsigned letters_ = 0;    // dropped since a key last reached the box
  WPARAM last_letter_ = 0;  // of these
};

}  // namespace uikit
