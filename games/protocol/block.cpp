/*
 * Appends to one string and reads it back from a moving position. The other writers go through
 * Write and the readers through Read, which check the bounds, except that Put16At patches bytes in
 * place and GetText makes its own check first.
 */
#include "games/protocol/block.h"

namespace games {

Block::Block(ErrorList& errors, std::size_t capacity) : errors_(errors), capacity_(capacity) {
  // With the full capacity reserved, later writes don't move the bytes that views from Read point
  // to.
  bytes_.reserve(capacity);
}

void Block::Reset() {
  bytes_.clear();
  position_ = 0;
}

bool Block::Write(std::string_view bytes) {
  // The size never exceeds the capacity, so the subtraction can't wrap. A piece that doesn't fit
  // is left out whole.
  if (bytes.size() > capacity_ - bytes_.size()) {
    errors_.Report(ErrorCode::kBuffer, "write overflow");
    return false;
  }
  bytes_ += bytes;
  return true;
}

void Block::Put16(int value) {
  const char bytes[] = {char(value >> 8), char(value)};
  Write({bytes, sizeof bytes});
}

void Block::Put32(std::int32_t value) {
  Put16(value >> 16);
  Put16(value);
}

// Both bytes must have been written already; otherwise at() throws.
void Block::Put16At(std::size_t offset, int value) {
  bytes_.at(offset) = char(value >> 8);
  bytes_.at(offset + 1) = char(value);
}

void Block::PutBytes(std::string_view bytes) {
  Put16(int(bytes.size()));
  Write(bytes);
}

std::string_view Block::Read(std::size_t size) {
  if (size > unread()) {
    errors_.Report(ErrorCode::kBuffer, "read underflow");
    return {};
  }
  position_ += size;
  return written().substr(position_ - size, size);
}

std::uint32_t Block::GetNumber(std::size_t size) {
  std::uint32_t number = 0;
  for (unsigned char byte : Read(size)) number = number << 8 | byte;
  return number;
}

std::int16_t Block::Get16() { return std::int16_t(GetNumber(sizeof(std::int16_t))); }

std::int32_t Block::Get32() { return std::int32_t(GetNumber(sizeof(std::int32_t))); }

// The cast keeps lengths above 32767 positive: FF FF is 65535, not -1.
std::string Block::GetBytes() { return std::string(Read(std::uint16_t(Get16()))); }

std::string Block::GetText() {
  const std::size_t length = std::uint16_t(Get16());
  if (length > unread()) {
    // Overflow means that the text could not fit even in a full block. At position 10 of 2098, a
    // length of 3000 is an overflow, but 5 with 3 bytes unread is an underflow.
    errors_.Report(ErrorCode::kBuffer, position_ + length > capacity_ ? "instring overflow" : "instring underflow");
    return {};
  }
  const std::string_view text = Read(length);
  return std::string(text.substr(0, text.find('\0')));
}

}  // namespace games
