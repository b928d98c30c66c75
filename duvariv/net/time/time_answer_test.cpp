/*
 * Checks the decoding and the verdicts without touching the system's clock. A TestClock behind a
 * ClockZone gives the seconds that the test has chosen, and accepts or refuses new ones. Each row
 * of the table puts it wrong by some seconds, calls CheckClock once and compares the log, the
 * alert and the error that is left.
 */
#include "duvariv/net/time/time_answer.h"

#include <gmock/gmock.h>

#include "duvariv/net/time/strings.h"

namespace duvariv {
namespace {

using namespace core;

// The ticks stand still and the offset is 0, so the results depend on the two fields alone.
struct TestClock : SystemClock {
  std::int64_t Seconds() override { return now; }
  bool SetSeconds(std::int64_t seconds) override {
    if (may_be_set) now = seconds;
    return may_be_set;
  }
  DWORD Ticks() override { return 0; }
  int Offset() override { return 0; }

  std::int64_t now = 0;
  bool may_be_set = true;
};

TEST(TimeAnswer, CountsFrom1900AndPast2036) {
  // These bytes are 2208988801, one more than the seconds from 1900 to 1970. Four zero bytes wrap
  // round to 2^32 - 2208988800 = 2085978496.
  EXPECT_EQ(DecodeTimeAnswer("\x83\xAA\x7E\x81"), TimeValue(1));
  EXPECT_EQ(DecodeTimeAnswer(std::string(4, '\0')), TimeValue(2085978496));
  EXPECT_FALSE(DecodeTimeAnswer("12345"));
}

TEST(TimeAnswer, MovesTheClockOnlyWhenThatIsWantedAndSafe) {
  constexpr std::uint32_t kServer = 900'000'000;
  struct Case {
    int fast_by;
    std::uint32_t round_trip;
    bool set_clock, may_be_set;
    int left;
    const char* log;
    unsigned alert = 0;
  };
  for (const Case& test : {
           Case{7, 10, false, true, 7, "is fast by 7 seconds"},
           {-700, 10, true, true, 0, "it was 700 seconds slow", text::kClockCorrectedMuch},
           {-700, 10, true, false, -700, "slow by 700 seconds\nTIME: the system did not allow"},
           {-2, 2500, true, true, -2, "is correct"},
           {50, 3500, true, true, 50, ""},
           {4801, 10, true, true, 4801, "but time server time", text::kClockIsWild},
       }) {
    TestClock system;
    system.now = std::int64_t{kServer} + test.fast_by;
    system.may_be_set = test.may_be_set;
    ClockZone clock(system);
    const TimeVerdict verdict = CheckClock(clock, TimeValue(kServer), test.round_trip, test.set_clock);
    std::string log;
    for (const std::string& line : verdict.log) log += line;
    EXPECT_THAT(log, testing::HasSubstr(test.log));
    // In these rows a verdict is final exactly when it logs something. Only the answer that took
    // 3500 milliseconds does neither.
    EXPECT_EQ(verdict.is_final, !log.empty()) << test.log;
    EXPECT_EQ(verdict.alert, test.alert) << test.log;
    EXPECT_EQ(system.now - kServer, test.left) << test.log;
  }
}

}  // namespace
}  // namespace duvariv
