// The three corrections of capitals that are made while the user types.
//
// A user who takes a correction back and types on gets an exception, which holds in all texts until the program ends.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "mailapp/editor/spelling/spell_options.h"

namespace mailapp {

class Autocorrector {
 public:
  struct Word {
    std::string text;
    TextOffset offset = 0;
    std::string preceding;  // The word before it.
    bool starts_sentence = false;
  };

  // "hELLO" for a word that was typed with Caps Lock on and Shift for its first letter.
  static std::optional<std::string> CorrectCapsLock(std::string_view word);
  // A small letter at the start of a sentence, or "TWo" initial capitals, as far as the options ask for it.
  std::optional<std::string> Autocorrect(const Word& word, const SpellOptions& options);

 private:
  Word last_corrected_;
};

}  // namespace mailapp
