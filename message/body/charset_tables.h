// What the codes of each character set mean.
#pragma once

#include <array>
#include <optional>

#include "message/namespace.h"

namespace message {

// A character's Unicode value, or one of these.
constexpr char16_t kNoCharacter = 0;
constexpr char16_t kOtherCharacter = 0xFFFF;  // one that is not in these tables
constexpr char16_t kShiftCharacter = 0xFFFE;

using CharsetTable = std::array<char16_t, 256>;

// The codes of the sets that have no name in CharsetConverter::Set.
namespace charset {

constexpr int Iso8859(int part) { return part - 1; }  // up to part 9
constexpr int kLaterIso8859 = 10;
constexpr int kLatin9 = 14;  // ISO 8859-15, the later one that Western Europe uses
constexpr int kIso2022 = 20;
constexpr int kGb = 21;  // any that is named by its number, such as "gb2312"
constexpr int kKoi8R = 30;
constexpr int kEucKr = 31;
constexpr int kCnGb = 32;
constexpr int kBig5 = 33;
constexpr int kWindows1252 = 41;
constexpr int kMacintosh = 45;
constexpr int kIso646 = 60;  // only what all national forms of ASCII have in common
constexpr int kBritish = 61;
constexpr int kSwedish = 62;
constexpr int kSwedishNames = 63;
constexpr int kCodePage437 = 200;
constexpr int kCodePage850 = 201;
constexpr int kUserDefined = 230;

}  // namespace charset

// Returns null for a set that is not known.
const CharsetTable* FindCharsetTable(int charset);

// The screen's character for one of Unicode. Blanks and hyphens of other widths become usual ones, and what the screen
// lacks becomes kMissingCharacter. Nothing for a character that is never seen, such as a joiner between two emoji.
std::optional<char> ScreenCharacter(char32_t character);
// Some systems write an accent as a character of its own behind the letter. Nothing if the screen lacks both in one.
std::optional<char> AddAccent(char letter, char32_t accent);

}  // namespace message
