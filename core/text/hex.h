// Bytes as two hexadecimal digits, the way quoted-printable texts, URLs and header parameters have them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace core {

// Returns 16 for a character that is not a hexadecimal digit.
constexpr int HexDigitValue(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return 16;
}

// From the first two characters.
constexpr std::optional<char> ParseHexByte(std::string_view text) {
  if (text.size() < 2) return {};
  const int high = HexDigitValue(text[0]);
  const int low = HexDigitValue(text[1]);
  if (high > 15 || low > 15) return {};
  return char(high << 4 | low);
}

inline void AppendHexByte(std::string& text, char byte) {
  text += "0123456789ABCDEF"[std::uint8_t(byte) >> 4];
  text += "0123456789ABCDEF"[std::uint8_t(byte) & 15];
}

}  // namespace core
