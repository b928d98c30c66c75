// Unpredictable random numbers, for keys and ciphers.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace core {

void FillWithRandomness(std::span<std::uint8_t> bytes);
std::uint32_t RandomWord();

// The system's randomness is sufficient. These mix in more: EntropyFeed is called for each key and mouse message,
// EntropyStir when the program is idle.
void EntropyFeed(std::string_view event);
void EntropyStir();

}  // namespace core
