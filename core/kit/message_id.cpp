/*
 * Builds Message-IDs from a stamp, the author and the installation's word, and recognizes them
 * again. NewMessageId packs the bits into digits, lowest first, and adds the checksum; OwnDigits
 * tests form and checksum before anything is read with BitsFrom. The stamp is stored as it is, so
 * that MatchOwnMessageId can use it to take the mixing off the word.
 */
#include "core/kit/message_id.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <mutex>

#include "core/base/time_value.h"
#include "core/kit/kit.h"
#include "core/kit/randomness.h"

namespace core {
namespace {

constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+$";
constexpr std::size_t kDataDigits = 14;
constexpr std::size_t kLength = kDataDigits + 2;

// A cyclic checksum of 12 bits.
unsigned Checksum(std::string_view digits) {
  // Expects only characters of kDigits; OwnDigits makes sure of that before it comes here.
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

// The time in seconds, then a ten-bit counter of that second's ids, which starts anywhere. When it overflows, the time
// runs ahead.
std::uint64_t NextStamp() {
  static std::mutex lock;
  static std::uint64_t last = 0;
  const std::uint64_t now = std::uint64_t(CurrentTime().Seconds()) << 10;
  std::lock_guard guard(lock);
  // If the second T starts at count 1023, the next id gets T + 1 with count 0. When the clock
  // reaches T + 1, last isn't below now, and counting simply goes on.
  return last = last < now ? now | (RandomWord() & 0x3FF) : last + 1;
}

// Only exclusive ors, so a second call with the same stamp gives the word back.
std::uint32_t MixIn(std::uint32_t word, std::uint32_t stamp) { return word ^ stamp ^ std::rotl(stamp, 16); }

// The data bits from that one on, at most 32.
std::uint32_t BitsFrom(std::string_view digits, std::size_t first) {
  std::uint64_t bits = 0;
  // Seven digits hold 42 bits, enough for 32 after up to 5 skipped ones. From bit 74 on, only
  // digits 12 and 13 are left: 12 bits, less the 2 skipped.
  const std::size_t digit = first / 6;
  for (std::size_t i = digit; i < std::min(digit + 7, kDataDigits); ++i)
    bits |= std::uint64_t(kDigits.find(digits[i])) << 6 * (i - digit);
  return std::uint32_t(bits >> first % 6);
}

// The digits, if they are one of our ids.
std::optional<std::string_view> OwnDigits(std::string_view id) {
  if (id.size() < 2) return {};
  id = id.substr(1, id.size() - 2);
  const std::size_t at = id.rfind('@');
  if (at != kLength || id.substr(0, at).find_first_not_of(kDigits) != id.npos) return {};
  // A view into the caller's id, good only as long as that lives.
  const std::string_view digits = id.substr(0, kDataDigits);
  if (ChecksumDigits(digits) != id.substr(kDataDigits, 2)) return {};
  return digits;
}

}  // namespace

std::string NewMessageId(int author, std::string_view domain) {
  const std::uint64_t stamp = NextStamp();
  const auto low = std::uint32_t(stamp);
  std::uint64_t bits = std::uint64_t(low) << 32 | MixIn(KitInstallation(), low);
  // The upper part of the stamp has ten bits as long as the seconds fit in 32; the seat follows at
  // bit 64 + 10 = 74.
  std::uint64_t high = std::uint64_t(author & 0xFF) << 10 | stamp >> 32;
  std::string digits;
  for (std::size_t i = 0; i < kDataDigits; ++i) {
    digits += kDigits[bits & 63];
    // Shifts both words as one: the lowest six bits of high move in at the top.
    bits = bits >> 6 | high << 58;
    high >>= 6;
  }
  return "<" + digits + ChecksumDigits(digits) + "@" + std::string(domain) + ">";
}

std::optional<int> DecodeOwnMessageId(std::string_view id) {
  const std::optional<std::string_view> digits = OwnDigits(id);
  if (!digits) return {};
  return int(BitsFrom(*digits, 74) & 0xFF);
}

std::optional<int> MatchOwnMessageId(std::string_view id) {
  const std::optional<std::string_view> digits = OwnDigits(id);
  if (!digits || MixIn(BitsFrom(*digits, 0), BitsFrom(*digits, 32)) != KitInstallation()) return {};
  return DecodeOwnMessageId(id);
}

}  // namespace core
