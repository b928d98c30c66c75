// An entry of a text table.
//
//   single text: 0 u32 count   4 u32 id   8 u8 n            9 n bytes, as EncodeText leaves them
//   pair:        0 u32 count   4 u32 id   8 u8 p   9 u8 q   10 p bytes, q bytes
#pragma once

#include "store/records/record_file.h"

namespace store {

class TextRecord : public RecordView {
 public:
  static constexpr std::size_t kPairHead = 10;

  using RecordView::RecordView;
  auto uses() const { return At<std::uint32_t>(0); }
  auto id() const { return At<std::uint32_t>(4); }
  auto length() const { return At<std::uint8_t>(8); }
  std::string_view text() const { return Bytes(9, length()); }

  auto second_length() const { return At<std::uint8_t>(9); }
  std::string_view first() const { return Bytes(kPairHead, length()); }
  std::string_view second() const { return Bytes(kPairHead + length(), second_length()); }
  TextPair pair() const { return {std::string(first()), std::string(second())}; }
};

}  // namespace store
