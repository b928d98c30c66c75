/*
 * Hands out the requests of one ping and turns each result into a line of text. NextProbe and
 * TakeResult must alternate, as is_waiting_ holds back the next request until the last is
 * answered. Only matching echoes add a round trip.
 */
#include "duvariv/tools/probes/ping_run.h"

#include <algorithm>
#include <numeric>

#include "core/base/format.h"
#include "duvariv/tools/probes/strings.h"
#include "platform/base/resources.h"
#include "platform/base/socket.h"

namespace duvariv {
namespace {

using core::FormatRes;

// Gives each run its own block of five numbers, so that a late echo from the run before is not
// taken for a new one. The bases go 5, 10 and so on to 30000, then 0.
int NextSequenceBase() {
  constexpr int kHighest = 30'000;
  static int base = 0;
  return base = base >= kHighest ? 0 : base + PingRun::kPackets;
}

}  // namespace

PingRun::PingRun() : sequence_base_(NextSequenceBase()) {}

std::optional<Probe> PingRun::NextProbe() {
  constexpr int kTimeToLive = 255, kTimeout = 5000;
  if (is_waiting_ || sent_ == kPackets) return std::nullopt;
  is_waiting_ = true;
  return Probe{static_cast<std::uint16_t>(sequence_base_ + sent_++), kTimeToLive, kTimeout};
}

std::string PingRun::TakeResult(const ProbeResult& result) {
  is_waiting_ = false;
  std::string line = result.responder
                         ? FormatRes(text::kPingFrom, DottedText(result.responder), LoadString(result.text))
                         : FormatRes(text::kReceiveError, IcmpStatusText(result.status));
  if (result.matches) {
    round_trips_.push_back(result.round_trip);
    line += FormatRes(text::kTripTime, result.round_trip);
  }
  return line + '\n' + (IsFinished() ? Statistics() : "");
}

// Called only after the last result, so sent_ is 5 and can divide. With 2 received, the loss is 3
// * 100 / 5 = 60%.
std::string PingRun::Statistics() const {
  constexpr int kPerCent = 100;
  const int received = static_cast<int>(round_trips_.size());
  const std::string counts = LoadString(text::kPingStatistics) +
                             FormatRes(text::kPacketCounts, sent_, received, (sent_ - received) * kPerCent / sent_);
  if (received == 0) return counts;
  const auto [least, most] = std::ranges::minmax(round_trips_);
  return counts +
         FormatRes(text::kRoundTrips, least, std::reduce(round_trips_.begin(), round_trips_.end()) / received, most);
}

}  // namespace duvariv
