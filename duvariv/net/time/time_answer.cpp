/*
 * Turns a time server's answer into a time and judges the local clock by it. DecodeTimeAnswer
 * makes the time, and CheckClock goes through a row of early returns: a wild difference, a slow
 * answer, a mere comparison, a correction. Nothing is logged or shown here, as the verdict carries
 * the texts to its caller.
 */
#include "duvariv/net/time/time_answer.h"

#include <algorithm>
#include <cstdlib>

#include "core/base/format.h"
#include "duvariv/net/time/strings.h"
#include "platform/base/resources.h"

namespace duvariv {

using namespace core;

namespace {

// From 1900 to 1970 there are 25567 days of 86400 seconds.
constexpr std::uint32_t kSecondsFrom1900 = 2208988800;
constexpr std::int64_t kWildlyWrong = 4800, kMuchWrong = 600;  // seconds
constexpr std::uint32_t kLongestRoundTrip = 3000;              // milliseconds

std::string FormatWithZone(TimeValue time) {
  return time.Format("%8, %3!lu! %9 %1!04lu! %4!02lu!:%5!02lu!:%6!02lu! %10");
}

// A positive difference means that the local clock is ahead of the server.
std::string DescribeError(std::int64_t fast_by) {
  if (fast_by == 0) return LoadString(text::kClockIsCorrect);
  return FormatRes(fast_by > 0 ? text::kClockIsFast : text::kClockIsSlow, std::abs(fast_by));
}

}  // namespace

// The count wraps in 2036, and the subtraction with it.
std::optional<TimeValue> DecodeTimeAnswer(std::string_view datagram) {
  if (datagram.size() != sizeof(std::uint32_t)) return std::nullopt;
  std::uint32_t seconds = 0;
  // The highest byte comes first. Reading the bytes as unsigned keeps one such as 0x83 from being
  // extended with sign bits.
  for (unsigned char byte : datagram) seconds = seconds << 8 | byte;
  return TimeValue(seconds - kSecondsFrom1900);
}

TimeVerdict CheckClock(ClockZone& clock, TimeValue server, std::uint32_t round_trip_ms, bool set_clock) {
  const TimeValue now = clock.Now();
  const std::int64_t fast_by = now.Difference(server);
  // 4800 seconds still pass, 4801 don't. The verdict is final and the clock stays untouched.
  if (std::abs(fast_by) > kWildlyWrong) {
    return {.log = {FormatRes(text::kTimeOfClock, FormatWithZone(now)),
                    FormatRes(text::kTimeOfServer, FormatWithZone(server))},
            .alert = text::kClockIsWild};
  }
  clock.SetReference();
  // No log and no alert: the caller just goes on asking. Exactly 3000 milliseconds still count.
  if (round_trip_ms > kLongestRoundTrip) return {.is_final = false};
  if (!set_clock) return {.log = {DescribeError(fast_by)}};

  const TimeValue wanted = std::clamp(now, server - round_trip_ms / 1000, server);
  if (wanted == now) return {.log = {LoadString(text::kClockWasCorrect)}};
  if (!clock.SetClock(wanted)) return {.log = {DescribeError(fast_by), LoadString(text::kClockRefused)}};
  const std::int64_t moved = now.Difference(wanted);
  return {.log = {FormatRes(moved > 0 ? text::kClockWasFast : text::kClockWasSlow, std::abs(moved))},
          .alert = std::abs(fast_by) > kMuchWrong ? text::kClockCorrectedMuch : 0};
}

}  // namespace duvariv
