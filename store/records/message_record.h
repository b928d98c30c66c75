// What a base knows of one Message-ID.
//
//    0  u32  copies held here, with their text
//    4  u32  mentions elsewhere, such as in References lines
//    8  u32  message number
//   12  u32  time; none while it was only mentioned
//   16  u16  flags; 0 while it was only mentioned
//   18  u8   n
//   19  n    the Message-ID without its angle brackets
#pragma once

#include "core/base/little_endian.h"
#include "core/base/time_value.h"
#include "store/namespace.h"

namespace store {

class MessageRecord : public RecordView {
 public:
  static constexpr std::size_t kFixedLength = 19;

  using RecordView::RecordView;
  auto holders() const { return At<std::uint32_t>(0); }
  auto mentions() const { return At<std::uint32_t>(4); }
  auto number() const { return At<std::uint32_t>(8); }
  auto time() const { return At<TimeValue>(12); }
  auto flags() const { return At<std::uint16_t>(16); }
  auto id_length() const { return At<std::uint8_t>(18); }
  std::string_view id() const { return Bytes(kFixedLength, id_length()); }
};

}  // namespace store
