// The lock bytes through which programs share an indexed file. They lie far behind its data:
//
//   0xFFFEFEFE            held while duvariv has the file open
//   0xFFFEFF00  99 bytes  user slots: each running LARKMOOR holds one
//   0xFFFF0000            the gate: held while a lock is being taken
//   0xFFFF0001  65535     a reader holds one odd byte of the lower half, chosen by chance; a writer holds all
//
// A writer keeps the gate while it waits for the readers to leave, so new readers queue up behind it.
#pragma once

#include <cstdint>
#include <functional>

#include "core/records/open_file_table.h"
#include "platform/base/file.h"

namespace core {

class FileLocks {
 public:
  static constexpr std::uint64_t kDuvarivSlot = 0xFFFEFEFE;
  static constexpr std::uint64_t kUserSlots = 0xFFFEFF00;
  static constexpr unsigned kUserSlotCount = 99;

  enum class Result { kLocked, kBusy, kFailed };  // kFailed: see GetLastError
  // Called between attempts. If it returns false, the lock call gives up with kBusy.
  using Wait = std::function<bool()>;

  // The caller keeps the handle. Closing it releases any locks that are still held.
  void Attach(HANDLE file, OpenFileTable::Entry* entry = nullptr);

  Result LockToRead(const Wait& wait);
  // May be called while holding the read lock. That lock is released first, so another writer may get in between, and
  // anything read earlier is stale.
  Result LockToWrite(const Wait& wait);
  bool Unlock();
  bool IsReader() const { return range_ == Range::kReader; }
  bool IsWriter() const { return range_ == Range::kWriter; }
  // Whether someone else is taking a lock right now, or waits for one.
  bool IsGateBusy() const;

 private:
  enum class Range { kNone, kReader, kWriter };
  Result Try(std::uint64_t offset, std::uint64_t length);
  Result TakeGate(const Wait& wait);
  void FreeGate();

  HANDLE file_ = INVALID_HANDLE_VALUE;
  OpenFileTable::Entry* entry_ = nullptr;
  Range range_ = Range::kNone;
  std::uint64_t reader_byte_ = 0;
};

// Sleeps between two attempts to get a lock.
void PauseForLock(unsigned attempt);

}  // namespace core
