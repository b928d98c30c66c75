/*
 * Decides after each probe whether a traceroute goes on, and prints its course into a LineStore.
 * TakeResult records in hop_ what the answers of the current hop mean, and NextProbe reads this
 * through StopText before it sends more. hop_ is cleared for each new distance.
 */
#include "duvariv/tools/probes/trace_run.h"

#include "core/base/format.h"
#include "duvariv/tools/probes/strings.h"
#include "platform/base/resources.h"
#include "platform/base/socket.h"

namespace duvariv {
namespace {

using core::FormatRes;
using core::FormatStr;

constexpr int kProbesPerHop = 3, kMostHops = 64, kTimeout = 6000;

}  // namespace

TraceRun::TraceRun(std::string_view host, std::uint32_t address, LineStore& output) : output_(output) {
  output_.PutText(FormatRes(text::kTracerouteTo, host) + FormatRes(text::kTargetAddress, DottedText(address)));
}

// A failure to send stops the trace at once, while the other reasons wait for all three probes of
// the hop. Reaching the destination outranks a refusal, and a refusal counts only if no other
// answer of the hop leads on.
std::string TraceRun::StopText() const {
  if (failure_ == IP_NO_RESOURCES) return LoadString(text::kUnexpectedTraceError);
  if (failure_) return FormatRes(text::kTraceStopped, IcmpStatusText(*failure_));
  if (hop_.probes < kProbesPerHop) return {};
  if (hop_.is_destination) return LoadString(text::kDestinationReached);
  if (hop_.refusal && !hop_.leads_on) return FormatRes(text::kTraceStopped, LoadString(hop_.refusal));
  return distance_ == kMostHops ? LoadString(text::kMaximumDistance) : "";
}

std::optional<Probe> TraceRun::NextProbe() {
  if (const std::string stop = StopText(); !stop.empty()) {
    output_.PutText(stop);
    return std::nullopt;
  }
  if (distance_ == 0 || hop_.probes == kProbesPerHop) {
    hop_ = {};
    output_.PutText(FormatStr("\n %1!2ld!: ", ++distance_));
  }
  ++hop_.probes;
  // The number is a single byte, which is enough: 64 hops of 3 probes make 192.
  return Probe{++probe_number_, distance_, kTimeout};
}

void TraceRun::TakeResult(const ProbeResult& result, std::string_view name) {
  // A timeout must be caught first, or the next test would take plain silence for a failure to
  // send.
  if (!result.responder && result.status == IP_REQ_TIMED_OUT) return output_.PutText(LoadString(text::kNoReplyMark));
  if (!result.responder) {
    failure_ = result.status;
    return;
  }
  if (NeedsName(result)) {
    hop_.responder = result.responder;
    const std::string address = DottedText(result.responder);
    output_.PutText((hop_.probes > 1 ? "\n  +: " : "") +
                    (name.empty() ? address : FormatStr("%1!-18s! %2", address, name)) + "\n     ");
  }
  output_.PutText(FormatStr(" (%1!5lu! ms)%2", result.round_trip, Annotate(result)));
}

std::string_view TraceRun::Annotate(const ProbeResult& result) {
  enum Meaning { kArrived, kRefused, kOnTheWay };
  struct Mark {
    IpStatus status;
    std::string_view text;
    Meaning meaning;
  };
  constexpr Mark kMarks[] = {
      {IP_SUCCESS, " !E", kArrived},
      {IP_DEST_NET_UNREACHABLE, " !N", kRefused},
      {IP_DEST_HOST_UNREACHABLE, " !H", kRefused},
      {IP_DEST_PROT_UNREACHABLE, " !P", kArrived},
      {IP_DEST_PORT_UNREACHABLE, " ! ", kArrived},
      {IP_PACKET_TOO_BIG, " !F", kRefused},
      {IP_BAD_ROUTE, " !S", kRefused},
      {IP_SOURCE_QUENCH, " !Q", kOnTheWay},
      {IP_TTL_EXPIRED_TRANSIT, " ! ", kOnTheWay},
      {IP_TTL_EXPIRED_REASSEM, " ! ", kOnTheWay},
  };
  // This mark stays for an unknown status, and for a success that does not match, so a stray echo
  // cannot pass for the destination.
  Mark mark{result.status, "???", kOnTheWay};
  for (const Mark& known : kMarks)
    if (known.status == result.status && (result.matches || known.status != IP_SUCCESS)) mark = known;
  hop_.is_destination |= mark.meaning == kArrived;
  hop_.leads_on |= mark.meaning == kOnTheWay;
  if (mark.meaning == kRefused) hop_.refusal = result.text;
  return mark.text;
}

}  // namespace duvariv
