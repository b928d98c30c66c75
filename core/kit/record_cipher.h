// Enciphers the records of the mail base, the spool and the admin file. It keeps people who may use the programs from
// reading others' mail in the files.
//
// The key has four parts of 16 bytes: one for the table of the cipher, one for blocks, and two for the double form. In
// this form each byte depends on all others.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace core {

class RecordCipher {
 public:
  using Key = std::array<std::uint8_t, 64>;

  explicit RecordCipher(const Key& key);

  // The double form, in place.
  void Encipher(std::span<char> bytes) const;
  void Decipher(std::span<char> bytes) const;

  // Enciphers in one pass from a random start word. Store the returned word beside the bytes for DecipherBlock.
  std::uint32_t EncipherBlock(std::span<char> bytes) const;
  void DecipherBlock(std::span<char> bytes, std::uint32_t start) const;

  // The result is eight bytes longer than the text. Unseal detects a wrong key or altered bytes.
  std::string Seal(std::string_view text) const;
  std::optional<std::string> Unseal(std::string_view sealed) const;

 private:
  enum Direction { kEncipher, kDecipher };
  // The state of one pass.
  struct Registers {
    std::uint32_t words[4];
  };

  Registers StartAt(std::size_t key_offset) const;
  std::uint32_t PassWord(Registers& registers, std::uint32_t word, Direction direction) const;
  void Pass(Registers registers, std::span<char> bytes, Direction direction) const;
  void Shuffle(std::span<char> bytes, Direction direction) const;

  Key key_;
  std::array<std::uint32_t, 256> table_;
};

}  // namespace core
