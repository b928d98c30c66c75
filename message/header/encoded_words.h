// Headers hold ASCII only. Other characters travel in encoded words: "=?iso-8859-1?q?Caf=E9?=".
#pragma once

#include <string>
#include <string_view>

#include "core/text/eight_bit.h"
#include "message/namespace.h"

namespace message {

// Returns ASCII text unchanged, and anything else as encoded words; a leading "Re:" stays readable. The characters in
// `specials` are encoded too.
std::string EncodeWords(std::string_view text, std::string_view specials = {});
std::string EncodePhrase(std::string_view text);  // a display name

// Many mailers write UTF-8 into their headers as it is. Such text is returned in the screen's character set, and any
// other text unchanged.
std::string ConvertRawUtf8(std::string_view text);

// Decodes into the screen's character set, raw UTF-8 too. Unconvertible says what happens to a word whose character set
// is unknown or whose bytes aren't valid in it. The result is always one line.
enum class Unconvertible { kKeepWord, kTakeBytes };
std::string DecodeWords(std::string_view written, Unconvertible unconvertible = Unconvertible::kKeepWord);

}  // namespace message
