// A byte buffer of fixed capacity that is written and then read. Numbers are big-endian; a text or a block of bytes is
// its 16-bit length and the bytes.
//
// What doesn't fit, or isn't there, is reported to the error list. A failed read returns 0 or "".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "games/protocol/error_list.h"

namespace games {

// The capacity of a queue and of a link frame.
constexpr std::size_t kBlockCapacity = 2098;

class Block {
 public:
  explicit Block(ErrorList& errors, std::size_t capacity = kBlockCapacity);

  void Reset();
  ErrorList& errors() const { return errors_; }
  std::string_view written() const { return bytes_; }
  std::size_t unread() const { return bytes_.size() - position_; }

  bool Write(std::string_view bytes);
  void Put16(int value);
  void Put32(std::int32_t value);
  void Put16At(std::size_t offset, int value);  // over what is written
  void PutBytes(std::string_view bytes);
  void PutText(std::string_view text) { PutBytes(text); }

  std::string_view Read(std::size_t size);  // valid until the block is reset
  std::int16_t Get16();
  std::int32_t Get32();
  std::string GetBytes();
  std::string GetText();  // ends at a zero byte

 private:
  std::uint32_t GetNumber(std::size_t size);

  ErrorList& errors_;
  std::size_t capacity_;
  std::string bytes_;
  std::size_t position_ = 0;
};

}  // namespace games
