// Where words end, for all searches.
#pragma once

#include <string_view>

#include "platform/base/letters.h"

namespace core {

// Blanks and punctuation. A hyphen counts only before a letter, a space, another hyphen or the end (`next` is 0).
constexpr bool IsWordBreak(char character, char next) {
  if (character == '-') return next == 0 || next == ' ' || next == '-' || IsLetter(next);
  constexpr std::string_view kBreaks = " !\"'()*,./:;<>?[\\]{|}";
  return kBreaks.find(character) != kBreaks.npos;
}

}  // namespace core
