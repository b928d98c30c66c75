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
    ClockZone clock([] { return 0; }, 0);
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
  EXPECT_EQ(ClockZone([] { return 0; }, 5 * 3600 + 29 * 60).ZoneOffset(), 19800);
  EXPECT_EQ(ClockZone([] { return 0; }, -900).ZoneOffset(), -1800);
}

TEST(ClockZone, ChangesWithTheSeasonsWhileItRuns) {
  std::int64_t now = At(1998, 3, 29, 0, 59).Seconds();
  ClockZone clock([&] { return now; }, 0);
  clock.SetZoneRule(0, ZoneRule::kUk);
  EXPECT_EQ(clock.ZoneOffset(), 0);
  now += 60;
  EXPECT_EQ(clock.ZoneOffset(), 3600);
  now = At(1998, 10, 25, 1).Seconds();
  EXPECT_EQ(clock.ZoneOffset(), 0);
}

TEST(ClockZone, FollowsOneChangeOfItsOwn) {
  std::int64_t now = At(1998, 6, 1).Seconds();
  ClockZone clock([&] { return now; }, 0);
  clock.SetZoneRule(7200, ZoneRule::kOther, {At(1998, 9, 1), -3600});
  EXPECT_EQ(clock.ZoneOffset(), 10800);
  EXPECT_EQ(clock.OffsetAt(At(1998, 9, 1)), 7200);
  clock.SetZoneRule(7200, ZoneRule::kOther, {At(1998, 5, 1), 3600});
  EXPECT_EQ(clock.ZoneOffset(), 7200);
}

}  // namespace
}  // namespace core
