/*
 * Enciphers records with a stream cipher whose four registers also depend on the text, in the
 * manner of WAKE. The constructor makes a table from the key; each pass loads its registers with
 * StartAt and sends the bytes through PassWord, word by word. Whole records get two passes, blocks
 * one with a random start, and sealed texts are salted and shuffled before their two passes. Each
 * deciphering takes the same steps backwards, and stored data depends on every constant and on the
 * order of steps.
 */
#include "core/kit/record_cipher.h"

#include <algorithm>
#include <bit>

#include "core/base/little_endian.h"
#include "core/kit/randomness.h"

namespace core {
namespace {

enum KeyPart : std::size_t { kTableKey = 0, kBlockPass = 16, kFirstPass = 32, kSecondPass = 48 };
enum ShuffleSeed : std::size_t { kHeadSeed = 16, kBlockSeed = 28 };

constexpr std::size_t kShuffled = 32;  // bytes at a time
constexpr std::size_t kSalt = 4;       // a random word at both ends of a sealed text

// Swaps each bit with a later one that the state chooses, or undoes that.
void ShuffleBits(std::span<char> bytes, std::uint32_t& state, bool undo) {
  // At most 32 bytes may come in, as partners has room for 256 bits.
  const std::size_t count = bytes.size() * 8;
  std::array<std::size_t, 8 * kShuffled> partners;
  for (std::size_t i = 0; i < count; ++i) {
    state = state * 1103515245u + 1103515245u;
    // The upper half of the state is scaled to the bits that are left: 0x8000 with 4 left gives 2,
    // so bit 60 of 64 is swapped with bit 62.
    partners[i] = i + ((state >> 16) * (count - i) >> 16);
  }
  for (std::size_t i = 0; i < count; ++i) {
    // Undoing starts with the last swap, which is why all partners are drawn beforehand.
    const std::size_t a = undo ? count - 1 - i : i, b = partners[a];
    const int differs = (bytes[a >> 3] >> (a & 7) ^ bytes[b >> 3] >> (b & 7)) & 1;
    bytes[a >> 3] = char(bytes[a >> 3] ^ differs << (a & 7));
    bytes[b >> 3] = char(bytes[b >> 3] ^ differs << (b & 7));
  }
}

}  // namespace

RecordCipher::RecordCipher(const Key& key) : key_(key) {
  constexpr std::uint32_t kConstants[] = {0x726A8F3B, 0xE69A3B5C, 0xD3C71FE5, 0xAB3C73D2,
                                          0x4D3A8EB3, 0x0396D6E8, 0x3D4C2F7A, 0x9EE27CF3};
  std::uint32_t table[257];
  for (std::size_t i = 0; i < 4; ++i) table[i] = LoadLittle<std::uint32_t>(&key_[kTableKey + 4 * i]);
  for (std::size_t i = 4; i < 256; ++i) {
    const std::uint32_t sum = table[i - 4] + table[i - 1];
    table[i] = sum >> 3 ^ kConstants[sum & 7];
  }
  for (std::size_t i = 0; i < 23; ++i) table[i] += table[i + 89];
  std::uint32_t x = table[33];
  // Bit 24 is set and bit 23 clear. Below, bit 23 of x is cleared too, so nothing is carried into
  // the top byte. That byte grows by an odd number each time and takes all 256 values once, so the
  // table's top bytes are all different.
  const std::uint32_t z = (table[59] | 0x01000001) & 0xFF7FFFFF;
  for (std::size_t i = 0; i < 256; ++i) {
    x = (x & 0xFF7FFFFF) + z;
    table[i] = (table[i] & 0x00FFFFFF) ^ x;
  }
  // The first entry is overwritten first; this copy is what the last step moves.
  table[256] = table[0];
  x &= 0xFF;
  for (std::size_t i = 0; i < 256; ++i) {
    x = (table[i ^ x] ^ x) & 0xFF;
    // Slot i is free here. It takes entry x, and entry i + 1 moves to x, which frees the slot for
    // the next step.
    table[i] = table[x];
    table[x] = table[i + 1];
  }
  std::copy(table, table + 256, table_.begin());
}

RecordCipher::Registers RecordCipher::StartAt(std::size_t key_offset) const {
  Registers registers;
  for (std::size_t i = 0; i < 4; ++i) registers.words[i] = LoadLittle<std::uint32_t>(&key_[key_offset + 4 * i]);
  return registers;
}

std::uint32_t RecordCipher::PassWord(Registers& registers, std::uint32_t word, Direction direction) const {
  auto& [first, second, third, last] = registers.words;
  const int turn = int(third & 31);
  const std::uint32_t result = direction == kEncipher ? std::rotl(word, turn) ^ last : std::rotr(word ^ last, turn);
  auto mix = [this](std::uint32_t a, std::uint32_t b) { return (a + b) >> 8 ^ table_[(a + b) & 0xFF]; };
  // Both directions feed the enciphered word, so the registers run alike in both. Each register
  // then takes in the new value of the one before it.
  first = mix(first, direction == kEncipher ? result : word);
  second = mix(second, first);
  third = mix(third, second);
  last = mix(last, third);
  return result;
}

void RecordCipher::Pass(Registers registers, std::span<char> bytes, Direction direction) const {
  for (; bytes.size() >= 4; bytes = bytes.subspan(4))
    StoreLittle(bytes.data(), PassWord(registers, LoadLittle<std::uint32_t>(bytes.data()), direction));
  // One to three bytes left over are combined with the last register, which is the same operation
  // in both directions.
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = char(bytes[i] ^ char(registers.words[3] >> 8 * i));
}

void RecordCipher::Encipher(std::span<char> bytes) const {
  Pass(StartAt(kFirstPass), bytes, kEncipher);
  // In the first pass a change affects only what comes after it. Turned around, the second pass
  // carries it towards the beginning as well.
  std::reverse(bytes.begin(), bytes.end());
  Pass(StartAt(kSecondPass), bytes, kEncipher);
}

void RecordCipher::Decipher(std::span<char> bytes) const {
  Pass(StartAt(kSecondPass), bytes, kDecipher);
  std::reverse(bytes.begin(), bytes.end());
  Pass(StartAt(kFirstPass), bytes, kDecipher);
}

std::uint32_t RecordCipher::EncipherBlock(std::span<char> bytes) const {
  Registers registers = StartAt(kBlockPass);
  // The random word goes through the registers first, so equal blocks come out different. The
  // caller has to keep the result, as DecipherBlock needs it to bring the registers to the same
  // state.
  const std::uint32_t start = PassWord(registers, RandomWord(), kEncipher);
  Pass(registers, bytes, kEncipher);
  return start;
}

void RecordCipher::DecipherBlock(std::span<char> bytes, std::uint32_t start) const {
  Registers registers = StartAt(kBlockPass);
  PassWord(registers, start, kDecipher);
  Pass(registers, bytes, kDecipher);
}

void RecordCipher::Shuffle(std::span<char> bytes, Direction direction) const {
  auto shuffle_head = [&] {
    std::uint32_t state = LoadLittle<std::uint32_t>(&key_[kHeadSeed]);
    ShuffleBits(bytes.first(std::min(bytes.size(), kShuffled)), state, direction == kDecipher);
  };
  if (direction == kDecipher) shuffle_head();
  // The state runs on from group to group, so they are taken in the same order in both directions.
  // Of 40 bytes, the group is 8 to 39 and the head 0 to 31; because they overlap, the head is
  // shuffled last and undone first.
  std::uint32_t state = LoadLittle<std::uint32_t>(&key_[kBlockSeed]);
  if (bytes.size() > kShuffled)
    for (std::size_t at = bytes.size() % kShuffled; at < bytes.size(); at += kShuffled)
      ShuffleBits(bytes.subspan(at, kShuffled), state, direction == kDecipher);
  if (direction == kEncipher) shuffle_head();
}

std::string RecordCipher::Seal(std::string_view text) const {
  std::string sealed(text.size() + 2 * kSalt, '\0');
  const std::uint32_t salt = RandomWord();
  StoreLittle(sealed.data(), salt);
  text.copy(sealed.data() + kSalt, text.size());
  StoreLittle(sealed.data() + kSalt + text.size(), salt);
  Shuffle(sealed, kEncipher);
  Encipher(sealed);
  return sealed;
}

std::optional<std::string> RecordCipher::Unseal(std::string_view sealed) const {
  if (sealed.size() < 2 * kSalt) return {};
  std::string text(sealed);
  Decipher(text);
  Shuffle(text, kDecipher);
  // With another key or a changed text, the two salts agree only once in about 4 billion times. At
  // least 8 bytes are there, so they don't overlap.
  if (!text.ends_with(std::string_view(text).substr(0, kSalt))) return {};
  return text.substr(kSalt, text.size() - 2 * kSalt);
}

}  // namespace core
