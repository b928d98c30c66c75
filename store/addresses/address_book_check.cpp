// Finding the faults of an address book, and building a sound one from what is left of it.
#include <algorithm>
#include <map>
#include <set>

#include "core/base/format.h"
#include "core/records/file_transaction.h"
#include "store/addresses/address_book_file.h"
#include "store/records/id_list.h"

namespace store {
namespace {

using Entries = std::map<std::uint32_t, AddressEntry>;

// Gives null both for a number that is missing and for one that belongs to another kind. The
// pointer leads into the map and holds until that entry is erased.
const AddressEntry* Lookup(const Entries& entries, std::uint32_t number, EntryKind kind) {
  const auto found = entries.find(number);
  return found != entries.end() && found->second.kind == kind ? &found->second : nullptr;
}

// A list may hold only persons. For other holders the link must run both ways: the member is an
// address, and it names the holder as its person.
bool IsMember(const Entries& entries, const AddressEntry& holder, std::uint32_t member) {
  if (holder.kind == EntryKind::kList) return Lookup(entries, member, EntryKind::kPerson);
  const AddressEntry* address = Lookup(entries, member, EntryKind::kAddress);
  return address && address->person == holder.number;
}

void CheckLinks(const Entries& entries, std::vector<std::string>& faults) {
  std::set<std::string> addresses;
  for (const auto& [number, entry] : entries) {
    for (std::uint32_t member : entry.members)
      if (!IsMember(entries, entry, member))
        faults.push_back(FormatStr("entry %1!lu! lacks its member %2!lu!", number, member));
    if (entry.kind != EntryKind::kAddress) continue;
    const AddressEntry* person = Lookup(entries, entry.person, EntryKind::kPerson);
    // The loop above goes from holder to member; this is the way back, from the address to a
    // person who lists it.
    if (!person || !ContainsId(person->members, number))
      faults.push_back(FormatStr("address %1!lu! belongs to nobody", number));
    if (!addresses.insert(FoldCase(entry.name)).second)
      faults.push_back(FormatStr("address %1!lu! is there twice", number));
  }
}

// An address whose person is lost gets a new one that is named after it.
void MendLinks(Entries& entries) {
  // The map runs by number, so of two equal addresses the one with the lower number stays. One
  // without a person is dropped before its text is noted, and so doesn't push out a later one.
  std::set<std::string> addresses;
  std::erase_if(entries, [&](const auto& numbered) {
    const AddressEntry& entry = numbered.second;
    return entry.kind == EntryKind::kAddress && (entry.person == 0 || !addresses.insert(FoldCase(entry.name)).second);
  });
  // Addresses whose person's number belongs to an entry of another kind. They are erased after the
  // loop, which would otherwise lose its place in the map.
  std::vector<std::uint32_t> homeless;
  for (const auto& [number, entry] : entries) {
    if (entry.kind != EntryKind::kAddress) continue;
    AddressEntry& person =
        entries.try_emplace(entry.person, AddressEntry{.number = entry.person, .name = entry.name}).first->second;
    if (person.kind == EntryKind::kPerson)
      AddIds(person.members, {number});
    else
      homeless.push_back(number);
  }
  for (std::uint32_t number : homeless) entries.erase(number);
  // This comes last because the steps above erase addresses and add persons. If a person lists 4
  // and 9 and address 9 was a duplicate, only 4 remains.
  for (auto& numbered : entries) {
    AddressEntry& entry = numbered.second;
    std::erase_if(entry.members, [&](std::uint32_t member) { return !IsMember(entries, entry, member); });
  }
}

}  // namespace

std::vector<std::string> AddressBookFile::Check() {
  FileReadLock read(*this);
  std::vector<std::string> faults;
  const std::optional<std::vector<std::uint32_t>> records = read ? ListRecords(faults) : std::nullopt;
  if (!records) return {"can't be read"};

  Entries entries;
  // The keys that each index ought to hold, worked out from the entries themselves.
  std::set<std::string> expected_keys[address_index::kCount];
  for (std::uint32_t place : *records) {
    StoredRecord record;
    const auto entry = LoadRecord(place, record) ? AddressEntry::FromBytes(record.bytes) : std::nullopt;
    if (!entry) {
      faults.push_back(FormatStr("record %1!lu! is no entry", place));
      continue;
    }
    // A number above the counter is a fault as well, since the counter would reach it and hand it
    // out again.
    if (entry->number > own_header().counter(kLastNumberAt) || !entries.emplace(entry->number, *entry).second)
      faults.push_back(FormatStr("number %1!lu! is given out twice", entry->number));
    for (const RecordKey& key : entry->Keys()) expected_keys[key.index].insert(key.Bytes(place));
  }
  for (unsigned index = address_index::kNumbers; index < address_index::kCount; ++index) {
    std::string key(KeyLength(index), '\0');
    // Each key found is struck from the expected ones. The walk stops at the first key that no
    // entry accounts for, and keys left over at the end are missing from the index.
    Found found = FirstKey(index, key);
    while (found == Found::kFound && expected_keys[index].erase(key)) found = NextKey(index, key);
    if (found != Found::kNone || !expected_keys[index].empty())
      faults.push_back(FormatStr("index %1!lu! doesn't match the entries", index));
  }
  // Links can point to records further on, so they are checked once the entries are loaded.
  CheckLinks(entries, faults);
  return faults;
}

std::optional<unsigned> AddressBookFile::Restore(const std::vector<AddressEntry>& found) {
  FileTransaction change({this});
  if (!change) return std::nullopt;
  Entries entries;
  std::uint32_t last = own_header().counter(kLastNumberAt);
  for (const AddressEntry& entry : found) {
    entries.emplace(entry.number, entry);
    // Numbers that are merely referred to count too, since MendLinks may create a person under
    // one. With the counter at 5, an entry 7 with member 9 raises it to 9.
    last = std::max({last, entry.number, entry.person});
    for (std::uint32_t member : entry.members) last = std::max(last, member);
  }
  own_header().counter(kLastNumberAt) = last;
  MendLinks(entries);
  unsigned count = 0;
  for (auto& [number, entry] : entries) {
    if (!Put(entry)) return std::nullopt;
    // Persons and lists are counted, addresses aren't.
    count += entry.kind != EntryKind::kAddress;
  }
  return change.Commit() ? std::optional(count) : std::nullopt;
}

}  // namespace store
