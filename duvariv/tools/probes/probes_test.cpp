/*
 * Tests the printed output of TraceRun and PingRun without a network. The helpers Trace and Ping
 * play the part of the caller: they ask for a probe, hand back a prepared answer, and collect the
 * text. The answers come from the real ReadEcho, so the matching of echoes is tested too.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "duvariv/tools/probes/ping_run.h"
#include "duvariv/tools/probes/trace_run.h"

namespace duvariv {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

// The reply carries the request itself as its data, so with IP_SUCCESS it is a true match.
ProbeResult Answer(IpStatus status, std::uint32_t responder, std::uint32_t round_trip = 7) {
  const std::string request = MakeEchoRequest(1, 2, 3);
  return ReadEcho({status, responder, round_trip, request}, request);
}
// By default the status is a timeout and the responder is 0, which is how an unanswered probe
// looks.
const ProbeResult kSilence;

// The last answer is repeated for as long as the trace goes on.
std::string Trace(const std::vector<ProbeResult>& answers) {
  LineStore lines;
  TraceRun run("far", 9, lines);
  for (std::size_t i = 0; const std::optional<Probe> probe = run.NextProbe(); ++i) {
    // Three probes go to each hop, so probes 0 to 2 have a time to live of 1, and probe 3 has 2.
    EXPECT_EQ(probe->time_to_live, i / 3 + 1);
    const ProbeResult& answer = answers[std::min(i, answers.size() - 1)];
    run.TakeResult(answer, answer.responder == 1 ? "gate" : "");
  }
  std::string printed = lines.GetText();
  std::erase(printed, '\r');
  return printed;
}

TEST(TraceRun, ListsEachResponderOfEachHop) {
  EXPECT_EQ(
      Trace({Answer(IP_TTL_EXPIRED_TRANSIT, 1), kSilence, Answer(IP_TTL_EXPIRED_TRANSIT, 2), Answer(IP_SUCCESS, 9)}),
      " Traceroute to: far\n    IP address: 0.0.0.9\n\n"
      "  1: 0.0.0.1            gate\n      (    7 ms) !  (No reply) * \n"
      "  +: 0.0.0.2\n      (    7 ms) ! \n"
      "  2: 0.0.0.9\n      (    7 ms) !E (    7 ms) !E (    7 ms) !E\n"
      " Stopped: destination reached\n");
}

TEST(TraceRun, SaysTrulyWhyItStopped) {
  EXPECT_THAT(Trace({Answer(IP_DEST_HOST_UNREACHABLE, 1)}), EndsWith("!H\n Stopped: Unreachable host address\n"));
  EXPECT_THAT(Trace({Answer(IP_DEST_NET_UNREACHABLE, 1), kSilence}), EndsWith("Unreachable network address\n"));
  // With no responder and a status other than a timeout, sending itself has failed, and the trace
  // ends after one probe.
  EXPECT_THAT(Trace({Answer(IP_DEST_NET_UNREACHABLE, 0)}), EndsWith("1: \n Stopped: Destination net unreachable\n"));
  EXPECT_THAT(Trace({kSilence}), EndsWith("64:  (No reply) *  (No reply) *  (No reply) * \n"
                                          " Stopped: maximum trace distance\n"));
}

std::string Ping(const std::vector<ProbeResult>& answers) {
  PingRun run;
  std::string printed;
  for (const ProbeResult& answer : answers) {
    EXPECT_TRUE(run.NextProbe());
    EXPECT_FALSE(run.NextProbe());
    printed += run.TakeResult(answer);
  }
  EXPECT_TRUE(run.IsFinished());
  return printed;
}

TEST(PingRun, CountsOnlyItsOwnEchoes) {
  // Sequence 5 comes back for request 6, so the reply is a success but no match. That leaves the
  // trips 10 and 21, whose average 31 / 2 is cut to 15.
  const ProbeResult stray = ReadEcho({IP_SUCCESS, 9, 1, MakeEchoRequest(1, 5, 0)}, MakeEchoRequest(1, 6, 0));
  const std::string printed =
      Ping({Answer(IP_SUCCESS, 9, 10), stray, Answer(IP_SUCCESS, 9, 21), Answer(IP_TTL_EXPIRED_TRANSIT, 1), kSilence});
  EXPECT_THAT(printed, HasSubstr("From 0.0.0.9 : OK : trip time = 10 ms\nFrom 0.0.0.9 : Packet from another set"));
  EXPECT_THAT(printed, EndsWith("Packet receive error : No reply\n\nPING statistics\n"
                                "5 packets transmitted, 2 packets received, 60% packet loss\n"
                                "round-trip (ms) min/avg/max = 10/15/21\n"));
  EXPECT_THAT(Ping(std::vector(5, kSilence)), EndsWith("0 packets received, 100% packet loss\n"));
}

}  // namespace
}  // namespace duvariv
