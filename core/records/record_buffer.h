// One record in memory, with the number under which the file knows it.
#pragma once

#include <algorithm>
#include <cassert>
#include <cstdint>
#include <span>
#include <vector>

namespace core {

class RecordBuffer {
 public:
  static constexpr std::uint16_t kLongest = 65535;

  explicit RecordBuffer(std::uint16_t capacity = 0, std::uint32_t record = 0)
      : record_(record), length_(capacity), bytes_(capacity) {}

  std::uint32_t record() const { return record_; }
  void set_record(std::uint32_t record) { record_ = record; }
  std::uint16_t length() const { return length_; }
  std::uint16_t capacity() const { return static_cast<std::uint16_t>(bytes_.size()); }
  std::span<char> bytes() { return {bytes_.data(), length_}; }
  std::span<const char> bytes() const { return {bytes_.data(), length_}; }
  char* At(std::uint16_t offset) {
    assert(offset <= bytes_.size());
    return bytes_.data() + offset;
  }

  // Keeps the bytes that are there; new ones are zero.
  void SetLength(std::uint16_t length) {
    if (length > bytes_.size()) bytes_.resize(length);
    length_ = length;
  }

 private:
  std::uint32_t record_;
  std::uint16_t length_;
  std::vector<char> bytes_;
};

}  // namespace core
