#include "games/client/base/scrambler.h"

#include <array>

#include "core/base/text.h"
#include "games/client/base/product_key.h"

namespace games {
namespace {

using Block = std::span<char, kScrambleBlockSize>;
constexpr std::size_t kNibbles = 2 * kScrambleBlockSize;
// Nibble i of a round's result is nibble kTransposition[i] of its input.
constexpr std::array<std::uint8_t, kNibbles> kTransposition{11, 8, 13, 14, 15, 10, 9, 12, 3, 6, 1, 4, 7, 0, 5, 2};

void AddPad(Block block, const ScramblerKey& key, unsigned round, std::uint8_t key_byte) {
  for (unsigned i = 0; i < block.size(); i++) {
    const unsigned mix = i % 2 ? key.odd : key.even;
    block[i] = char(unsigned(block[i]) ^ ((key_byte + round) * (2 * i + 1) + mix * round));
  }
}

void Transpose(Block block, Direction direction) {
  std::array<std::uint8_t, kNibbles> from, to;
  for (std::size_t i = 0; i < kNibbles; i++) from[i] = std::uint8_t(block[i / 2]) >> (i % 2 * 4) & 15;
  for (std::size_t i = 0; i < kNibbles; i++) {
    if (direction == Direction::kScramble)
      to[i] = from[kTransposition[i]];
    else
      to[kTransposition[i]] = from[i];
  }
  for (std::size_t i = 0; i < block.size(); i++) block[i] = char(to[2 * i] | to[2 * i + 1] << 4);
}

}  // namespace

ScramblerKey ScramblerKey::FromSettings() {
  const std::string bytes = ReadTessarilRegistry("", "ScramblerKey");
  if (bytes.size() != sizeof(ScramblerKey) || bytes[0] == 0) return {};
  return {std::uint8_t(bytes[0]), std::uint8_t(bytes[1]), std::uint8_t(bytes[2])};
}

void ScrambleBlock(Block block, const ScramblerKey& key, Direction direction, std::uint8_t key_byte) {
  for (unsigned step = 0; step < key.rounds; step++) {
    if (direction == Direction::kScramble) {
      AddPad(block, key, key.rounds - step, key_byte);
      Transpose(block, direction);
    } else {
      Transpose(block, direction);
      AddPad(block, key, step + 1, key_byte);
    }
  }
}

std::string ScrambleValue(std::string_view name, std::string bytes, Direction direction) {
  const ScramblerKey key = ScramblerKey::FromSettings();
  // The registry matches names in either case, so both cases give the same key byte.
  const std::uint8_t first = name.empty() ? 0 : std::uint8_t(core::ToUpper(name[0]));
  for (std::size_t index = 0; index < bytes.size() / kScrambleBlockSize; index++)
    ScrambleBlock(Block(bytes.data() + index * kScrambleBlockSize, kScrambleBlockSize), key, direction,
                  std::uint8_t(first + index));
  return bytes;
}

}  // namespace games
