// What the codes of each character set mean.
#pragma once

#include <array>
#include <optional>

#include "message/names.h"

namespace message {

// A character's Unicode value, or one of these.
constexpr char16_t kNoCharacter = 0;
constexpr char16_t kOtherCharacter = 0xFFFF;  // one that is not in these tables
constexpr char16_t kShiftCharacter = 0xFFFE;

using CharsetTable = std::array<char16_t, 256>;

// Returns null for a set that is not known.
const CharsetTable* FindCharsetTable(int charset);

// The screen's character for one of Unicode. Blanks and hyphens of other widths become usual ones, and what the screen
// lacks becomes kLackingMark. Nothing for a character that is never seen, such as a joiner between two emoji.
std::optional<char> ScreenCharacter(char32_t character);

}  // namespace message
