// A tag: a name that gathers items, for those who may see it.
//
//    0  u32  id
//    4  u16  owner: a seat or workgroup, everyone, or the newsgroups
//   12  u16  n: seats on the access list
//   14  u8   m: length of the name
//   15  m    the name
//       2 n  the access list
#pragma once

#include <string>
#include <vector>

#include "store/records/id_list.h"
#include "store/records/record_file.h"
#include "store/records/seat_numbers.h"

namespace store {

struct Tag {
  std::uint32_t id = 0;
  std::uint16_t owner = 0;
  std::string name;
  std::vector<std::uint16_t> access;
  bool operator==(const Tag&) const = default;
};

class TagRecord : public RecordView {
 public:
  static constexpr std::size_t kFixedLength = 15;

  using RecordView::RecordView;
  auto id() const { return At<std::uint32_t>(0); }
  auto owner() const { return At<std::uint16_t>(4); }
  auto access_count() const { return At<std::uint16_t>(12); }
  auto name_length() const { return At<std::uint8_t>(14); }
  std::string_view name() const { return Bytes(kFixedLength, name_length()); }
  std::string_view access() const { return Bytes(kFixedLength + name_length(), std::size_t{2} * access_count()); }

  Tag ToTag() const { return {id(), owner(), std::string(name()), ReadIds<std::uint16_t>(access())}; }
};

}  // namespace store
