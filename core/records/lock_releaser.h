// The thread that releases the file locks which have ended but are kept for reuse: 2 seconds after the first was kept,
// or within 20 ms when another program waits for one. It runs while any indexed file is open.
#pragma once

#include "core/base/worker_thread.h"

namespace core {

class LockReleaser : public WorkerThread {
 public:
  LockReleaser() { SetName("[BTFILE]"); }
  ~LockReleaser() override { Stop(); }

  void Schedule(unsigned seconds);  // counts from the first lock that is kept

 private:
  void Run() override;

  bool started_ = false;
  unsigned requests_ = 0;
  DWORD interval_ = 0, reference_ = 0;  // milliseconds
};

class IndexedFile;
LockedList<IndexedFile>& OpenIndexedFiles();

void StartLockReleaser();       // Called for each file that enters the list.
void StopLockReleaserIfIdle();  // Called for each file that leaves it.
void ScheduleLockReleaser(unsigned seconds);

}  // namespace core
