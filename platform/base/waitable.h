// The objects that WaitForSingleObject and WaitForMultipleObjects wait for. Internal to platform/base.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>

#include "platform/base/handle.h"
#include "platform/base/sync.h"

class Waitable : public SystemObject {
 public:
  using Clock = std::chrono::steady_clock;

  // Acquires the object without waiting. Returns WAIT_OBJECT_0 or WAIT_ABANDONED, or WAIT_TIMEOUT if it is not
  // signalled.
  virtual DWORD Take() = 0;
  virtual void GiveBack() = 0;
  // Like Take, but waits until the deadline.
  virtual DWORD TakeBefore(Clock::time_point deadline) = 0;
  // Whether another program, or the end of a thread, can set it without AnnounceChange.
  virtual bool ChangesUnseen() const = 0;
};

// Wakes the threads that wait for several objects.
void AnnounceChange();

// An object whose state is one counter, which is 0 while it is not signalled.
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
