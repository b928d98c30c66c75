/*
 * Ties the file of the address book to one mail base. Its header holds the creation time and the
 * change counter of that base: Create() writes both, BeginWrite() renews the counter, and Open()
 * has the base compare them. Attach() gives a book that has outlived its base to another one.
 */
#include "store/setup/address_file.h"

#include "store/setup/strings.h"

namespace store {

namespace {

constexpr std::uint16_t kFileKind = 3, kFileVersion = 1, kLockOrder = 32;

}  // namespace

bool AddressFile::Create(std::string_view path, BaseFile& mail_base) {
  std::lock_guard guard(lock());
  base_ = &mail_base;
  if (!IndexedFile::Create(path, "Larkmoor Address Book", IndexCount(), StoreHeader::kSize, kCommit, kLockOrder))
    return false;
  StoreHeader header = own_header();
  header.kind() = kFileKind;
  header.version() = kFileVersion;
  header.created() = mail_base.GetCreationTime();
  header.base_counter() = mail_base.GetChangeCounter();
  return EndWrite();
}

bool AddressFile::Open(std::string_view path, std::uint16_t flags, BaseFile& mail_base, bool* not_found) {
  // Locked before the book, and until the end, so that the base doesn't change while its counter
  // is compared.
  FileReadLock base_lock(mail_base);
  std::lock_guard guard(lock());
  base_ = &mail_base;
  if (!base_lock || !IndexedFile::Open(path, IndexCount(), flags, kLockOrder, not_found)) return false;
  bool sound = EndRead();
  StoreHeader header = own_header();
  if (sound && header.kind() != kFileKind) sound = ReportError(text::kBadAddressBookFile);
  if (sound && header.version() > kFileVersion) sound = ReportWrongVersion();
  sound = sound && mail_base.CheckCompanion(*this, header.created(), header.base_counter());
  if (!sound) Abandon();
  return sound;
}

bool AddressFile::Attach(std::string_view path, BaseFile& mail_base) {
  std::lock_guard guard(lock());
  base_ = &mail_base;
  if (!IndexedFile::Open(path, IndexCount(), kCommit, kLockOrder)) return false;
  StoreHeader header = own_header();
  const bool is_sound = header.kind() == kFileKind && header.version() <= kFileVersion;
  // EndRead() comes first, so that the read is ended even for a file of the wrong kind or version.
  if (EndRead() && is_sound) {
    FileWriteLock write(*this);
    if (write) own_header().created() = mail_base.GetCreationTime();
    if (write.End()) return true;
  }
  Abandon();
  return false;
}

bool AddressFile::BeginWrite() {
  if (!IndexedFile::BeginWrite()) return false;
  // Without an open base there is no counter to copy, and the header keeps its last one.
  if (base_ && base_->IsOpen()) own_header().base_counter() = base_->GetChangeCounter();
  return true;
}

}  // namespace store
