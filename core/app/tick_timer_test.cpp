/*
 * Passes made-up tick counts to RunTickTimers, so that periods of many seconds go by without
 * waiting.
 */
#include "core/app/tick_timer.h"

#include <gtest/gtest.h>

#include <optional>

namespace core {
namespace {

TEST(TickTimers, RunOncePerPeriod) {
  int quick = 0, slow = 0;
  TickTimer a, b;
  a.Start(0, [&] { ++quick; });
  b.Start(10, [&] { ++slow; });
  DWORD start = GetTickCount();
  // These are 50 calls. A step of 600 exceeds the 500 ms of period 0 each time, while slow runs at
  // 10200 and 20400.
  for (DWORD now = 600; now <= 30000; now += 600) RunTickTimers(start + now);
  EXPECT_EQ(quick, 50);
  EXPECT_EQ(slow, 2);
  b.Restart(60);
  RunTickTimers(GetTickCount() + 59000);
  EXPECT_EQ(slow, 2);
}

TEST(TickTimers, MayDoAnythingToEachOther) {
  int runs = 0;
  std::optional<TickTimer> a(std::in_place), b(std::in_place);
  a->Start(0, [&] {
    ++runs;
    // Here a is still running and is skipped, while b adds its 10. Both are gone afterwards, so
    // runs stays 11.
    RunTickTimers(GetTickCount() + 5000);  // a dialog of its own that runs meanwhile
    b.reset();
    a.reset();
  });
  b->Start(1, [&] { runs += 10; });
  RunTickTimers(GetTickCount() + 1100);
  RunTickTimers(GetTickCount() + 9000);
  EXPECT_EQ(runs, 11);
}

}  // namespace
}  // namespace core
