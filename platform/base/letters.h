// What the characters of Windows-1252 are, independent of any locale.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

// The letters above ASCII stand in two rows, capitals from 0xC0 and small ones from 0xE0, with a few strays.
constexpr char ToLower(char character) {
  auto c = static_cast<unsigned char>(character);
  if ((c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xDE && c != 0xD7)) return char(c + 0x20);
  if (c == 0x8A || c == 0x8C || c == 0x8E) return char(c + 0x10);
  return c == 0x9F ? char(0xFF) : character;
}

constexpr char ToUpper(char character) {
  auto c = static_cast<unsigned char>(character);
  if ((c >= 'a' && c <= 'z') || (c >= 0xE0 && c <= 0xFE && c != 0xF7)) return char(c - 0x20);
  if (c == 0x9A || c == 0x9C || c == 0x9E) return char(c - 0x10);
  return c == 0xFF ? char(0x9F) : character;
}

constexpr bool IsLetter(char c) {
  return ToLower(c) != c || ToUpper(c) != c || c == char(0xDF) || c == char(0xAA) || c == char(0xBA) ||
         c == char(0x83) || c == char(0xB5);
}
constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// The order of two texts without regard to case: below, above or equal to 0.
constexpr int CompareNoCase(std::string_view a, std::string_view b) {
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
    int difference = static_cast<unsigned char>(ToLower(a[i])) - static_cast<unsigned char>(ToLower(b[i]));
    if (difference != 0) return difference;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size();
}
constexpr bool StartsWithNoCase(std::string_view text, std::string_view start) {
  return CompareNoCase(text.substr(0, start.size()), start) == 0;
}
