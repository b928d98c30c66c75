#include "core/base/clock.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

namespace core {
namespace {

TimeValue At(int year, int month, int day, int hour = 0, int minute = 0) {
  return TimeValue::FromFields(year, month, day, hour, minute, 0);
}

TEST(ZoneRules, KnowTheOddYear1995) {
  EXPECT_EQ(NextZoneChange(At(1994, 7, 1), ZoneRule::kUk, 0), ZoneChange{});
  EXPECT_EQ(NextZoneChange(At(1995, 9, 30), ZoneRule::kUk, 0), (ZoneChange{At(1995, 10, 22, 1), -3600}));
  EXPECT_EQ(NextZoneChange(At(1995, 9, 30), ZoneRule::kEu, 0), (ZoneChange{At(1996, 3, 31, 1), 3600}));
  EXPECT_EQ(NextZoneChange(At(2000, 1, 1), ZoneRule::kNone, 0), ZoneChange{});
}

struct FakeClock : SystemClock {
  std::int64_t now = 0;
  DWORD ticks = 0xFFFFFF00;  // about to wrap
  int offset = 0;
  bool refuses = false;
  std::int64_t Seconds() override { return now; }
  bool SetSeconds(std::int64_t seconds) override { return refuses ? false : (now = seconds, true); }
  DWORD Ticks() override { return ticks; }
  int Offset() override { return offset; }
};

// Against the system's own tables, around every change and in the midst of each season.
TEST(ZoneRules, AgreeWithTheTimeZoneDatabase) {
  const char* former = std::getenv("TZ");
  std::string saved = former ? former : "";
  for (const auto& [zone, rule, standard] : {
           std::tuple{"Europe/London", ZoneRule::kUk, 0},
           std::tuple{"Europe/Berlin", ZoneRule::kEu, 3600},
           std::tuple{"America/New_York", ZoneRule::kUsa, -5 * 3600},
           std::tuple{"America/Los_Angeles", ZoneRule::kUsa, -8 * 3600},
       }) {
    setenv("TZ", zone, 1);
    tzset();
    FakeClock system;
    ClockZone clock(system);
    clock.SetZoneRule(standard, rule);
    TimeValue end = At(2037, 1, 1);
    for (TimeValue time = At(1996, 1, 1); time < end;) {
      TimeValue change = clock.NextChange(time).time;
      for (TimeValue moment : {time, change - 1, change}) {
        std::time_t seconds = moment.Seconds();
        std::tm local{};
        localtime_r(&seconds, &local);
        ASSERT_EQ(clock.OffsetAt(moment), local.tm_gmtoff) << zone << " " << moment.FormatRfc822(0);
      }
      time = change;
    }
  }
  former ? setenv("TZ", saved.c_str(), 1) : unsetenv("TZ");
  tzset();
}

TEST(ClockZone, RoundsTheSystemsOffsetToHalfHours) {
  FakeClock system;
  system.offset = 5 * 3600 + 29 * 60;
  EXPECT_EQ(ClockZone(system).ZoneOffset(), 19800);
  system.offset = -900;
  EXPECT_EQ(ClockZone(system).ZoneOffset(), -1800);
}

TEST(ClockZone, ChangesWithTheSeasonsWhileItRuns) {
  FakeClock system;
  system.now = At(1998, 3, 29, 0, 59).Seconds();
  ClockZone clock(system);
  clock.SetZoneRule(0, ZoneRule::kUk);
  EXPECT_EQ(clock.ZoneOffset(), 0);
  system.now += 60;
  EXPECT_EQ(clock.ZoneOffset(), 3600);
  system.now = At(1998, 10, 25, 1).Seconds();
  EXPECT_EQ(clock.ZoneOffset(), 0);
}

TEST(ClockZone, FollowsOneChangeOfItsOwn) {
  FakeClock system;
  system.now = At(1998, 6, 1).Seconds();
  ClockZone clock(system);
  clock.SetZoneRule(7200, ZoneRule::kOther, {At(1998, 9, 1), -3600});
  EXPECT_EQ(clock.ZoneOffset(), 10800);
  EXPECT_EQ(clock.OffsetAt(At(1998, 9, 1)), 7200);
  clock.SetZoneRule(7200, ZoneRule::kOther, {At(1998, 5, 1), 3600});
  EXPECT_EQ(clock.ZoneOffset(), 7200);
}

TEST(ClockZone, KnowsWhetherSomeoneElseSetTheClock) {
  FakeClock system;
  system.now = 1'000'000;
  ClockZone clock(system);
  EXPECT_FALSE(clock.IsClockChecked());
  clock.SetReference();
  EXPECT_EQ(clock.SetClock(TimeValue(999'000)), -1000);
  system.now += 3600;
  system.ticks += 3'600'000;
  EXPECT_TRUE(clock.IsClockChecked());
  system.now += 60;
  EXPECT_FALSE(clock.IsClockChecked());
  EXPECT_FALSE(clock.IsClockChecked());
  system.refuses = true;
  EXPECT_EQ(clock.SetClock(TimeValue(5)), std::nullopt);
}

}  // namespace
}  // namespace core
