/*
 * Readers and writers take turns by locking bytes of the file: both pass the gate first, then take
 * one byte or the whole range, and free the gate again whether or not that worked. What is held is
 * kept in range_, which tells Unlock what to free. Each step is also noted in the open file table,
 * and the caller's wait function decides how long a busy lock is tried.
 */
#include "core/records/file_locks.h"

#include <random>

#include "platform/base/clock.h"

namespace core {
namespace {

constexpr std::uint64_t kGate = 0xFFFF0000;
constexpr std::uint64_t kRange = 0xFFFF0001, kRangeLength = 0xFFFF;

std::uint64_t RandomReaderByte() {
  thread_local std::minstd_rand random{std::random_device{}()};
  // The lowest bit is set, so the result is never the gate itself: 6 becomes 7 and gives
  // 0xFFFF0007.
  return kGate + ((random() & 0x7FFF) | 1);
}

}  // namespace

void PauseForLock(unsigned attempt) { Sleep(attempt < 4 ? 0 : 1); }

void FileLocks::Attach(HANDLE file, OpenFileTable::Entry* entry) {
  file_ = file;
  entry_ = entry;
  range_ = Range::kNone;
}

FileLocks::Result FileLocks::Try(std::uint64_t offset, std::uint64_t length) {
  if (LockFile(file_, offset, length)) return Result::kLocked;
  return GetLastError() == ERROR_LOCK_VIOLATION ? Result::kBusy : Result::kFailed;
}

FileLocks::Result FileLocks::TakeGate(const Wait& wait) {
  OpenFileTable& table = GetOpenFileTable();
  table.SetGate(entry_, OpenFileTable::kWaitingForGate);
  Result result = Try(kGate, 1);
  while (result == Result::kBusy && wait()) result = Try(kGate, 1);
  table.SetGate(entry_, result == Result::kLocked ? OpenFileTable::kGateHeld : OpenFileTable::kNoGate);
  return result;
}

void FileLocks::FreeGate() {
  UnlockFile(file_, kGate, 1);
  GetOpenFileTable().SetGate(entry_, OpenFileTable::kNoGate);
}

FileLocks::Result FileLocks::LockToRead(const Wait& wait) {
  OpenFileTable& table = GetOpenFileTable();
  if (range_ != Range::kNone) table.Note(entry_, OpenFileTable::kReadTwice);
  if (Result gate = TakeGate(wait); gate != Result::kLocked) return gate;
  table.SetRange(entry_, OpenFileTable::kSeekingReader);
  Result result = Result::kBusy;
  bool refused = false;
  do {
    // One byte may be another reader's; two in a row mean a writer.
    if (refused && !wait()) break;
    reader_byte_ = RandomReaderByte();
    result = Try(reader_byte_, 1);
    // Only the first round tries a second byte at once. Later rounds try one byte after each wait.
    if (result == Result::kBusy && !refused) {
      reader_byte_ = RandomReaderByte();
      result = Try(reader_byte_, 1);
    }
    refused = true;
  } while (result == Result::kBusy);
  if (result == Result::kLocked) range_ = Range::kReader;
  table.SetRange(entry_, IsReader() ? OpenFileTable::kReaderHeld : OpenFileTable::kNothingHeld);
  FreeGate();
  return result;
}

FileLocks::Result FileLocks::LockToWrite(const Wait& wait) {
  OpenFileTable& table = GetOpenFileTable();
  if (IsWriter()) table.Note(entry_, OpenFileTable::kWroteTwice);
  // A single attempt, made while a read lock may still be held. If the gate is busy, its holder
  // may be a writer waiting for our byte, so that byte must be freed before we wait. The read lock
  // is gone even if this call fails.
  Result gate = TakeGate([] { return false; });
  if (IsReader()) {
    // Two readers that both want to write would wait for each other's byte for ever.
    table.Note(entry_, OpenFileTable::kUpgraded);
    Unlock();
  }
  if (gate == Result::kBusy) gate = TakeGate(wait);
  if (gate != Result::kLocked) return gate;
  table.SetRange(entry_, OpenFileTable::kSeekingWriter);
  Result result = Try(kRange, kRangeLength);
  while (result == Result::kBusy && wait()) result = Try(kRange, kRangeLength);
  if (result == Result::kLocked) range_ = Range::kWriter;
  table.SetRange(entry_, IsWriter() ? OpenFileTable::kWriterHeld : OpenFileTable::kNothingHeld);
  FreeGate();
  return result;
}

bool FileLocks::Unlock() {
  if (range_ == Range::kNone) return true;
  bool done = IsWriter() ? UnlockFile(file_, kRange, kRangeLength) : UnlockFile(file_, reader_byte_, 1);
  // Counts as free even if the system call failed.
  range_ = Range::kNone;
  GetOpenFileTable().SetRange(entry_, OpenFileTable::kNothingHeld);
  return done;
}

bool FileLocks::IsGateBusy() const { return IsRangeLocked(file_, kGate, 1); }

}  // namespace core
