// What WaitForSingleObject and its sister wait for, for the sources of this folder.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>

#include "platform/base/handle.h"
#include "platform/base/sync.h"

class Waitable : public SystemObject {
 public:
  using Clock = std::chrono::steady_clock;

  // Takes what the object gives: WAIT_OBJECT_0 or WAIT_ABANDONED; WAIT_TIMEOUT when it has nothing now.
  virtual DWORD Take() = 0;
  virtual void GiveBack() = 0;
  // Like Take, but waits until the deadline.
  virtual DWORD TakeBefore(Clock::time_point deadline) = 0;
  // Whether another program, or the end of a thread, can set it without AnnounceChange.
  virtual bool ChangesUnseen() const = 0;
};

// Wakes the threads that wait for several objects.
void AnnounceChange();

// One number in memory that is 0 while there is nothing to take.
class CountedWaitable : public Waitable {
 public:
  DWORD Take() override;
  DWORD TakeBefore(Clock::time_point deadline) override;

 protected:
  using Word = std::atomic<std::uint32_t>;
  virtual Word& count() = 0;
  virtual bool stays_set() const { return false; }
  void Wake(int threads);
};
