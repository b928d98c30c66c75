// What Base64, BinHex and their like have in common: four characters of six bits make three bytes.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "message/namespace.h"

namespace message {

inline constexpr std::uint8_t kNoDigit = 64;

// The value of each character.
using SixBitDigits = std::array<std::uint8_t, 256>;
constexpr SixBitDigits MakeSixBitDigits(std::string_view alphabet) {
  SixBitDigits digits;
  digits.fill(kNoDigit);
  for (std::size_t i = 0; i < alphabet.size(); ++i) digits[std::uint8_t(alphabet[i])] = std::uint8_t(i);
  return digits;
}

class SixBitGroup {
 public:
  bool IsEmpty() const { return digits_ == 0; }
  // Returns true if that made a byte complete.
  bool Add(std::uint8_t digit, char& byte) {
    bits_ = bits_ << 6 | digit;
    digits_ = (digits_ + 1) % 4;
    if (digits_ == 1) return false;
    byte = char(bits_ >> (digits_ == 0 ? 0 : 8 - 2 * digits_));
    return true;
  }

 private:
  std::uint32_t bits_ = 0;
  int digits_ = 0;
};

}  // namespace message
