// Tells answers from what somebody goes on typing for another window, without a look at the box that has just opened:
//
//   bool PreTranslateMessage(const MSG& message) { if (typing_.Drops(message)) return true; ...
//
// A letter, a blank, or a key that moves between fields counts when nothing was typed for a while:
//
//   half a second   since the box came up, or since a single key
//   3 seconds       behind a word, or a letter that the box has no use for
//   for ever        behind a command such as Ctrl+E: its text is still to come
//
// Enter counts at once if nothing was typed. Behind a word, Enter and a blank never count at first. But whatever
// presses a button counts when it is pressed again, more slowly than one writes.
#pragma once

#include <optional>

#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

class TypingGuard {
 public:
  void Begin(DWORD now);  // When the box is on the screen. Until then, all is typed for another window.
  // `fits`: the box has a use for the letter.
  bool Drops(const MSG& key, bool fits = true);

  // For a box whose letters press buttons: returns the key, or the letter before that it confirms, or nothing. A letter
  // waits for half a second, since another one would show that it begins a word. Then the box takes it.
  std::optional<MSG> Filter(const MSG& key, bool fits);
  std::optional<MSG> TakeLetter();

 private:
  enum class Typed { kNothing, kKey, kWord, kCommand };
  void Note(Typed typed, const MSG& key);

  std::optional<DWORD> quiet_since_;  // since when the box could be read and nothing was typed
  Typed typed_ = Typed::kNothing;     // for another window, since a key last counted
  WPARAM last_ = 0;                   // the last such key
  std::optional<DWORD> moved_at_;     // when a key last marked another button
  std::optional<MSG> letter_;         // waits
};

}  // namespace uikit
