// How programs share an indexed file: nested and kept locks, user slots, and the check for changes.
#include <random>
#include <set>

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "core/records/indexed_file.h"
#include "core/records/lock_releaser.h"
#include "core/records/program_kind.h"
#include "core/records/strings.h"
#include "platform/base/clock.h"

namespace core {
namespace {

// Serves twice: as the age in whole seconds past which a lock is kept only if nobody waits, and as
// the delay given to the releaser.
constexpr unsigned kKeptSeconds = 2;

// Each thread seeds a generator of its own, so no mutex is needed.
std::uint32_t Random() {
  thread_local std::minstd_rand random{std::random_device{}()};
  return static_cast<std::uint32_t>(random());
}

// Files end where they can't be read any more. A header that a power cut has left like that counts as torn, so that its
// change is undone. A journal that seems to end too early would be deleted, though.
class SalvageDisk : public Disk {
 public:
  DWORD Open(const std::string& path, bool create, HANDLE* file) override {
    const DWORD error = Disk::Open(path, create, file);
    // The journal's ending is what PathFor makes of an empty path. Handles of journals are
    // remembered because Read gets no path.
    if (!error && path.ends_with(UndoJournal::PathFor(""))) journals_.insert(*file);
    return error;
  }
  DWORD Close(HANDLE file) override {
    // Forgotten before the handle is closed: the system may give the same value to the next file,
    // which would then pass for a journal.
    journals_.erase(file);
    return Disk::Close(file);
  }
  DWORD Read(HANDLE file, std::uint64_t position, void* buffer, DWORD count, DWORD* done) override {
    const DWORD error = Disk::Read(file, position, buffer, count, done);
    if (error != ERROR_GEN_FAILURE || journals_.contains(file)) return error;
    *done = 0;
    return ERROR_SUCCESS;
  }

