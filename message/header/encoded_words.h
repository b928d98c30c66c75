// Headers hold ASCII only. Other characters travel in encoded words: "=?iso-8859-1?q?Caf=E9?=".
#pragma once

#include <string>
#include <string_view>

#include "message/names.h"

namespace message {

constexpr bool IsEightBit(char c) { return static_cast<unsigned char>(c) >= 128; }
bool HasEightBit(std::string_view text);

// Returns ASCII text unchanged, and anything else as encoded words; a leading "Re:" stays readable. The characters in
// `specials` are encoded too.
std::string EncodeWords(std::string_view text, std::string_view specials = {});
std::string EncodePhrase(std::string_view text);  // a display name

// Decodes into the screen's character set. Unconvertible says what happens to a word whose character set is unknown or
// whose bytes aren't valid in it. The result is always one line.
enum class Unconvertible { kKeepWord, kTakeBytes };
std::string DecodeWords(std::string_view text, Unconvertible unconvertible = Unconvertible::kKeepWord);

}  // namespace message
