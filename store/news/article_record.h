// An article in the file of its group.
//
//    0  u32  message number in the news base
//    4  u32  sender              20  u32  arrival
//    8  u32  subject             24  u32  when it expires, or was filed
//   12  u32  PartSubjectHash     28  u32  latest date of its thread, up to it
//   16  u32  date                32  u16  flags (ArticleFlags)
//   34  u16  seat that wrote it here, else 0
//   36  u32  message record of the set that it is a fragment of, 0 for none
//   40  u16  number of the fragment, and whether it is the last; 4000: its body is not wanted again
//   42  u8   n
//   43  4 n  messages that it refers to, the one that it replies to first
#pragma once

#include "core/base/little_endian.h"
#include "core/base/time_value.h"
#include "store/news/article.h"
#include "store/records/id_list.h"

namespace store {

class ArticleRecord : public RecordView {
 public:
  static constexpr std::size_t kFixedLength = 43;
  enum Fragment : std::uint16_t { kFragmentNumber = 0x3FFF, kNotWantedAgain = 0x4000, kLastFragment = 0x8000 };

  using RecordView::RecordView;
  auto message() const { return At<std::uint32_t>(0); }
  auto sender() const { return At<std::uint32_t>(4); }
  auto subject() const { return At<std::uint32_t>(8); }
  auto subject_key() const { return At<std::uint32_t>(12); }
  auto date() const { return At<TimeValue>(16); }
  auto arrival() const { return At<TimeValue>(20); }
  auto expires() const { return At<TimeValue>(24); }
  auto thread_time() const { return At<TimeValue>(28); }
  auto flags() const { return At<std::uint16_t>(32); }
  auto author() const { return At<std::uint16_t>(34); }
  auto set() const { return At<std::uint32_t>(36); }
  auto fragment() const { return At<std::uint16_t>(40); }
  auto reference_count() const { return At<std::uint8_t>(42); }
  std::vector<std::uint32_t> references() const {
    return ReadIds<std::uint32_t>(Bytes(kFixedLength, 4u * reference_count()));
  }
};

}  // namespace store
