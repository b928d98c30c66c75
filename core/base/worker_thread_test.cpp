/*
 * Checks when a worker thread calls its Run, using a subclass that counts the calls in an atomic.
 * The tests wait on that counter for calls that must come, and sleep briefly to see that no more
 * follow.
 */
#include "core/base/worker_thread.h"

#include <gtest/gtest.h>

#include <atomic>

#include "platform/base/clock.h"

namespace core {
namespace {

class Counter : public WorkerThread {
 public:
  ~Counter() override { Stop(); }
  void WaitFor(int runs) {
    for (int seen = runs_; seen < runs; seen = runs_) runs_.wait(seen);
  }
  int runs() const { return runs_; }
  std::atomic<int> again = 0;  // runs that leave their work pending
  std::atomic<int> last = -1;
  std::atomic<bool> stopped = false;

 private:
  void OnStop() override { stopped = true; }
  void Run() override {
    if (again > 0)
      --again;
    else
      ClearPending();
    // With `last` at -1 this is never true, as the count starts at 1.
    if (++runs_ == last) Finish();
    runs_.notify_all();
  }
  std::atomic<int> runs_ = 0;
};

TEST(WorkerThread, WorksWhenWokenAndWhenItsTimeIsOver) {
  Counter counter;
  Sleep(20);
  EXPECT_EQ(counter.runs(), 0);
  counter.again = 2;  // these two don't wait
  counter.Wake();
  // Two runs leave their work pending and the third clears it, 2 + 1 = 3, with no wait time set.
  counter.WaitFor(3);
  Sleep(20);
  EXPECT_EQ(counter.runs(), 3);
  counter.SetWaitTime(1);
  counter.Wake();
  counter.WaitFor(10);
  EXPECT_FALSE(counter.stopped);
  counter.Stop();
  EXPECT_TRUE(counter.stopped);
  int runs = counter.runs();
  counter.Wake();
  Sleep(20);
  EXPECT_EQ(counter.runs(), runs);
}

TEST(WorkerThread, EndsItself) {
  Counter counter;
  counter.last = 2;
  counter.SetWaitTime(1);
  counter.Wake();
  counter.WaitFor(2);
  Sleep(10);
  EXPECT_EQ(counter.runs(), 2);
}

}  // namespace
}  // namespace core
