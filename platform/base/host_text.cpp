/*
 * Decodes and encodes characters by hand to turn Windows-1252 into UTF-8 and back. TakeCharacter
 * is the strict decoder behind both the UTF-8 check and the way back to Windows-1252. The path
 * functions split at slashes and choose the encoding name by name: a name that is valid UTF-8
 * counts as the host's, and another is taken for Windows-1252.
 */
#include "platform/base/host_text.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace {

// 0x80 to 0x9F; what the set leaves open stands for itself.
constexpr std::array<char16_t, 32> kStrays{0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                           0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                           0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                           0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// The next character, taken off the front; -1 for bytes that are no UTF-8.
std::int32_t TakeCharacter(std::string_view* text) {
  const auto lead = static_cast<unsigned char>(text->front());
  // Leads below 0xC2 could only start a two-byte form of an ASCII character, and those from 0xF5
  // would pass 0x10FFFF.
  const int length = lead < 0x80 ? 1 : lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
  if (length == 0 || text->size() < std::size_t(length)) return -1;
  // The shift leaves the lead's payload bits: 0x0F for three bytes. E2 82 AC gives 2, then 0x82,
  // then 0x20AC.
  std::int32_t code = length == 1 ? lead : lead & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    const auto next = static_cast<unsigned char>((*text)[std::size_t(i)]);
    if ((next & 0xC0) != 0x80) return -1;
    code = code << 6 | (next & 0x3F);
  }
  constexpr std::int32_t kLeast[] = {0, 0, 0x80, 0x800, 0x10000};
  // Refuses forms longer than needed, such as E0 80 80, and the surrogates. The text is shortened
  // only on success.
  if (code < kLeast[length] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) return -1;
  text->remove_prefix(std::size_t(length));
  return code;
}

// Empty names are kept, so a leading or doubled slash survives. A slash byte can't be part of a
// longer UTF-8 character.
template <class Change>
std::string ForEachName(std::string_view path, Change change) {
  std::string out;
  for (;;) {
    const auto slash = path.find('/');
    out += change(path.substr(0, slash));
    if (slash == std::string_view::npos) return out;
    out += '/';
    path.remove_prefix(slash + 1);
  }
}

bool IsAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

std::string ToHostName(std::string_view name) { return IsUtf8(name) ? std::string(name) : Utf8FromWindows1252(name); }

}  // namespace

bool IsUtf8(std::string_view text) {
  while (!text.empty())
    if (TakeCharacter(&text) < 0) return false;
  return true;
}

std::string Utf8FromWindows1252(std::string_view text) {
  std::string out;
  for (unsigned char c : text) {
    const char16_t code = c >= 0x80 && c < 0xA0 ? kStrays[c - 0x80] : c;
    if (code < 0x80) {
      out += char(code);
    } else if (code < 0x800) {
      out += {char(0xC0 | code >> 6), char(0x80 | (code & 0x3F))};
    } else {
      // Three bytes are enough, as the largest code in the table is 0x2122. Byte 0x80 becomes E2
      // 82 AC.
      out += {char(0xE0 | code >> 12), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
    }
  }
  return out;
}

bool Windows1252FromUtf8(std::string_view text, std::string* out) {
  std::string converted;
  while (!text.empty()) {
    const std::int32_t code = TakeCharacter(&text);
    if (code < 0) return false;
    if (code < 0x80 || (code >= 0xA0 && code <= 0xFF)) {
      converted += char(code);
    } else {
      const auto stray = std::ranges::find(kStrays, code);
      // On failure `out` keeps its old value.
      if (stray == kStrays.end()) return false;
      converted += char(0x80 + (stray - kStrays.begin()));
    }
  }
  *out = std::move(converted);
  return true;
}

std::string ToHostPath(std::string_view path) {
  return IsAscii(path) ? std::string(path) : ForEachName(path, ToHostName);
}

std::string FromHostPath(std::string_view path) {
  if (IsAscii(path)) return std::string(path);
  return ForEachName(path, [](std::string_view name) {
    std::string text;
    // The bytes C3 83 C2 A9 would turn into C3 A9, which is itself valid UTF-8 and would not be
    // converted back, so such a name stays as it is.
    return Windows1252FromUtf8(name, &text) && ToHostName(text) == name ? text : std::string(name);
  });
}
