/*
 * Converts text one byte at a time. A name is first turned into the code of a set. A byte that
 * stands for a character by itself goes through two tables, from its code to a Unicode character
 * and from there to the code in the target. Bytes of UTF-7 and UTF-8 are held back until the
 * character is complete, and then take the second half of that path. Step therefore has to see
 * each byte before MapChar does, and a text read in pieces must end with Flush, or its last
 * character is lost.
 */
#include "message/body/charset_converter.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "core/base/text.h"
#include "message/body/charset_tables.h"
#include "message/body/transfer_decoder.h"

namespace message {
namespace {

constexpr char32_t kByteOrderMark = 0xFEFF, kFirstOfFourBytes = 0x10000, kLastCharacter = 0x10FFFF;

// "ISO646-SE2" is "ISO", 646 and the rest "SE2".
struct SetName {
  std::string_view prefix;
  std::optional<std::uint32_t> number;
  std::string_view rest;
};

// "ISO_8859-1:1987" gives "ISO", 8859 and "1:1987"; splitting that rest again gives the number 1.
// Without digits the whole name is the prefix.
SetName SplitCharsetName(std::string_view name) {
  constexpr std::string_view kDigits = "0123456789";
  const std::size_t begin = std::min(name.find_first_of(kDigits), name.size());
  const std::size_t end = std::min(name.find_first_not_of(kDigits, begin), name.size());
  SetName split{name.substr(0, begin), ParseWholeNumber(name.substr(begin, end - begin)), name.substr(end)};
  if (split.prefix.ends_with('-') || split.prefix.ends_with('_')) split.prefix.remove_suffix(1);
  if (split.rest.starts_with('-') || split.rest.starts_with('_')) split.rest.remove_prefix(1);
  return split;
}

bool EndsWithNoCase(std::string_view text, std::string_view end) {
  return text.size() >= end.size() && EqualsNoCase(text.substr(text.size() - end.size()), end);
}

// The code for a character in the set; first the same one, then the one that differs by the top bit.
std::optional<char> Encode(const CharsetTable& table, char16_t character, std::uint8_t near) {
  for (int code : {int(near), near ^ 0x80})
    if (table[std::size_t(code)] == character) return char(code);
  // Where a set has the character twice, the half of the table that holds `near` wins.
  for (int half : {near & 0x80, ~near & 0x80})
    for (int code = half; code < half + 128; ++code)
      if (table[std::size_t(code)] == character) return char(code);
  return {};
}

// The three marks must not reach Encode: found in both tables, one of them would pass for a shared
// character.
bool HasCharacter(char16_t character) {
  return character != kNoCharacter && character != kOtherCharacter && character != kShiftCharacter;
}

}  // namespace

std::string ReplaceMissingCharacters(std::string text) {
  std::ranges::replace(text, kMissingCharacter, '?');
  return text;
}

bool NeedsUtf8(std::string_view text) {
  return std::ranges::any_of(text, [](std::uint8_t code) { return code >= 0x80 && code < 0xA0; });
}

int CharsetConverter::CharsetCode(std::string_view name, int if_empty) {
  name = name.substr(0, name.rfind('*'));  // A language may follow: us-ascii*en
  name = Trim(name);
  if (name.size() > 2 && name.starts_with('\'') && name.ends_with('\'')) name = name.substr(1, name.size() - 2);
  if (name.empty()) return if_empty;
  // Both "koi8-r" and "koi8_r".
  auto is = [&](std::string_view known) {
    if (name.size() != known.size()) return false;
    for (std::size_t i = 0; i < name.size(); ++i)
      if (ToLower(name[i]) != known[i] && !(name[i] == '_' && known[i] == '-')) return false;
    return true;
  };
  if (is("us-ascii") || is("ascii") || is("ansi-x3.4-1968")) return kUsAscii;  // cron writes the last one
  if (is("latin1")) return kLatin1;
  if (is("utf8")) return kUtf8;
  if (is("windows-1252") || is("cp1252")) return charset::kWindows1252;

  // The second split takes apart what follows the first number, such as the part of ISO 8859 or
  // the country.
  const SetName first = SplitCharsetName(name);
  const SetName second = SplitCharsetName(first.rest);
  if (StartsWithNoCase(first.prefix, "iso")) {
    if (first.number == 646u) {
      if (EqualsNoCase(second.prefix, "gb")) return charset::kBritish;
      if (EqualsNoCase(second.prefix, "se")) return second.number == 2u ? charset::kSwedishNames : charset::kSwedish;
      return EqualsNoCase(second.prefix, "fi") ? charset::kSwedish : charset::kIso646;
    }
    // Part 15 has to be tested before the range. A missing part compares as less than 1 and so
    // gives kLaterIso8859.
    if (first.number == 8859u && second.number == 15u) return charset::kLatin9;
    if (first.number == 8859u)
      return second.number >= 1u && second.number <= 9u ? charset::Iso8859(int(*second.number))
                                                        : charset::kLaterIso8859;
    if (first.number == 2022u) return charset::kIso2022;
  }
  if (EqualsNoCase(first.prefix, "sen") && first.number == 850200u) {
    if (EqualsNoCase(second.prefix, "b")) return charset::kSwedish;
    if (EqualsNoCase(second.prefix, "c")) return charset::kSwedishNames;
  }
  if (EqualsNoCase(first.prefix, "gb") && first.number) return charset::kGb;
  if (is("cn-gb")) return charset::kCnGb;
  if (EndsWithNoCase(first.prefix, "big") && first.number == 5u) return charset::kBig5;
  // The end is enough, since names such as "unicode-1-1-utf-7" are in use.
  if (EndsWithNoCase(name, "utf-7")) return kUtf7;
  if (EndsWithNoCase(name, "utf-8")) return kUtf8;
  if (is("koi8-r")) return charset::kKoi8R;
  if (is("euc-kr")) return charset::kEucKr;
  if (is("macintosh")) return charset::kMacintosh;
  if (is("unknown-8bit")) return kUnlabelled;
  // Any prefix will do, as in "cp437" and "ibm437".
  if (first.number == 437u && !second.number) return charset::kCodePage437;
  if (first.number == 850u && !second.number) return charset::kCodePage850;
  if (is("x-user-defined")) return charset::kUserDefined;
  return kUnknownSet;
}

CharsetConverter::Mapped CharsetConverter::MapChar(char& byte, int source, int target) {
  const auto code = std::uint8_t(byte);
  // Mailers call Windows-1252 ISO 8859-1, which has no characters where the two differ, or don't name it at all.
  if (target == kScreen && (source == kLatin1 || (source == kUsAscii && code >= 0x80))) source = kScreen;
  const CharsetTable* from = FindCharsetTable(source);
  const char16_t character = from ? (*from)[code] : kNoCharacter;
  // Within one set there is nothing to look up, and the character merely decides the result.
  if (source != target && HasCharacter(character)) {
    const CharsetTable* to = FindCharsetTable(target);
    const std::optional<char> found = to ? Encode(*to, character, code) : std::nullopt;
    // On the screen a box replaces the character, which counts as success; for other targets
    // `byte` stays as it was.
    if (!found && target != kScreen) return kMissing;
    byte = found.value_or(kMissingCharacter);
    return kPlain;
  }
  // Unlabelled text names no set to judge it by, so its codes from 0x80 on, and those that the
  // table of ISO 2022 marks as shifts, count as plain even without a character.
  if (source == kUnlabelled && target == kUnlabelled && (code >= 0x80 || code == 14 || code == 15 || code == 27))
    return kPlain;
  if (character == kNoCharacter) return kControl;
  if (character == kShiftCharacter) return kShift;
  return character == kOtherCharacter ? kMissing : kPlain;
}

CharsetConverter::Converted CharsetConverter::Convert(std::string_view text, std::string_view charset, int target) {
  Reset();
  const int source = CharsetCode(charset);
  if (source == kUnknownSet) return {std::string(text), false};
  Converted result;
  for (char byte : text) {
    if (Step(byte, source, target, result)) continue;
    // Relies on the order of Mapped: kMissing and kShift spoil the text, kControl does not. The
    // byte is added in either case.
    if (MapChar(byte, source, target) >= kMissing) result.clean = false;
    result.text += byte;
  }
  Complete(result);
  return result;
}

// In UTF-7, "+AOk-" holds "AOk", decodes it to 00 E9 and drops the minus sign; "+-" is a plus
// sign. Other characters outside Base64 end the run too, but are then treated as themselves. A
// UTF-8 character ends at the first byte that doesn't continue it, not when its length is reached.
bool CharsetConverter::Step(char byte, int charset, int target, Converted& result) {
  const bool is_high = std::uint8_t(byte) >= 0x80;
  if (pending_ == Pending::kUtf7) {
    if (IsBase64Char(byte)) {
      held_ += byte;
      return true;
    }
    if (byte == '-' && held_.empty()) {
      Reset();
      result.text += '+';
      return true;
    }
    Complete(result);
    if (byte == '-') return true;
  } else if (pending_ == Pending::kUtf8) {
    if ((byte & 0xC0) == 0x80) {
      held_ += byte;
      return true;
    }
    Complete(result);
  }
  // Must follow Complete, which writes to the old target and then resets it.
  target_ = target;
  if (charset == kUtf7 && byte == '+') {
    pending_ = Pending::kUtf7;
  } else if (charset == kUtf8 && is_high) {
    pending_ = Pending::kUtf8;
    held_ = byte;
  } else {
    return false;
  }
  return true;
}

void CharsetConverter::FlushWhole(Converted& result) {
  // UTF-7 is left alone: its digits don't show whether more will follow.
  if (pending_ != Pending::kUtf8) return;
  const auto lead = std::uint8_t(held_[0]);
  if (held_.size() == (lead >= 0xF0 ? 4u : lead >= 0xE0 ? 3u : 2u)) Complete(result);
}

CharsetConverter::Converted CharsetConverter::Flush() {
  Converted result;
  Complete(result);
  return result;
}

void CharsetConverter::Complete(Converted& result) {
  if (pending_ == Pending::kUtf7) CompleteUtf7(result);
  if (pending_ == Pending::kUtf8) CompleteUtf8(result);
  Reset();
}

void CharsetConverter::CompleteUtf7(Converted& result) {
  if (held_.empty()) {  // a plus sign that should have been written "+-"
    result.text += '+';
    result.clean = false;
    return;
  }
  const std::string bytes = Base64Decoder().DecodeString(held_);
  // A single leftover digit can't make a byte, and a single leftover byte can't make a character.
  if (held_.size() % 4 == 1 || bytes.size() % 2 != 0) result.clean = false;
  for (std::size_t i = 0; i + 1 < bytes.size(); i += 2)
    AddUnicode(char32_t(std::uint8_t(bytes[i]) << 8 | std::uint8_t(bytes[i + 1])), result);
}

void CharsetConverter::CompleteUtf8(Converted& result) {
  const auto lead = std::uint8_t(held_[0]);
  // Stays 0 for a malformed sequence, which AddUnicode reports as not clean. E2 82 AC gives 0x2000
  // | 0x80 | 0x2C = 0x20AC, the euro sign.
  char32_t character = 0;
  if (held_.size() == 2 && lead >= 0xC2 && lead < 0xE0)
    character = char32_t(lead & 0x1F) << 6 | (held_[1] & 0x3F);
  else if (held_.size() == 3 && lead >= 0xE0 && lead < 0xF0)
    character = char32_t(lead & 0x0F) << 12 | char32_t(held_[1] & 0x3F) << 6 | (held_[2] & 0x3F);
  else if (held_.size() == 4 && lead >= 0xF0 && lead < 0xF8)
    character = char32_t(lead & 0x07) << 18 | char32_t(held_[1] & 0x3F) << 12 | char32_t(held_[2] & 0x3F) << 6 |
                (held_[3] & 0x3F);
  // A character written with more bytes than it needs is refused; for two bytes, the lowest lead
  // of 0xC2 sees to that.
  const bool is_too_long =
      (held_.size() == 3 && character < 0x800) || (held_.size() == 4 && character < kFirstOfFourBytes);
  if (is_too_long || character > kLastCharacter) character = 0;
  AddUnicode(character, result);
}

void CharsetConverter::AddUnicode(char32_t character, Converted& result) const {
  if (target_ == kScreen) {
    // An "e" followed by U+0301 becomes a single "é". The letter must still be in `result`: once
    // that was handed over, the accent stands alone.
    const std::optional<char> accented = result.text.empty() ? std::nullopt : AddAccent(result.text.back(), character);
    if (accented) {
      result.text.back() = *accented;
      return;
    }
    if (character == kNoCharacter) result.clean = false;
    if (const std::optional<char> code = ScreenCharacter(character)) result.text += *code;
    return;
  }
  if (character == kByteOrderMark) return;
  std::optional<char> code;
  const CharsetTable* table = FindCharsetTable(target_);
  // The range is tested before the cast, which would turn 0x10041 into "A". No source byte is at
  // hand, so `near` is 0 and the lower half is searched first.
  if (table && character < 0x10000 && HasCharacter(char16_t(character))) code = Encode(*table, char16_t(character), 0);
  if (!code) result.clean = false;
  result.text += code.value_or(kMissingCharacter);
}

}  // namespace message
