// The small text operations that the mail programs share. Blanks are spaces and tabs; only the letters A to Z have a
// second case, whatever the locale says.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace core {

constexpr bool IsBlank(char c) { return c == ' ' || c == '\t'; }
constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }
constexpr char ToLower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }
constexpr char ToUpper(char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; }
std::string ToLower(std::string_view text);
std::string ToUpper(std::string_view text);

// Without regard to case.
int CompareNoCase(std::string_view a, std::string_view b);  // below, at or above 0
bool EqualsNoCase(std::string_view a, std::string_view b);
bool StartsWithNoCase(std::string_view text, std::string_view start);
struct LessNoCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return CompareNoCase(a, b) < 0; }
};

std::string_view Trim(std::string_view text);  // without the blanks at both ends
std::size_t TrimTrailingBlanks(std::string& text);
enum class Blanks {
  kTrim,    // Removes the blanks at both ends.
  kSingle,  // Also turns each inner run into one space.
  kRemove,  // Removes all blanks.
};
void CollapseBlanks(std::string& text, Blanks mode);

void StringDropRight(std::string& text, std::size_t count);  // nothing when the text is shorter
// Returns the part before the first separator and leaves what follows the separator in `text`.
std::string CutToken(std::string& text, char separator);
// A menu or button text without its accelerator marks; "&&" gives one "&".
std::string StripAmpersands(std::string_view text);

// The number that a text begins with, after blanks and a sign; 0 when there is none, the nearest when it doesn't fit.
// Base 0 takes it from the text: "0x" begins a hexadecimal number, "0" an octal one.
std::uint32_t ParseNumber(std::string_view text, int base = 10);
// The whole text as a decimal number without sign or blanks.
std::optional<std::uint32_t> ParseWholeNumber(std::string_view text);

}  // namespace core
