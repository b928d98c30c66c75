#include "core/kit/message_id.h"

#include <atomic>
#include <bit>
#include <cstdint>

#include "core/base/time_value.h"

namespace core {
namespace {

constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+$";
constexpr std::size_t kDataDigits = 14;
constexpr std::size_t kLength = kDataDigits + 2;

// A cyclic checksum of 12 bits.
unsigned Checksum(std::string_view digits) {
  unsigned check = 0xFFF;
  for (char digit : digits) {
    check ^= unsigned(kDigits.find(digit)) << 6;
    for (int bit = 0; bit < 6; ++bit) check = check & 0x800 ? (check << 1 ^ 0x80F) & 0xFFF : check << 1;
  }
  return check;
}

std::string ChecksumDigits(std::string_view digits) {
  const unsigned check = Checksum(digits);
  return {kDigits[check & 63], kDigits[check >> 6]};
}

}  // namespace

std::string NewMessageId(int author, std::string_view domain) {
  static std::atomic<std::uint32_t> counter;
  const std::uint32_t time = CurrentTime().Seconds();
  const std::uint32_t low = time << 10 | (counter++ & 0x3FF);
  std::uint64_t high = std::uint64_t(author & 0xFF) << 10 | time >> 22;
  std::uint64_t bits = std::uint64_t(low) << 32 | (low ^ std::rotl(low, 16));
  std::string digits;
  for (std::size_t i = 0; i < kDataDigits; ++i) {
    digits += kDigits[bits & 63];
    bits = bits >> 6 | high << 58;
    high >>= 6;
  }
  return "<" + digits + ChecksumDigits(digits) + "@" + std::string(domain) + ">";
}

std::optional<int> DecodeOwnMessageId(std::string_view id) {
  if (id.size() < 2) return {};
  id = id.substr(1, id.size() - 2);
  const std::size_t at = id.rfind('@');
  if (at != kLength || id.substr(0, at).find_first_not_of(kDigits) != id.npos) return {};
  const std::string_view digits = id.substr(0, kDataDigits);
  if (ChecksumDigits(digits) != id.substr(kDataDigits, 2)) return {};
  // Bits 74 to 81: the upper four of digit 12, the lower four of digit 13.
  return int(kDigits.find(digits[12]) >> 2 | (kDigits.find(digits[13]) & 15) << 4);
}

}  // namespace core
