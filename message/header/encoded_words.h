// Headers hold ASCII only. Other characters travel in encoded words: "=?iso-8859-1?q?Caf=E9?=".
#pragma once

#include <string>
#include <string_view>

#include "message/names.h"

namespace message {

constexpr bool IsEightBit(char c) { return static_cast<unsigned char>(c) >= 128; }
bool HasEightBit(std::string_view text);

// Unchanged when it is all ASCII, else a run of encoded words; a "Re:" in front stays readable. The specials given are
// encoded as well.
std::string EncodeWords(std::string_view text, std::string_view specials = {});
std::string EncodePhrase(std::string_view text);  // a display name

// Into the screen's characters. A word whose character set is unknown, or that isn't valid in it, stays as it was
// written or is taken as it is. The result is one line, whatever the words held.
enum class Unconvertible { kKeepWord, kTakeBytes };
std::string DecodeWords(std::string_view text, Unconvertible unconvertible = Unconvertible::kKeepWord);

}  // namespace message
