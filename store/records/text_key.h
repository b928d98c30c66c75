// Where in the spool a message's texts are: index 2 of a base, one key for each block.
//
//   0  u32  the block's record in the spool
//   5  u16  its place within the text, from 0
//   7  u8   kind of the text
//   8  u32  message number
#pragma once

#include "store/records/stored_key.h"

namespace store {

constexpr unsigned kTextIndex = 2;

enum class TextKind : std::uint8_t {
  kHeader = 0,
  kBody = 1,  // came after its header
  kWhole = 2,
  kStoredCopy = 3,  // can be replaced, and goes once the message is sent
};

class TextKey : public StoredKey<12> {
 public:
  explicit TextKey(std::uint32_t message = 0, TextKind kind = {}, std::uint16_t block = 0, std::uint32_t record = 0) {
    Set(0, record);
    Set(5, block);
    Set(7, kind);
    Set(8, message);
  }
  std::uint32_t record() const { return Get<std::uint32_t>(0); }
  std::uint16_t block() const { return Get<std::uint16_t>(5); }
  TextKind kind() const { return Get<TextKind>(7); }
  std::uint32_t message() const { return Get<std::uint32_t>(8); }
};

}  // namespace store
