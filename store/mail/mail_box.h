// A mail box: a name under which the items of one seat arrive.
//
//    0  u32  id
//    4  u16  owner
//    6  u32  arrivals
//   10  u32  count changes
//   14  u32  items in its in tray
//   18  u32  unread ones
//   22  u32  items in its pending tray
//   26  u16  flags
//   28  u16  value that its items carry
//   30  u16  owner of its items, 0 for its own
//   32  u8   access to its items
//   42  u16  n: number of tags
//   44  u8   m: length of the name
//   45  m    the name
//       4 n  tags, given to each item that arrives
#pragma once

#include <string>
#include <vector>

#include "store/records/id_list.h"
#include "store/records/record_file.h"

namespace store {

constexpr std::uint8_t kPrivateAccess = 1;  // to an item: for its owner only

// What a user sets.
struct BoxSettings {
  bool ignore_addresses = false;
  std::uint16_t item_owner = 0;               // 0 is the box's own
  std::uint8_t item_access = kPrivateAccess;  // 2 is restricted
  std::vector<std::uint32_t> tags;
  bool operator==(const BoxSettings&) const = default;
};

struct MailBox {
  std::uint32_t id = 0;
  std::uint16_t owner = 0;
  bool is_default = false;
  std::string name;
  BoxSettings settings;
  std::uint16_t value = 0;
  std::uint32_t items = 0, unread = 0, pending = 0;
  std::uint32_t arrivals = 0, count_changes = 0;

  bool IsEmpty() const { return items == 0 && pending == 0; }
  std::uint16_t item_owner() const { return settings.item_owner ? settings.item_owner : owner; }
};

class MailBoxRecord : public RecordView {
 public:
  static constexpr std::size_t kFixedLength = 45;
  enum Flags : std::uint16_t { kUncountedArrivals = 1, kDefault = 2, kIgnoreAddresses = 4 };

  using RecordView::RecordView;
  auto id() const { return At<std::uint32_t>(0); }
  auto owner() const { return At<std::uint16_t>(4); }
  auto arrivals() const { return At<std::uint32_t>(6); }
  auto count_changes() const { return At<std::uint32_t>(10); }
  auto items() const { return At<std::uint32_t>(14); }
  auto unread() const { return At<std::uint32_t>(18); }
  auto pending() const { return At<std::uint32_t>(22); }
  auto flags() const { return At<std::uint16_t>(26); }
  auto value() const { return At<std::uint16_t>(28); }
  auto item_owner() const { return At<std::uint16_t>(30); }
  auto item_access() const { return At<std::uint8_t>(32); }
  auto tag_count() const { return At<std::uint16_t>(42); }
  auto name_length() const { return At<std::uint8_t>(44); }
  std::string_view name() const { return Bytes(kFixedLength, name_length()); }
  std::string_view tags() const { return Bytes(kFixedLength + name_length(), std::size_t{4} * tag_count()); }

  MailBox ToBox() const;
};

}  // namespace store
