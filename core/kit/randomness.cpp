/*
 * Draws random bytes from OpenSSL and goes to FailProgram if there are none, so no key is made
 * from an unfilled buffer.
 */
#include "core/kit/randomness.h"

#include <openssl/rand.h>

#include <chrono>

#include "platform/base/fault.h"

namespace core {

void FillWithRandomness(std::span<std::uint8_t> bytes) {
  if (RAND_bytes(bytes.data(), int(bytes.size())) != 1) FailProgram("no randomness");
}

std::uint32_t RandomWord() {
  std::uint8_t bytes[4];
  FillWithRandomness(bytes);
  return std::uint32_t(bytes[0]) << 24 | std::uint32_t(bytes[1]) << 16 | std::uint32_t(bytes[2]) << 8 | bytes[3];
}

void EntropyFeed(std::string_view event) {
  // The 0 tells OpenSSL to count this as no entropy, since events may be predictable.
  RAND_add(event.data(), int(event.size()), 0);
  EntropyStir();
}

void EntropyStir() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch().count();
  RAND_add(&now, sizeof now, 0);
}

}  // namespace core
