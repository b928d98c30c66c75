// The block scrambler for the values that the registry should not show at a glance: remembered passwords, parental
// control and the CHAP identity. It is no encryption; only the rights of the registry's file protect them.
//
// A block has 8 bytes. One round XORs each byte with a pad and then moves the nibbles to other places. The pad depends
// on the round, the byte's position, the block's key byte and the key. A block's key byte comes from the first
// character of the value's name and from the block's index.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace games {

// Stored as the 3 bytes of the product key's value "ScramblerKey". Values that were written with one key cannot be read
// with another.
struct ScramblerKey {
  std::uint8_t rounds = 7;
  std::uint8_t even = 0x5B;
  std::uint8_t odd = 0xC6;

  static ScramblerKey FromSettings();  // the defaults when the value is missing
};

constexpr std::size_t kScrambleBlockSize = 8;
enum class Direction { kScramble, kUnscramble };

void ScrambleBlock(std::span<char, kScrambleBlockSize> block, const ScramblerKey& key, Direction direction,
                   std::uint8_t key_byte);
// All whole blocks of the value of that name, with the key of the settings.
std::string ScrambleValue(std::string_view name, std::string bytes, Direction direction);

}  // namespace games
