/*
 * Carries out the operations on an indexed file under its locks and stores their changes in units,
 * whole or not at all. Find and Change take the lock and hand the work to the engine; BeginChanges
 * opens a unit, FinishChanges stores it in two stages, and UndoChanges goes back to the old state.
 * These steps share the header in memory and the flags changing_, failed_ and settled_. header_ is
 * a view into header_bytes_, so it must be set anew whenever those bytes are reallocated. Create
 * returns with the writer lock held and Open with a reader lock, and the caller has to end it.
 */
#include "core/records/indexed_file.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <functional>

#include "core/base/format.h"
#include "core/file/file_errors.h"
#include "core/records/lock_releaser.h"
#include "core/records/strings.h"
#include "platform/base/clock.h"

namespace core {
namespace {

constexpr std::uint32_t kHeaderPosition = HeaderPage::kPosition;
constexpr unsigned kReservePages = HeaderPage::kReservePages;

// Errors that an operation finds before it changes anything.
bool ChangedNothing(DWORD status) { return status == kNoRecord || status == kRecordTooLong || status == kKeyExists; }

}  // namespace

IndexedFile::IndexedFile(RecordEngine& engine) : XFile(engine.cache()), engine_(engine) {}

IndexedFile::~IndexedFile() {
  // The derived class is gone by now, so its CompleteHeader no longer runs. A class that fills in
  // fields there has to be closed before it is destroyed.
  if (!IndexedFile::Close()) {
    // The user has been told.
  }
}

// ---- Opening and closing

bool IndexedFile::OpenHandle(std::string_view path, DWORD disposition, std::uint16_t flags, std::uint16_t lock_order,
                             DWORD* error) {
  // If the previous file can't be closed, error stays 0, which tells Create and Open to add no
  // system message.
  if (!IndexedFile::Close()) return false;
  flags_ = flags;
  lock_order_ = lock_order;
  damaged_ = settled_ = header_is_guessed_ = false;
  // An exclusive file shuts others out through its handle. Otherwise they may open it, and the
  // locks keep order.
  DWORD share = flags & kExclusive ? 0 : FILE_SHARE_READ | FILE_SHARE_WRITE;
  if (!XFile::Open(path, GENERIC_READ | GENERIC_WRITE, share, disposition, FILE_ATTRIBUTE_NORMAL, error)) return false;
  if (flags & kSalvage) SetLostIsZero();
  table_entry_ = GetOpenFileTable().Register(GetFilePath(), this);
  locks_.Attach(block().handle(), table_entry_);
  // Under kKeepMarked there is no journal: BeginChanges marks the header on disk instead, and
  // PutBack has nothing to restore from.
  if (!(flags & kKeepMarked))
    journal_ = std::make_unique<UndoJournal>(cache().disk(), GetFilePath(), block().handle(), flags & kCommit);
  // Forget takes back this entry as well as the one in the table of open files.
  OpenIndexedFiles().Append(this);
  StartLockReleaser();
  return true;
}

bool IndexedFile::Create(std::string_view path, std::string_view title, unsigned index_count, std::uint16_t own_length,
                         std::uint16_t flags, std::uint16_t lock_order) {
  std::lock_guard guard(lock());
  DWORD error = 0;
  // OPEN_ALWAYS leaves an existing file as it is until the writer lock is held; creating it anew
  // would empty it under the eyes of its readers.
  if (!OpenHandle(path, OPEN_ALWAYS, flags, lock_order, &error)) return error ? ReportWin32Error(error) : false;
  if (!TakeWriteLock()) return Abandon(), false;
  // Counted as held once, so that the caller's EndWrite completes the file.
  write_count_ = 1;
  write_taken_ = GetTickCount();

  // The counter goes on from the file that is replaced. With 41 stored there, this unit gets 42,
  // and programs that know 41 notice the change; starting at 0 could meet a value they know. A
  // file of less than 132 bytes has no counter to take over.
  std::uint32_t old_counter = 0;
  char stored[4];
  if (cache().EngineFileLength(block()).value_or(0) >= kHeaderPosition + sizeof stored &&
      cache().EngineReadDirect(block(), kHeaderPosition, stored, sizeof stored))
    old_counter = LoadLittle<std::uint32_t>(stored);
  own_length = std::max<std::uint16_t>(own_length, 1);  // the last byte is the check byte
  // With 3 indexes and 16 own bytes this is 86 + 27 + 16 = 129, so the header ends at 257 in the
  // file.
  auto length =
      static_cast<std::uint32_t>(HeaderPage::kFixedLength + IndexDescriptor::kSize * index_count + own_length);
  header_bytes_.assign(length, '\0');
  header_ = HeaderPage(header_bytes_.data(), length, block());
  header_.change_counter() = old_counter;
  header_.header_end() = kHeaderPosition + length;
  header_.used_end() = kHeaderPosition + length;
  header_.physical_length() = kHeaderPosition + length;
  header_.index_count() = static_cast<std::uint8_t>(index_count);
  // The journal must be in place before the file is cut to nothing below; then Abandon can bring
  // the old content back if creating fails.
  BeginChanges();

  FileBanner banner(title, 0, 0);
  if (!cache().EngineSetLength(block(), 0) ||
      !cache().EngineWrite(block(), 0, banner.bytes().data(), FileBanner::kSize)) {
    ReportWin32Error(block().last_error());
    return Abandon(), false;
  }
  // Indexes 0 and 1 keep the free space; the derived class declares its own from 2 on.
  DeclareIndex(0, 8);
  DeclareIndex(1, 8);
  DeclareIndexes();
  return true;
}

// Returns true with the reader lock held once. A missing file is an error to show if not_found is
// null; otherwise it is only noted there.
bool IndexedFile::Open(std::string_view path, unsigned index_count, std::uint16_t flags, std::uint16_t lock_order,
                       bool* not_found) {
  const LaterAlerts alerts;  // a damaged file is reported when its lock is free
  std::lock_guard guard(lock());
  if (not_found) *not_found = false;
  DWORD error = 0;
  bool opened = OpenHandle(path, OPEN_EXISTING, flags, lock_order, &error);
  if (opened) {
    if (TakeReadLock(true) != LockResult::kLocked) return Abandon(), false;
    read_count_ = 1;
    read_taken_ = GetTickCount();
    // A file whose creation was never completed.
    if (cache().EngineFileLength(block()) == 0u) {
      Abandon();
      // Treated like a missing file, so a caller that passed not_found learns that it may create
      // it.
      error = ERROR_FILE_NOT_FOUND;
      opened = false;
    }
  }
  if (!opened) {
    if (!error) return false;
    if (!not_found || !IsNotFoundError(error)) return ReportWin32Error(error);
    *not_found = true;
    return false;
  }

  // A salvage has to get into damaged files, so the banner, the reserve table and the number of
  // indexes are not checked for it.
  if (flags & kSalvage) return ReadHeader(true) || (Abandon(), false);

  FileBanner banner;
  if (cache().EngineFileLength(block()).value_or(0) < FileBanner::kSize ||
      !cache().EngineRead(block(), 0, banner.bytes().data(), FileBanner::kSize) || !banner.IsSound() ||
      banner.kind() != 0) {
    damaged_ = true;
    return ReportError(text::kBadDatabase), Abandon(), false;
  }
  // Version 0 is the highest one understood here. A higher one is refused without calling the file
  // damaged.
  if (banner.version() > 0) return ReportWrongVersion(), Abandon(), false;
  // The header has to be read first, as the other two work on it. Both give up the reader lock if
  // they must write, and take it again before they return true.
  if (!ReadHeader(true) || !CheckReserve() || !AddIndexes(index_count)) return Abandon(), false;
  return true;
}

// The table of empty key pages must be sorted, and its count must be right.
bool IndexedFile::CheckReserve() {
  std::array<std::uint32_t, kReservePages> pages;
  const auto is_sound = [&] {
    for (unsigned i = 0; i < kReservePages; ++i) pages[i] = header_.reserve(i);
    const auto count = static_cast<std::uint8_t>(kReservePages - std::ranges::count(pages, 0u));
    // In descending order the zeros come last. With pages 900 and 500 and eleven zeros, the table
    // is sorted and the count must be 13 - 11 = 2.
    return std::ranges::is_sorted(pages, std::greater()) && header_.reserve_count() == count;
  };
  if (is_sound()) return true;
  // The reader lock has to go before the writer lock can be asked for, which leaves a gap for
  // others.
  if (!EndRead() || !BeginWrite()) return false;
  // Until the writer lock was held, another program may have used a page, or mended the table itself.
  if (!is_sound()) {
    // The call to is_sound just now has filled pages from the header as it stands under the writer
    // lock.
    std::ranges::sort(pages, std::greater());
    for (unsigned i = 0; i < kReservePages; ++i) header_.reserve(i) = pages[i];
    header_.reserve_count() = static_cast<std::uint8_t>(kReservePages - std::ranges::count(pages, 0u));
  }
  return EndWrite() && BeginRead() == LockResult::kLocked;
}

bool IndexedFile::AddIndexes(unsigned index_count) {
  // A file may have more indexes than the caller asks for; they are left alone.
  if (index_count <= unsigned{header_.index_count()} + header_.further_count()) return true;
  if (!EndRead() || !BeginWrite()) return false;
  header_.further_count() = static_cast<std::uint8_t>(index_count - header_.index_count());
  // Resizing keeps the descriptors that are there and adds zeros, and a root of 0 means an empty
  // index. From 3 indexes to 4, this makes 9 bytes.
  further_.resize(header_.further_count() * IndexDescriptor::kSize);
  DeclareIndexes();
  bool done = true;
  if (std::uint32_t record = header_.further_record()) {  // the next one is longer
    // With no record noted, StoreFurtherDescriptors adds a new one of the new length.
    header_.further_record() = 0;
    done = DeleteRecord(record);
  }
  // EndWrite stands first, so that the writer lock ends even if the old record could not be
  // deleted.
  return EndWrite() && done && BeginRead() == LockResult::kLocked;
}

bool IndexedFile::Close() {
  std::lock_guard guard(lock());
  if (!IsOpen()) return true;
  ReleaseKeptLocks();
  bool done = true;
  while (read_count_ > 0) done = EndReadNow() && done;
  // With the flag gone, the last stage of storing writes a header without the mark. The unit
  // opened here ends just below.
  if (flags_ & kKeepMarked && BeginWrite()) flags_ &= ~kKeepMarked;
  if (write_count_ > 0) {
    // Nested locks are folded into one, so that this end is the outermost and stores the changes.
    write_count_ = 1;
    done = EndWriteNow() && done;
  }
  // An exclusive file may still have a unit open without any lock held; if there is none, this
  // does nothing.
  if (flags_ & kExclusive) done = FinishChanges() && done;
  Forget();
  // XFile::Close stands first, so the handle is closed even if storing has failed.
  return XFile::Close() && done;
}

void IndexedFile::Abandon() {
  std::lock_guard guard(lock());
  if (!IsOpen()) return;
  // Has to come before Forget, which throws away the journal that the undoing reads.
  if (changing_) UndoChanges();
  Forget();
  XFile::Abort();
}

bool IndexedFile::Remove() {
  std::lock_guard guard(lock());
  if (IsOpen()) {
    // The content goes with the file, so nothing is undone, but the journal must not stay behind
    // alone.
    if (changing_) DropJournal();
    Forget();
  }
  return XFile::Remove();
}

// Releases everything but the handle; closing that releases the locks.
void IndexedFile::Forget() {
  OpenIndexedFiles().Unlink(this);
  // The cache must let go of the journal before that is destroyed below.
  cache().SetKeeper(block(), nullptr);
  engine_.EngineClose(block());
  journal_.reset();
  locks_.Attach(INVALID_HANDLE_VALUE);
  GetOpenFileTable().Close(table_entry_);
  table_entry_ = nullptr;
  slots_.clear();
  read_count_ = write_count_ = kept_reads_ = kept_writes_ = 0;
  changing_ = failed_ = false;
  further_.clear();
  // Reset before the bytes that it points into.
  header_ = HeaderPage();
  header_bytes_.clear();
  StopLockReleaserIfIdle();
}

// ---- The header page

// The first time its length is still unknown; later other programs may have changed the rest.
bool IndexedFile::ReadHeader(bool first) {
  // The guessed header exists in memory alone, and reading would put the damaged one in its place.
  if (header_is_guessed_) return true;
  EngineFileBlock& file = block();
  if (first) {
    char start[HeaderPage::kFixedLength] = {};
    // If the file is too short, start keeps its zeros, and the index count of 0 is refused below.
    std::uint32_t length = cache().EngineFileLength(file).value_or(0);
    if (length >= kHeaderPosition + sizeof start &&
        !cache().EngineReadDirect(file, kHeaderPosition, start, sizeof start))
      return ReportWin32Error(file.last_error());
    HeaderPage page(start, sizeof start, file);
    std::uint32_t end = page.header_end();
    // With 3 indexes the least length is 86 + 27 + 1 = 114, so the header can't end before 242.
    std::uint32_t least = HeaderPage::kFixedLength + IndexDescriptor::kSize * page.index_count() + 1;
    // The upper bounds keep a damaged end from asking for a huge buffer or for bytes behind the
    // end of the file.
    if (page.index_count() < 2 || end < kHeaderPosition + least || end > length || end > kHeaderPosition + 0xFFFF)
      return RefuseHeader();
    header_bytes_.assign(end - kHeaderPosition, '\0');
    header_ = HeaderPage(header_bytes_.data(), header_bytes_.size(), file);
  }
  // Read into a buffer of its own, so that a failed read or a wrong check byte leaves the header
  // in use as it was.
  std::string fresh(header_bytes_.size(), '\0');
  if (!cache().EngineReadDirect(file, kHeaderPosition, fresh.data(), static_cast<std::uint32_t>(fresh.size())))
    return ReportWin32Error(file.last_error());
  HeaderPage page(fresh.data(), fresh.size(), file);
  // The mark means that a writer stopped halfway. kQuiet and kKeepMarked go on in spite of it.
  if (page.writing() && !(flags_ & (kQuiet | kKeepMarked))) {
    damaged_ = true;
    return ReportError(text::kInvalidDatabase);
  }
  if (!page.HasSoundCheckByte()) {
    if (flags_ & kSalvage) std::ranges::copy(fresh, header_bytes_.begin());
    return RefuseHeader();
  }
  // With the same counter nobody else has changed the file, so the engine may keep what it has
  // read.
  bool changed = first || page.change_counter() != header_.change_counter();
  std::ranges::copy(fresh, header_bytes_.begin());
  header_.changed() = 0;
  header_tick_ = GetTickCount();
  if (!changed) return true;
  engine_.EngineClose(file);
  if (ReadFurtherDescriptors()) return true;
  header_.change_counter() = header_.change_counter() - 1;  // so that the next lock reads all again
  return false;
}

// A damaged header would let new records overwrite old ones, so only the salvage goes on. It gets the descriptors as
// they stand, if they could be found, and may look for records anywhere in the file.
bool IndexedFile::RefuseHeader() {
  damaged_ = true;
  if (!(flags_ & kSalvage)) return ReportError(text::kBadDatabase);
  // Nothing was found, so zeros stand in: 86 bytes and the check byte, without a single index.
  if (header_bytes_.empty()) header_bytes_.assign(HeaderPage::kFixedLength + 1, '\0');
  header_ = HeaderPage(header_bytes_.data(), header_bytes_.size(), block());
  // The lowest place where records could begin, 128 + 86 = 214; together with the file's length as
  // the end of used space, this covers what lies behind.
  header_.header_end() = kHeaderPosition + HeaderPage::kFixedLength;
  header_.used_end() = cache().EngineFileLength(block()).value_or(0);
  if (!ReadFurtherDescriptors()) header_.further_count() = 0;
  header_is_guessed_ = true;
  return true;
}

bool IndexedFile::ReadFurtherDescriptors() {
  // Sized by the header that was just read; two added indexes need 18 bytes.
  further_.assign(header_.further_count() * IndexDescriptor::kSize, '\0');
  if (further_.empty()) return true;
  auto length = static_cast<std::uint16_t>(further_.size());
  return StatusOk(engine_.EngineReadRecord(header_, header_.further_record(), further_.data(), &length));
}

bool IndexedFile::StoreFurtherDescriptors() {
  if (further_.empty()) return true;
  auto length = static_cast<std::uint16_t>(further_.size());
  std::uint32_t record = header_.further_record();
  // The record always has the right length, since AddIndexes forgets it when the descriptors grow.
  if (record) return StatusOk(engine_.EngineWriteRecord(header_, record, further_.data(), length));
  if (!StatusOk(engine_.EngineAddRecord(header_, &record, further_.data(), length))) return false;
  header_.further_record() = record;
  return true;
}

bool IndexedFile::WriteHeader() {
  header_.changed() = HeaderPage::kOther;
  // The sum covers the changed byte, so it is taken after that is set. In memory the byte goes
  // back to 0 below, and the sum fits again with the next write.
  header_.SetCheckByte();
  bool written = cache().EngineWrite(block(), kHeaderPosition, header_bytes_.data(),
                                     static_cast<std::uint32_t>(header_bytes_.size()));
  header_.changed() = 0;
  header_tick_ = GetTickCount();
  return written || ReportWin32Error(block().last_error());
}

IndexDescriptor IndexedFile::IndexDescriptorOf(unsigned index) {
  unsigned own = header_.index_count();
  // Returns a view, so setting a field changes the header or further_ directly; resizing either
  // makes it invalid. With 3 indexes in the header, index 4 lies at byte 9 of further_.
  if (index < own) return header_.index(index);
  assert((index - own + 1) * IndexDescriptor::kSize <= further_.size());
  return IndexDescriptor(further_.data() + (index - own) * IndexDescriptor::kSize);
}

// Leaves root and height alone, so an index that already has keys can be declared again, as
// AddIndexes does.
void IndexedFile::DeclareIndex(unsigned index, std::uint8_t key_length, bool ignore_repeated) {
  IndexDescriptor descriptor = IndexDescriptorOf(index);
  descriptor.number() = static_cast<std::uint8_t>(index);
  descriptor.key_length() = key_length;
  descriptor.flags() = ignore_repeated ? IndexDescriptor::kIgnoreRepeated : std::uint8_t{0};
}

bool IndexedFile::HasRoomFor(std::uint32_t bytes) const {
  // What is really in use is compared with the limit less the new bytes; adding them to it instead
  // could overflow 32 bits.
  return header_.used_end() - header_.waste() <= Space::kLastEnd - bytes;
}

std::span<char> IndexedFile::own_fields() {
  // With 3 indexes the fields begin at 86 + 27 = 113. The last byte of the span is the check byte,
  // which WriteHeader overwrites.
  std::size_t start = HeaderPage::kFixedLength + IndexDescriptor::kSize * header_.index_count();
  return std::span(header_bytes_).subspan(std::min(start, header_bytes_.size()));
}

// ---- Units of changes: stored whole or undone

void IndexedFile::BeginChanges() {
  // A unit that is open goes on, and after a failure none begins until EndFailure has cleared the
  // flag.
  if (changing_ || failed_) return;
  changing_ = true;
  old_header_ = header_bytes_;
  // The whole unit uses this one counter, however often its header is stored before the end.
  next_counter_ = header_.change_counter() + 1;
  is_counter_known_ = false;
  if (journal_) {
    journal_->Begin(next_counter_);
    cache().SetKeeper(block(), journal_.get());
    return;
  }
  // Without a journal the mark must be on disk before any data changes; a writer that breaks off
  // then leaves a file that ReadHeader refuses.
  header_.change_counter() = next_counter_;
  header_.writing() = 1;
  if (!WriteHeader() || !cache().EngineFlushFile(block())) failed_ = true;
}

// An operation often finds nothing to change, and then nothing is stored. What the caches have written early, to make
// room, shows in the journal. A counter that somebody has seen must not be used for other changes later.
bool IndexedFile::HasChanged() const {
  // Otherwise another thread, making room, may write the last changed block between the looks at the journal and at the
  // caches.
  std::lock_guard engine(cache().lock());
  // Without a journal the answer is always yes, as BeginChanges has already written the mark.
  return !journal_ || journal_->IsStarted() || is_counter_known_ || header_bytes_ != old_header_ ||
         engine_.EngineHasChanges(block());
}

bool IndexedFile::StoreChanges(Stage stage, bool commit) {
  // Has to come before the header is written, since adding the record changes the header and the
  // free space. The second stage stores the clean header and needs no descriptors.
  if (stage != kCleanHeader && !StoreFurtherDescriptors()) return false;
  header_.change_counter() = next_counter_;
  // Under kKeepMarked the mark stays in both stages, until Close drops that flag.
  header_.writing() = stage == kDataFirst || flags_ & kKeepMarked ? 1 : 0;
  if (!WriteHeader()) return false;
  if (DWORD error = engine_.EngineFlush(header_)) return ReportWin32Error(error);
  // Without commit the data is left to Windows, which writes it when it sees fit.
  if (!commit) return true;
  DWORD error = cache().disk().Sync(block().handle());
  return !error || ReportWin32Error(error);
}

// Ends a unit. The journal goes after the clean header is stored, so a break at any earlier point
// can still be undone; without a journal, the mark shows that the unit is incomplete.
bool IndexedFile::FinishChanges(Length length) {
  if (!changing_) return !failed_;
  const bool shortens = length == Length::kShorten;
  // Set before HasChanged looks, so that a shorter length counts as a change even if nothing else
  // has changed.
  if (shortens) header_.physical_length() = header_.used_end();
  // The data first, while the header still says that a writer is at work.
  const bool commit = flags_ & kCommit;
  if (failed_) return UndoChanges();
  if (HasChanged()) {
    CompleteHeader();
    if (!StoreChanges(kDataFirst, commit) || !StoreChanges(kCleanHeader, commit)) return UndoChanges();
  }
  DropJournal();
  // The file is cut last, when the changes are final. If that fails, it is merely longer than its
  // header says.
  if (shortens && !cache().EngineSetLength(block(), header_.used_end())) return ReportWin32Error(block().last_error());
  return true;
}

void IndexedFile::DropJournal() {
  cache().SetKeeper(block(), nullptr);
  if (journal_) journal_->Remove();
  changing_ = false;
}

// Undoes the changes on disk. If that fails, the journal stays for the next lock on the file.
bool IndexedFile::PutBack() {
  // Asked first, because EngineClose drops the changed pages that it looks for.
  const bool has_changed = HasChanged();
  if (has_changed) {
    engine_.EngineClose(block());
    // If the unit began at counter 10, next_counter_ is 11 and this gives 9, while the disk holds
    // 10 or 11.
    header_.change_counter() = next_counter_ - 2;  // unlike any on disk, so that all is read again, come what may
  }
  // What the journal writes back must not be recorded in it as a new change.
  cache().SetKeeper(block(), nullptr);
  changing_ = false;
  failed_ = true;  // whoever still holds the lock must not go on from here
  if (!has_changed) return true;
  // Without a journal the old content is gone, and the header on disk keeps its mark.
  if (!journal_) return false;
  DWORD error = journal_->Undo();
  settled_ = !error;
  return !error || ReportWin32Error(error);
}

// Returns false, since the changes are lost.
bool IndexedFile::UndoChanges() {
  // The journal goes only when the old content is back in full; until then it is the one way to
  // it.
  if (PutBack()) {
    DropJournal();
    RereadHeader();
  }
  return false;
}

void IndexedFile::RereadHeader() {
  // A file shorter than its header, such as one whose creation was undone, has nothing to read
  // again. If reading fails, the file doesn't count as settled, and readers that are left are
  // stopped.
  if (cache().EngineFileLength(block()).value_or(0) >= header_.header_end() && !ReadHeader(false)) settled_ = false;
}

// If undoing has failed, too, whoever still reads the file must not go on from here. The next lock tries again.
void IndexedFile::EndFailure() { failed_ = read_count_ > 0 && !settled_; }

bool IndexedFile::Flush() {
  std::lock_guard guard(lock());
  if (!IsOpen()) return true;
  ReleaseKeptLocks();
  if (flags_ & kExclusive) {
    bool done = FinishChanges();
    // Under a writer lock a new unit begins at once, so later changes can be undone without losing
    // the saved ones. After a failure BeginChanges does nothing.
    if (write_count_ > 0)
      BeginChanges();
    else
      EndFailure();
    return done;
  }
  if (write_count_ == 0) return true;
  if (!failed_ && HasChanged()) {
    CompleteHeader();
    // Stores the first stage only: the header stays marked and the journal stays, so the whole
    // unit can still be undone. After a failure, FinishChanges does that.
    failed_ = !StoreChanges(kDataFirst, flags_ & kCommit);
  }
  return !failed_;
}

bool IndexedFile::SaveChanges() {
  std::lock_guard guard(lock());
  if (header_.used_end() == header_.physical_length()) return true;
  // The file is cut only if this lock is the outermost; within another one, the unit is still
  // open.
  return BeginWrite() && (write_count_ == 1 ? EndWriteNow(Length::kShorten) : EndWrite());
}

// ---- Keys and records

bool IndexedFile::StatusOk(DWORD status) {
  // 0 and 1 are answers, not errors: Find takes them for none and found.
  if (status <= 1) return true;
  if (status == kDamagedPage || status == kDamagedRecord) damaged_ = true;
  return ReportWin32Error(status);
}

bool IndexedFile::CheckKey(unsigned index, std::size_t length) {
  // The index is checked first, as IndexDescriptorOf may not be asked for an unknown one.
  bool known = IsOpen() && index < unsigned{header_.index_count()} + header_.further_count();
  bool fits = known && IndexDescriptorOf(index).key_length() == length;
  assert(fits || flags_ & kSalvage);
  return fits;
}

template <typename Step>
IndexedFile::KeyResult IndexedFile::Find(unsigned index, std::span<char> key, Step step) {
  // The descriptor is looked up under the lock, since taking it may reread the header. The key
  // serves as input and takes the result.
  FileReadLock held(*this);
  if (!held || !CheckKey(index, key.size())) return KeyResult::kFailed;
  DWORD status = (engine_.*step)(header_, IndexDescriptorOf(index), key.data());
  if (!StatusOk(status)) return KeyResult::kFailed;
  return status ? KeyResult::kFound : KeyResult::kNone;
}

template <typename Step>
bool IndexedFile::Change(Step step) {
  FileWriteLock held(*this);
  if (!held || failed_) return false;
  DWORD status = step();
  // An error in the middle of a change spoils the whole unit, and FinishChanges will undo it. A
  // key that exists already, however, makes this call return false, while earlier changes under
  // the same outer lock stay valid.
  if (status > 1 && !ChangedNothing(status)) failed_ = true;
  bool done = StatusOk(status);
  // End stands first: the lock must end after an error, too, and if it is the outermost one, its
  // result tells whether the change was stored.
  return held.End() && done;
}

IndexedFile::KeyResult IndexedFile::FirstKey(unsigned index, std::span<char> key) {
  return Find(index, key, &RecordEngine::EngineFirstKey);
}
IndexedFile::KeyResult IndexedFile::LastKey(unsigned index, std::span<char> key) {
  return Find(index, key, &RecordEngine::EngineLastKey);
}
IndexedFile::KeyResult IndexedFile::SeekKey(unsigned index, std::span<char> key) {
  return Find(index, key, &RecordEngine::EngineSeekKey);
}
IndexedFile::KeyResult IndexedFile::NextKey(unsigned index, std::span<char> key) {
  return Find(index, key, &RecordEngine::EngineNextKey);
}
IndexedFile::KeyResult IndexedFile::PrevKey(unsigned index, std::span<char> key) {
  return Find(index, key, &RecordEngine::EnginePrevKey);
}

bool IndexedFile::AddKey(unsigned index, std::span<const char> key) {
  return Change([&] {
    // A wrong index or key length is not among the harmless errors, so it undoes the unit around
    // it as well.
    return CheckKey(index, key.size()) ? engine_.EngineAddKey(header_, IndexDescriptorOf(index), key.data())
                                       : DWORD{ERROR_INVALID_PARAMETER};
  });
}

bool IndexedFile::DeleteKey(unsigned index, std::span<const char> key) {
  return Change([&] {
    return CheckKey(index, key.size()) ? engine_.EngineDeleteKey(header_, IndexDescriptorOf(index), key.data())
                                       : DWORD{ERROR_INVALID_PARAMETER};
  });
}

std::optional<std::uint16_t> IndexedFile::ReadRecordAt(std::uint32_t record, std::span<char> buffer) {
  FileReadLock held(*this);
  if (!held) return std::nullopt;
  // Limited before the cast: a buffer of 70000 bytes would otherwise turn into 4464.
  auto length = static_cast<std::uint16_t>(std::min<std::size_t>(buffer.size(), RecordBuffer::kLongest));
  if (!StatusOk(engine_.EngineReadRecord(header_, record, buffer.data(), &length))) return std::nullopt;
  return length;
}

std::optional<std::uint16_t> IndexedFile::ReadRecordStart(std::uint32_t record, std::span<char> buffer) {
  FileReadLock held(*this);
  if (!held) return std::nullopt;
  auto length = static_cast<std::uint16_t>(buffer.size());
  const DWORD status = engine_.EngineReadRecordStart(header_, record, buffer.data(), &length);
  // A record that isn't there gives the length 0 without a message; nullopt is left for real
  // failures.
  if (status == kNoRecord) return 0;
  return StatusOk(status) ? std::optional(length) : std::nullopt;
}

bool IndexedFile::ReadRecord(RecordBuffer& buffer) {
  FileReadLock held(*this);
  if (!held) return false;
  std::uint16_t length = buffer.capacity();
  DWORD status = engine_.EngineReadRecord(header_, buffer.record(), buffer.At(0), &length);
  // The buffer grows only for a record that doesn't fit, and is then cut to the true length. At(0)
  // is asked again, as growing may move the bytes.
  if (status == kRecordTooLong) {
    buffer.SetLength(length = RecordBuffer::kLongest);
    status = engine_.EngineReadRecord(header_, buffer.record(), buffer.At(0), &length);
  }
  if (!StatusOk(status)) return false;
  buffer.SetLength(length);
  return true;
}

bool IndexedFile::WriteRecordAt(std::uint32_t record, std::span<const char> data) {
  return Change([&] {
    // Checked before the cast to 16 bits, which would store a piece of longer data as if it were
    // the whole.
    return data.size() > RecordBuffer::kLongest
               ? DWORD{kRecordTooLong}
               : engine_.EngineWriteRecord(header_, record, data.data(), static_cast<std::uint16_t>(data.size()));
  });
}

std::optional<std::uint32_t> IndexedFile::AddRecordData(std::span<const char> data) {
  std::uint32_t record = 0;
  bool added = Change([&] {
    return data.size() > RecordBuffer::kLongest
               ? DWORD{kRecordTooLong}
               : engine_.EngineAddRecord(header_, &record, data.data(), static_cast<std::uint16_t>(data.size()));
  });
  // The number is handed out only if the change has succeeded, including the storing when this was
  // the outermost lock.
  return added ? std::optional(record) : std::nullopt;
}

bool IndexedFile::AddRecord(RecordBuffer& buffer) {
  std::optional<std::uint32_t> record = AddRecordData(buffer.bytes());
  if (record) buffer.set_record(*record);
  return record.has_value();
}

bool IndexedFile::DeleteRecord(std::uint32_t record) {
  return Change([&] { return engine_.EngineDeleteRecord(header_, record); });
}

// ---- Messages

bool IndexedFile::ReportErrorText(const std::string& text) const {
  // Returns false in either case, so callers can end with it.
  return flags_ & kQuiet ? false : XFile::ReportErrorText(text);
}

bool IndexedFile::ReportError(unsigned message) const { return flags_ & kQuiet ? false : XFile::ReportError(message); }

bool IndexedFile::ReportWin32Error(DWORD error) const {
  // A sharing violation is shown even for a quiet file.
  return flags_ & kQuiet && error != ERROR_SHARING_VIOLATION ? false : ReportSystemError(error);
}

std::uint32_t RotXorHash(std::string_view bytes) {
  std::uint32_t hash = 0;
  // The cast keeps a byte from 0x80 on from being extended with its sign into the upper bits. For
  // "ab", 97 becomes 97 * 128 = 12416 and, with 98 mixed in, 12514; "ba" gives another value.
  for (char byte : bytes) hash = std::rotl(hash, 7) ^ static_cast<std::uint8_t>(byte);
  return hash;
}

}  // namespace core
