/*
 * Runs one background thread that gives up kept file locks for all open indexed files. The first
 * file to open creates it and the last to close ends it. A request wakes it; it then looks every
 * 20 ms until a pass has released everything and no new request came meanwhile.
 */
#include "core/records/lock_releaser.h"

#include <memory>

#include "core/records/indexed_file.h"
#include "platform/base/clock.h"

namespace core {
namespace {

constexpr DWORD kLook = 20;  // milliseconds between two looks at the gates

struct Releasers {
  std::mutex lock;
  int files = 0;
  std::shared_ptr<LockReleaser> releaser;
};

Releasers& Shared() {
  static auto& releasers = *new Releasers;
  return releasers;
}

}  // namespace

LockedList<IndexedFile>& OpenIndexedFiles() {
  static auto& files = *new LockedList<IndexedFile>;
  return files;
}

void LockReleaser::Schedule(unsigned seconds) {
  std::lock_guard guard(lock());
  ++requests_;
  // Later requests only raise the count: the interval still runs from the first, so steady use
  // can't put the release off.
  if (started_) return;
  started_ = true;
  interval_ = seconds * 1000;
  reference_ = GetTickCount();
  SetWaitTime(kLook);
  Wake();
}

void LockReleaser::Run() {
  std::unique_lock guard(lock());
  bool due = GetTickCount() - reference_ >= interval_;
  unsigned requests = requests_;
  guard.unlock();  // whoever keeps a file lock calls Schedule
  bool all = IndexedFile::ReleaseAllKeptLocks(!due);
  guard.lock();
  if (due) reference_ = GetTickCount();
  // A request that came while the lock was open may concern a file already passed, so a changed
  // count keeps the looks going.
  if (all && requests == requests_) {
    started_ = false;
    SetWaitTime(kForever);
  }
  ClearPending();
}

void StartLockReleaser() {
  Releasers& shared = Shared();
  std::lock_guard guard(shared.lock);
  if (shared.files++ == 0) shared.releaser = std::make_shared<LockReleaser>();
}

void StopLockReleaserIfIdle() {
  Releasers& shared = Shared();
  // Declared before the guard, so destroyed after it: the thread is stopped when shared.lock is
  // free again.
  std::shared_ptr<LockReleaser> idle;
  std::lock_guard guard(shared.lock);
  if (--shared.files == 0) idle = std::move(shared.releaser);
}

void ScheduleLockReleaser(unsigned seconds) {
  Releasers& shared = Shared();
  std::lock_guard guard(shared.lock);
  if (shared.releaser) shared.releaser->Schedule(seconds);
}

}  // namespace core