 private:
  std::set<HANDLE> journals_;
};

}  // namespace

// ---- Locks

void IndexedFile::WaitForLock(unsigned attempt) { PauseForLock(attempt); }

bool IndexedFile::HasJournal() const {
  return GetFileAttributes(UndoJournal::PathFor(GetFilePath())) != INVALID_FILE_ATTRIBUTES;
}

// Success means more than a lock: no unit of changes is left half undone. The caller must still
// refresh the header, except for an exclusive file, where that happens here.
XFile::LockResult IndexedFile::TakeLock(bool write, bool wait) {
  if (flags_ & kExclusive) {
    // An exclusive file needs no lock for each access. While changing_ is set, a journal would be
    // its own and must not be played back.
    if (settled_ || changing_) return LockResult::kLocked;
    if (HasJournal()) {
      engine_.EngineClose(block());
      SalvageDisk salvage_disk;
      const bool salvages = flags_ & kSalvage;
      const DWORD error = RecoverFile(salvages ? salvage_disk : cache().disk(), GetFilePath(), PauseForLock,
                                      block().handle(), salvages ? MissingPartner::kGoOn : MissingPartner::kRefuse);
      // What is salvaged can be read without its journal, which stays for the next try.
      const bool goes_on = salvages && error == ERROR_GEN_FAILURE;
      if (error && !goes_on) return ReportWin32Error(error), LockResult::kFailed;
    }
    // With no header loaded yet, there is nothing to refresh. Otherwise the recovery may have
    // changed it. If reading fails, settled_ stays false and the next call tries again.
    settled_ = header_bytes_.empty() || ReadHeader(false);
    return settled_ ? LockResult::kLocked : LockResult::kFailed;
  }
  std::optional<BusyCursor> busy;
  unsigned attempts = 0;
  // Runs between two attempts; returning false gives up, which ends in kBusy. The count goes on
  // through all rounds of the loop below, so the busy cursor is set up at most once.
  auto next = [&] {
    if (!wait) return false;
    if (attempts == 0 && BusyCursor::IsWindowThread()) busy.emplace();
    WaitForLock(attempts++);
    return true;
  };
  for (;;) {
    FileLocks::Result taken = write ? locks_.LockToWrite(next) : locks_.LockToRead(next);
    if (taken == FileLocks::Result::kBusy) return LockResult::kBusy;
    if (taken == FileLocks::Result::kFailed) return ReportWin32Error(GetLastError()), LockResult::kFailed;
    // Looked for only under the lock, since a living writer may have a journal, too. After a
    // recovery the loop starts over, because another program may have taken the lock and begun a
    // change in between.
    settled_ = !HasJournal();
    if (settled_) return LockResult::kLocked;
    // Nobody holds the writer lock, so a writer died during a change.
    locks_.Unlock();
    engine_.EngineClose(block());
    auto pause = [this](unsigned attempt) { WaitForLock(attempt); };
    if (DWORD error = RecoverFile(cache().disk(), GetFilePath(), pause))
      return ReportWin32Error(error), LockResult::kFailed;
  }
}

XFile::LockResult IndexedFile::BeginRead(bool wait) {
  std::lock_guard guard(lock());
  if (!IsOpen()) return LockResult::kFailed;
  // A kept lock is still counted in read_count_, so taking it over only removes the mark. The
  // header needs no check: the lock was never given up.
  if (kept_reads_ > 0) {
    --kept_reads_;
    return LockResult::kLocked;
  }
  if (read_count_ > 0 || write_count_ > 0) {
    // Once the failed writer has ended and only an outer read is left, no further locks are given
    // until that one ends, too.
    if (failed_ && write_count_ == 0) return LockResult::kFailed;
    ++read_count_;
    return LockResult::kLocked;
  }
  LockResult result = TakeReadLock(wait);
  if (result != LockResult::kLocked) return result;
  // Others may have written while no lock was held. read_count_ is still 0 on failure, so nobody
  // would end this lock later.
  if (!(flags_ & kExclusive) && !RefreshIfChanged()) {
    locks_.Unlock();
    return LockResult::kFailed;
  }
  read_count_ = 1;
  read_taken_ = GetTickCount();
  return LockResult::kLocked;
}

bool IndexedFile::BeginWrite() {
  std::lock_guard guard(lock());
  if (!IsOpen()) return false;
  if (kept_writes_ > 0) {
    --kept_writes_;
    BeginChanges();
    return true;
  }
  if (write_count_ == 0) {
    if (failed_) return false;
    // A kept read still counts in read_count_. Left there, it would pass for a caller's lock
    // below, and the range would stay locked after a failure.
    ReleaseKeptLocks();
    if (!locks_.IsWriter()) {  // an ended writer that still reads has kept the range
      if (!TakeWriteLock()) {
        if (read_count_ > 0) TakeReadLock(true);  // it was given up on the way
        return false;
      }
      if (!(flags_ & kExclusive) && !RefreshIfChanged()) {
        if (read_count_ == 0) locks_.Unlock();
        return false;
      }
    }
    write_taken_ = GetTickCount();
  }
  // Counted only now, so a BeginWrite that failed must not be ended.
  ++write_count_;
  BeginChanges();
  return true;
}

// An ended lock is kept for a moment. One that has been held for long is released if others are waiting.
bool IndexedFile::KeepLock(unsigned& kept, DWORD& taken) {
  DWORD now = GetTickCount();
  // Unsigned subtraction stays right when the tick count wraps. With 2 seconds, 2999 ms still give
  // 2 and the lock is kept unasked; from 3000 ms on, the gate is checked. As reuse doesn't reset
  // `taken`, a series of short locks counts as one long one.
  if ((now - taken) / 1000 > kKeptSeconds) {
    if (IsGateBusy()) return false;
    taken = now;
  }
  // The lock's own count isn't lowered; EndReadNow or EndWriteNow does that when it is really
  // released.
  ++kept;
  ScheduleLockReleaser(kKeptSeconds);
  return true;
}

bool IndexedFile::EndRead() {
  std::lock_guard guard(lock());
  // Equal counts mean that the caller holds nothing: what is left, if anything, is only kept.
  if (read_count_ == kept_reads_) {
    GetOpenFileTable().Note(table_entry_, OpenFileTable::kReadNotHeld);
    return false;
  }
  // Only a lone read outside a writer lock is kept, so kept_reads_ is 0 or 1.
  if (flags_ & kExclusive || locks_.IsWriter() || write_count_ > 0 || read_count_ > 1) return EndReadNow();
  return KeepLock(kept_reads_, read_taken_) || EndReadNow();
}

bool IndexedFile::EndReadNow() {
  if (--read_count_ > 0 || write_count_ > 0) return true;
  EndFailure();
  return locks_.Unlock() || ReportWin32Error(GetLastError());
}

bool IndexedFile::EndWrite() {
  std::lock_guard guard(lock());
  if (write_count_ == kept_writes_) {
    GetOpenFileTable().Note(table_entry_, OpenFileTable::kWriteNotHeld);
    return false;
  }
  // A kept lock returns true before its changes are stored; FinishChanges runs when it is
  // released. With an outer read still open, the changes are stored at once.
  if (flags_ & (kExclusive | kCommit) || read_count_ > 0 || write_count_ > 1 || failed_) return EndWriteNow();
  return KeepLock(kept_writes_, write_taken_) || EndWriteNow();
}

bool IndexedFile::EndWriteNow(Length length) {
  // An inner end stores nothing, but already tells its caller if the whole unit has failed.
  if (write_count_ > 1) {
    --write_count_;
    return !failed_;
  }
  // An exclusive file's changes wait for Flush or Close, unless the file is to be shortened or a
  // failure has to be dealt with now.
  const bool is_put_off = flags_ & kExclusive && length == Length::kKeep && !failed_;
  const bool done = is_put_off || FinishChanges(length);
  write_count_ = 0;
  EndFailure();
  // Unlocked only after the changes are finished, or others could read half of them. With a read
  // still open the range stays locked, and the next BeginWrite finds it by IsWriter.
  if (read_count_ == 0 && !locks_.Unlock()) return ReportWin32Error(GetLastError());
  return done;
}

void IndexedFile::ReleaseKeptLocks() {
  std::lock_guard guard(lock());
  if (kept_reads_ > 0) {
    kept_reads_ = 0;
    EndReadNow();
  }
  // A read may have begun under the kept writer lock. Then the changes are stored here, but the
  // range stays locked until that read ends.
  if (kept_writes_ > 0) {
    kept_writes_ = 0;
    EndWriteNow();
  }
}

bool IndexedFile::ReleaseAllKeptLocks(bool only_wanted) {
  bool all = true;
  std::lock_guard list(OpenIndexedFiles().lock());
  std::vector<IndexedFile*> files(OpenIndexedFiles().begin(), OpenIndexedFiles().end());
  // Releases in the reverse of the order in which locks are taken.
  std::ranges::stable_sort(files, std::greater(), &IndexedFile::lock_order_);
  for (IndexedFile* file : files) {
    // Only tried, since the list is locked meanwhile: waiting here for a thread that in turn needs
    // the list would never end.
    std::unique_lock guard(file->lock(), std::try_to_lock);
    if (!guard) {
      all = false;
    } else if (file->kept_reads_ + file->kept_writes_ > 0) {
      if (only_wanted && !file->IsGateBusy())
        all = false;
      else
        file->ReleaseKeptLocks();
    }
  }
  return all;
}

bool IndexedFile::HoldsLock() const {
  std::lock_guard guard(lock());
  return IsOpen() && (flags_ & kExclusive || read_count_ > kept_reads_ || write_count_ > kept_writes_);
}

bool IndexedFile::IsWriting() const {
  std::lock_guard guard(lock());
  return IsOpen() && (flags_ & kExclusive || write_count_ > kept_writes_);
}

bool IndexedFile::IsGateBusy() const {
  std::lock_guard guard(lock());
  return IsOpen() && !(flags_ & kExclusive) && locks_.IsGateBusy();
}

// ---- Changes by other programs

std::uint32_t IndexedFile::GetChangeCounter() {
  std::lock_guard guard(lock());
  if (!changing_) return header_.change_counter();
  // The caller may now store this number elsewhere, so the unit of changes is bound to it.
  is_counter_known_ = true;
  return next_counter_;
}

std::optional<std::uint32_t> IndexedFile::CounterBeside(IndexedFile& other) const {
  std::unique_lock guard(other.lock(), std::try_to_lock);
  if (!guard || !other.IsOpen()) return std::nullopt;
  // The null check matters: two files without a transaction would otherwise seem to share one.
  const bool are_stored_together = transaction_ && transaction_ == other.transaction_;
  return are_stored_together ? other.GetChangeCounter() : other.header_.change_counter().value();
}

std::optional<IndexedFile::Update> IndexedFile::CheckForUpdate(DWORD interval, DWORD patience,
                                                               std::uint32_t& known_counter) {
  constexpr std::uint32_t kUnknown = 0xFFFFFFFF;
  std::lock_guard guard(lock());
  if (!IsOpen()) return std::nullopt;
  Update update;
  DWORD age = GetTickCount() - header_tick_;
  std::uint32_t counter = GetChangeCounter();
  // Under a lock nobody else can change the file, so the counter in memory is up to date.
  if (HoldsLock()) {
    update.current = true;
  } else if (age >= interval * 1000 || known_counter == kUnknown) {
    char stored[4];
    // Reads just the four bytes of the counter from disk, without a lock. After a failure,
    // kUnknown makes the next call read again, whatever the interval.
    if (!cache().EngineReadDirect(block(), HeaderPage::kPosition, stored, sizeof stored)) {
      known_counter = kUnknown;
      ReportWin32Error(block().last_error());
      return std::nullopt;
    }
    counter = LoadLittle<std::uint32_t>(stored);
    update.current = true;
  }
  if (counter == known_counter) return update;
  // With a patience of 10, waiting begins at a random age between 10 and 20 seconds, so that
  // programs don't all queue at once. Before that, a busy file just means "not current".
  LockResult result = BeginRead(age >= patience * (1000 + Random() % 1001));
  if (result == LockResult::kFailed) return std::nullopt;
  if (result == LockResult::kBusy) return Update{};
  // Taken again under the lock, as the file may have changed since the unlocked look.
  known_counter = GetChangeCounter();
  return Update{true, true};
}

// ---- Users

bool IndexedFile::ClaimSlot(bool quiet) {
  std::lock_guard guard(lock());
  if (GetProgramKind() == ProgramKind::kMail) {
    if (!ClaimUserSlot(GetSignedOnSeat(), quiet)) return false;
  } else {
    // Each kind of program has one byte, so a second one of the same kind is refused.
    std::uint64_t slot = FileLocks::kDuvarivSlot + static_cast<unsigned>(GetProgramKind());
    if (!LockFile(block().handle(), slot, 1)) {
      if (GetLastError() != ERROR_LOCK_VIOLATION) return ReportWin32Error(GetLastError());
      return quiet ? false : ReportError(text::kOnlyOneDuvariv);
    }
    slots_.push_back(slot);
  }
  // The own slot is claimed before the others are counted. So of two programs that start together,
  // at least one sees the other.
  if (!(flags_ & kSoleUse) || flags_ & kExclusive || CheckSoleUser()) return true;
  Abandon();
  return false;
}

std::optional<std::uint64_t> IndexedFile::ClaimUserSlot(unsigned user, bool quiet) {
  std::lock_guard guard(lock());
  std::vector<std::uint64_t> slots(FileLocks::kUserSlotCount);
  for (unsigned i = 0; i < slots.size(); ++i) slots[i] = FileLocks::kUserSlots + i;
  std::ranges::shuffle(slots, std::minstd_rand(Random()));
  // The user's own slot is tried first: user 1 gets the first one, user 0 wraps to the last. The
  // rest follow in random order, so that programs rarely try the same ones.
  slots.insert(slots.begin(),
               FileLocks::kUserSlots + (user + FileLocks::kUserSlotCount - 1) % FileLocks::kUserSlotCount);
  for (std::uint64_t slot : slots) {
    if (LockFile(block().handle(), slot, 1)) {
      slots_.push_back(slot);
      return slot;
    }
    if (GetLastError() != ERROR_LOCK_VIOLATION) return std::nullopt;
  }
  if (!quiet) ReportError(text::kTooManyLarkmoors);
  return std::nullopt;
}

void IndexedFile::ReleaseUserSlot(std::uint64_t slot) {
  std::lock_guard guard(lock());
  // A slot that isn't held here, or was released before, is left alone.
  if (std::erase(slots_, slot) > 0) UnlockFile(block().handle(), slot, 1);
}

IndexedFile::Users IndexedFile::CountUsers() const {
  std::lock_guard guard(lock());
  auto is_held = [this](std::uint64_t slot) {
    // Own slots are taken from the list, without testing the range.
    return std::ranges::find(slots_, slot) != slots_.end() || IsRangeLocked(block().handle(), slot, 1);
  };
  Users users;
  users.duvariv = is_held(FileLocks::kDuvarivSlot);
  for (unsigned i = 0; i < FileLocks::kUserSlotCount; ++i) users.mail += is_held(FileLocks::kUserSlots + i);
  return users;
}

bool IndexedFile::CheckSoleUser() {
  Users users = CountUsers();
  // The count includes this program, which must have claimed its slot before; 1 means that it is
  // alone.
  if (users.duvariv + users.mail < 2) return true;
  if (GetProgramKind() != ProgramKind::kMail)
    return users.mail == 1 ? ReportError(text::kUsedByLarkmoor)
                           : ReportErrorText(FormatRes(text::kUsedByLarkmoors, users.mail));
  // Here the caller is one of the mail users: with 3 of them and a Duvariv, the message names
  // Duvariv and 2 others.
  if (users.duvariv)
    return users.mail == 1 ? ReportError(text::kUsedByDuvariv)
                           : ReportErrorText(FormatRes(text::kUsedByDuvarivAndOthers, users.mail - 1));
  return users.mail == 2 ? ReportError(text::kUsedByOneOther)
                         : ReportErrorText(FormatRes(text::kUsedByOthers, users.mail - 1));
}

}  // namespace core
