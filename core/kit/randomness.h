// Random numbers that nobody can foresee, for keys and ciphers.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace core {

void FillWithRandomness(std::span<std::uint8_t> bytes);
std::uint32_t RandomWord();

// The system's own randomness is enough. What the user does (EntropyFeed, with each key and mouse message) and when the
// program rests (EntropyStir) comes on top.
void EntropyFeed(std::string_view event);
void EntropyStir();

}  // namespace core
