/*
 * Checks the order in which idle tasks run, the pause between rounds, and tasks that go away while
 * due or running.
 */
#include "core/app/idle_task.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>

namespace core {
namespace {

TEST(IdleTasks, RunInRoundsWhileOneWantsMore) {
  std::string runs;
  int more = 1;
  IdleTask a([&](DWORD) { return runs += 'a', more-- > 0; });
  std::optional<IdleTask> b;
  b.emplace([&](DWORD idle) { return runs += 'b', idle > 500; });
  for (int i = 0; i < 6; ++i) runs += RunIdleTasks(100) ? "" : ".";
  // In the first round a asks for more, in the second nobody does, so the fifth call returns false
  // and the sixth runs a.
  EXPECT_EQ(runs, "abab.a");  // after the pause a new cycle begins
  b.reset();                  // it was next
  while (RunIdleTasks(100)) {
  }
  EXPECT_EQ(runs, "abab.a");
}

TEST(IdleTasks, MayEndThemselves) {
  int runs = 0;
  std::optional<IdleTask> once, other;
  once.emplace([&](DWORD) {
    ++runs;
    // Moves next back from 1 to 0, so `other` is not skipped. The true returned afterwards goes to
    // an entry no longer in the list.
    once.reset();
    return true;
  });
  other.emplace([&](DWORD) { return ++runs, false; });
  EXPECT_TRUE(RunIdleTasks(0));
  EXPECT_TRUE(RunIdleTasks(0));
  EXPECT_FALSE(RunIdleTasks(0));
  EXPECT_EQ(runs, 2);
  other.reset();
  EXPECT_FALSE(RunIdleTasks(0));
}

}  // namespace
}  // namespace core
