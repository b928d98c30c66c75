// What looks wrong to a speller but is no error: numerals, words in capitals, addresses and the names of files.
// A token is what stands between two blanks.
#pragma once

#include <optional>
#include <string_view>

#include "mailapp/editor/spelling/spell_options.h"
#include "outside/speller/proofreader.h"

namespace mailapp {

using outside::SpellError;
using outside::SpellErrorKind;

bool IsSpellBlank(char character);
bool IsSpellPunctuation(char character);

// The token that holds the range, without the punctuation at its ends.
TextRange TokenAround(std::string_view text, TextRange range);
bool IsInternetName(std::string_view token);  // Also a path, or the name of a file.

bool IsIgnorable(std::string_view text, const SpellError& error, const SpellOptions& options, bool is_english);
// The error's token as a repeated word, when the same one precedes it with only spaces between them.
std::optional<SpellError> AsRepeatedWord(std::string_view text, const SpellError& error);

}  // namespace mailapp
