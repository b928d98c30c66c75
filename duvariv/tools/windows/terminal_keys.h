// What the keys of a telnet window do, apart from typing characters.
#pragma once

#include <optional>
#include <string>

#include "duvariv/tools/terminal/telnet_protocol.h"

namespace duvariv {

struct KeyPress {
  int key = 0;  // VK_...
  KeyModifier modifier = KeyModifier::kNormal;
  bool is_extended = false, is_repeated = false, has_num_lock = false;
};

struct KeyAction {
  unsigned command = 0;  // of the window, or 0
  std::string typed;
};

// Returns nothing for a key that is left to the window.
std::optional<KeyAction> TranslateTerminalKey(const KeyPress& press, const TelnetKeyboard& keyboard,
                                              const TelnetProtocol& session);

// The text that says what a function key does instead of sending its phrase, or 0. Keys are counted from 1.
unsigned ReservedKeyText(const TelnetKeyboard& keyboard, KeyModifier modifier, int key);

}  // namespace duvariv
