#include "message/body/transfer_decoder.h"

#include <cstdint>

namespace message {

std::string Base64Decoder::DecodeString(std::string_view text) {
  constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string bytes;
  std::uint32_t bits = 0;
  int count = 0;
  for (char c : text) {
    if (c == '=') break;
    const std::size_t digit = kAlphabet.find(c);
    bits = bits << 6 | std::uint32_t(digit == kAlphabet.npos ? 0 : digit);
    if ((count += 6) >= 8) bytes += char(bits >> (count -= 8));
  }
  return bytes;
}

}  // namespace message
