#include "core/base/memory.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"

namespace core {
namespace {

TEST(Memory, ComparesWithTheThreshold) {
  EXPECT_GT(TotalMemory(), 100'000'000u);
  EXPECT_GT(MemoryHeadroom(), 0u);
  EXPECT_EQ(MemoryShortage(), 0);
  SetMemoryThreshold(AvailableMemory() * 4);
  EXPECT_EQ(MemoryHeadroom(), 0u);
  EXPECT_NEAR(MemoryShortage(), 75, 5);
  SetMemoryThreshold(2 * 1024 * 1024);
}

TEST(StartupResources, LeaveTheChoiceToTheUser) {
  ScriptedPrompts prompts;
  EXPECT_TRUE(CheckStartupResources(3 * 1024 * 1024, 25));
  EXPECT_TRUE(prompts.shown.empty());
  prompts.answers = {kNo, kYes};
  EXPECT_TRUE(CheckStartupResources(~std::uint64_t{0}, 25));
  EXPECT_FALSE(CheckStartupResources(~std::uint64_t{0}, 25));
  EXPECT_FALSE(CheckStartupResources(0, 4'000'000'000));
  EXPECT_EQ(prompts.shown.back().lines[0], "Insufficient file handles available.");
}

}  // namespace
}  // namespace core
