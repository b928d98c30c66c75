// The texts of the games client in the player's language.
//
// Four modules carry them: TSREN, TSRENAU, TSRENUS and TSRNL. Each is made of the lists in english/, with those in
// american/ or dutch/ laid over them. A new text goes into its area's English list and into the Dutch one.
#pragma once

#include <string>

#include "platform/base/resources.h"

// Without a module, the text is the English one that the program carries itself.
inline std::string LoadLanguageString(HANDLE module, unsigned id) {
  std::string text = module ? LoadString(module, id) : std::string();
  return text.empty() ? LoadString(id) : text;
}
