// One record of the address book, and the keys that lead to it.
//
//    0  u32  number, never given out twice
//    4  u8   kind
//    5  u8   flags
//    6  u32  of an address: the number of its person
//   10  u16  n, 12 u16 t, 14 u16 m
//   16       n bytes of name, t bytes of notes, m u32 numbers of members
//
//   index 2  all records by number
//         3  persons and lists by name (EntryNameKey)
//         4  addresses by the hash of their text, without regard to case
//         5  lists by number
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "store/records/record_file.h"

namespace store {

namespace address_index {
enum : unsigned { kNumbers = 2, kNames, kAddresses, kLists, kCount };
}

enum class EntryKind : std::uint8_t { kPerson, kAddress, kList };

struct AddressEntry {
  enum Flag : std::uint8_t {
    kMimeKnown = 0x01,  // Of an address: kReadsMime has been decided.
    kAutomatic = 0x02,  // Of a person: the program added it, and nobody has altered it.
    kReadsMime = 0x10,
  };

  std::uint32_t number = 0;
  EntryKind kind = EntryKind::kPerson;
  std::uint8_t flags = 0;
  std::uint32_t person = 0;
  std::string name;  // Of an address, this is the address.
  std::string notes;
  std::vector<std::uint32_t> members;  // A person's addresses, or a list's persons.

  static std::optional<AddressEntry> FromBytes(std::string_view bytes);  // Nothing for bytes that are no entry.
  std::string ToBytes() const;
  RecordKeys Keys() const;
};

// A key of the index by name: u32 record, u32 number, then the name's beginning in lower case, last first.
struct EntryNameKey {
  static constexpr std::size_t kNumberAt = 4, kNameAt = 8, kNameLength = 24, kLength = kNameAt + kNameLength;

  static std::string Value(std::uint32_t number, std::string_view name);  // What follows the record.
  static std::uint32_t NumberOf(std::string_view key) { return LoadLittle<std::uint32_t>(key.data() + kNumberAt); }
};

}  // namespace store
