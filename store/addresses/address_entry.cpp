/*
 * Turns an address book entry into the bytes of its record and back, and derives the index keys
 * that lead to it. EntryRecord lays the fields over the bytes for both directions, so ToBytes()
 * must append name, notes and members in the order in which its offsets are computed. FromBytes()
 * returns nothing for bytes that break the layout.
 */
#include "store/addresses/address_entry.h"

#include "platform/base/letters.h"
#include "store/records/id_list.h"
#include "store/records/packed_key.h"

namespace store {
namespace {

class EntryRecord : public RecordView {
 public:
  static constexpr std::size_t kHead = 16;

  using RecordView::RecordView;
  auto number() const { return At<std::uint32_t>(0); }
  auto kind() const { return At<EntryKind>(4); }
  auto flags() const { return At<std::uint8_t>(5); }
  auto person() const { return At<std::uint32_t>(6); }
  auto name_length() const { return At<std::uint16_t>(10); }
  auto notes_length() const { return At<std::uint16_t>(12); }
  auto member_count() const { return At<std::uint16_t>(14); }

  std::string_view name() const { return Bytes(kHead, name_length()); }
  std::string_view notes() const { return Bytes(kHead + name_length(), notes_length()); }
  std::string_view members() const { return Bytes(members_start(), members_length()); }
  // A 10-byte name, no notes and two members need exactly 16 + 10 + 0 + 8 = 34 bytes; surplus
  // bytes fail too.
  bool IsWhole() const { return size() == members_start() + members_length(); }

 private:
  std::size_t members_start() const { return kHead + name_length() + notes_length(); }
  std::size_t members_length() const { return sizeof(std::uint32_t) * member_count(); }
};

}  // namespace

std::optional<AddressEntry> AddressEntry::FromBytes(std::string_view bytes) {
  const EntryRecord record(bytes);
  // The lengths are checked before the name is read by them. Unknown flags pass and are kept.
  if (!record.IsWhole() || record.number() == 0 || record.kind().value() > EntryKind::kList || record.name().empty())
    return std::nullopt;
  return AddressEntry{.number = record.number(),
                      .kind = record.kind(),
                      .flags = record.flags(),
                      .person = record.person(),
                      .name = std::string(record.name()),
                      .notes = std::string(record.notes()),
                      .members = ReadIds<std::uint32_t>(record.members())};
}

std::string AddressEntry::ToBytes() const {
  std::string bytes(EntryRecord::kHead, '\0');
  // The head is filled before the text is appended, because growing the string may move its bytes
  // away from under the view.
  const EntryRecord record(bytes);
  record.number() = number;
  record.kind() = kind;
  record.flags() = flags;
  record.person() = person;
  // The sizes must fit into 16 bits, or the record would no longer match its lengths.
  record.name_length() = static_cast<std::uint16_t>(name.size());
  record.notes_length() = static_cast<std::uint16_t>(notes.size());
  record.member_count() = static_cast<std::uint16_t>(members.size());
  bytes += name + notes;
  AppendIds(bytes, members);
  return bytes;
}

RecordKeys AddressEntry::Keys() const {
  RecordKeys keys{{address_index::kNumbers, number}};
  // Different addresses may share a hash, so a match must still be compared by its text.
  if (kind == EntryKind::kAddress)
    keys.emplace_back(address_index::kAddresses, NameHash(name));
  else
    keys.emplace_back(address_index::kNames, EntryNameKey::Value(number, name));
  if (kind == EntryKind::kList) keys.emplace_back(address_index::kLists, number);
  return keys;
}

std::string EntryNameKey::Value(std::uint32_t number, std::string_view name) {
  std::string column(kNameLength, '\0');
  // "Ben" ends the key as "neb" after 21 zero bytes, so VisitNames() can match a beginning with
  // ends_with(). Names that agree in their first 24 bytes differ only by number.
  for (std::size_t i = 0; i < std::min(kNameLength, name.size()); ++i) column[kNameLength - 1 - i] = ::ToLower(name[i]);
  return PackKey(number) + column;
}

}  // namespace store
