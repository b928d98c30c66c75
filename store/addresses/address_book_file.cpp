/*
 * Creates, opens, re-attaches and salvages the file behind the address book, and ties it to one
 * mail base. Create() stores the base's creation time in the header, and Open() hands that and the
 * stored base counter back to the base for comparison. Both lock the base before this file, which
 * keeps the lock order. Attach() rewrites the two values for a new base, while ReadRemains() works
 * without any base.
 */
#include "store/addresses/address_book_file.h"

#include "store/addresses/strings.h"
#include "store/mail/tray_key.h"

namespace store {

namespace {

constexpr std::uint16_t kFileKind = 3, kFileVersion = 1, kLockOrder = 32;

}  // namespace

void AddressBookFile::DeclareIndexes() {
  // Three indexes give just the size of their own 4-byte value. The name key's 32 bytes already
  // include the record: 4 + 4 + 24.
  DeclareIndexWithRecord(address_index::kNumbers, sizeof(std::uint32_t));
  DeclareIndex(address_index::kNames, EntryNameKey::kLength);
  DeclareIndexWithRecord(address_index::kAddresses, sizeof(std::uint32_t));
  DeclareIndexWithRecord(address_index::kLists, sizeof(std::uint32_t));
}

bool AddressBookFile::Create(std::string_view path, BaseFile& mail_base) {
  FileReadLock base_lock(mail_base);
  std::lock_guard guard(lock());
  // Set before anything else, because SkipListedNumbers() dereferences it and CompleteHeader()
  // does nothing without it.
  base_ = &mail_base;
  if (!base_lock || !IndexedFile::Create(path, "Larkmoor Address Book file", address_index::kCount, StoreHeader::kSize,
                                         kCommit, kLockOrder))
    return false;
  StoreHeader header = own_header();
  header.kind() = kFileKind;
  header.version() = kFileVersion;
  header.created() = mail_base.GetCreationTime();
  // The result is kept until EndWrite() has run, so a failed lookup doesn't leave the write open.
  const bool is_numbered = SkipListedNumbers();
  return EndWrite() && is_numbered;
}

// The mail base may list messages under the numbers of a former book. They must not show under new addresses.
bool AddressBookFile::SkipListedNumbers() {
  TrayKey last(Tray::kMailList);
  const Found found = base_->LastKey(TrayKey::IndexOf(Tray::kMailList, TrayOrder::kArrival), last.bytes());
  // If the last key's owner is 57, the counter starts at 57. Without listed messages it stays as
  // it is, which counts as success.
  if (found == Found::kFound) own_header().counter(kLastNumberAt) = last.owner();
  return found != Found::kFailed;
}

bool AddressBookFile::Open(std::string_view path, std::uint16_t flags, BaseFile& mail_base, bool* not_found) {
  FileReadLock base_lock(mail_base);
  std::lock_guard guard(lock());
  base_ = &mail_base;
  if (!base_lock || !IndexedFile::Open(path, address_index::kCount, flags, kLockOrder, not_found)) return false;
  bool sound = EndRead();
  StoreHeader header = own_header();
  // The kind comes first, since a version means something only in a file of this kind. Older
  // versions pass, newer ones are refused.
  if (sound && header.kind() != kFileKind) sound = ReportError(text::kBadAddressBookFile);
  if (sound && header.version() > kFileVersion) sound = ReportWrongVersion();
  sound = sound && mail_base.CheckCompanion(*this, header.created(), header.base_counter());
  if (!sound) Abandon();
  return sound;
}

bool AddressBookFile::Attach(std::string_view path, BaseFile& mail_base, std::uint16_t flags) {
  std::lock_guard guard(lock());
  base_ = &mail_base;
  if (!IndexedFile::Open(path, address_index::kCount, flags, kLockOrder)) return false;
  StoreHeader header = own_header();
  const bool is_sound = header.kind() == kFileKind && header.version() <= kFileVersion;
  // EndRead() stands first so that the read is ended even when the header is unsuitable.
  if (EndRead() && is_sound) {
    FileWriteLock write(*this);
    if (write) {
      header.created() = mail_base.GetCreationTime();
      header.base_counter() = mail_base.GetChangeCounter();
    }
    if (write.End()) return true;
  }
  Abandon();
  return false;
}

// An empty result may also mean that the file couldn't be opened. A record found both by index and
// by place is returned twice, the indexed one first.
std::vector<AddressEntry> AddressBookFile::ReadRemains(std::string_view path, std::uint16_t flags) {
  std::vector<AddressEntry> entries;
  if (!IndexedFile::Open(path, address_index::kCount, flags, kLockOrder)) return entries;
  // What the index leads to comes first: a record that is only found by its place may be an outdated one.
  std::vector<std::uint32_t> places;
  IndexKey key;
  // A failed step ends the walk like the last key does, and the places found so far are kept.
  for (Found found = HasIndexes() ? key.First(*this, address_index::kNumbers) : Found::kNone; found == Found::kFound;
       found = key.Next(*this, address_index::kNumbers))
    places.push_back(key.record());
  std::vector<std::string> faults;
  if (const auto all = ListRecords(faults)) places.insert(places.end(), all->begin(), all->end());
  StoredRecord record;
  for (std::uint32_t place : places)
    if (const auto entry = LoadRecord(place, record) ? AddressEntry::FromBytes(record.bytes) : std::nullopt)
      entries.push_back(*entry);
  Abandon();
  return entries;
}

void AddressBookFile::CompleteHeader() {
  // If the counter can't be had, the stored one stays.
  if (const auto counter = base_ ? CounterBeside(*base_) : std::nullopt) own_header().base_counter() = *counter;
}

std::optional<std::uint32_t> AddressBookFile::GetChangeStamp() {
  FileReadLock read(*this);
  return read ? std::optional(own_header().counter(kChangeStampAt).value()) : std::nullopt;
}

}  // namespace store
