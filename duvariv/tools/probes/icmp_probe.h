// Sends the echo requests of ping and traceroute, one at a time, on a thread of its own.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <thread>

#include "platform/base/icmp.h"

namespace duvariv {

struct Probe {
  std::uint16_t sequence = 0;
  int time_to_live = 0;
  std::uint32_t timeout = 0;  // in milliseconds
};

struct ProbeResult {
  IpStatus status = IP_REQ_TIMED_OUT;
  std::uint32_t responder = 0;  // 0 when nobody answered
  std::uint32_t round_trip = 0;
  unsigned text = 0;     // It says what the answer was.
  bool matches = false;  // It is the echo of this very request.
};

// The request also travels as its own data, so that the echo can be checked.
std::string MakeEchoRequest(std::uint16_t identifier, std::uint16_t sequence, std::uint32_t time_stamp);
ProbeResult ReadEcho(const IcmpReply& reply, std::string_view request);
std::string IcmpStatusText(unsigned status);

class IcmpProbe {
 public:
  IcmpProbe(std::uint32_t target, std::uint16_t identifier) : target_(target), identifier_(identifier) {}
  ~IcmpProbe() { file_.Cancel(); }

  // `done` runs on the worker's thread, also when the probe is destroyed early. Send again only after it has run.
  void SendEcho(const Probe& probe, std::function<void(const ProbeResult&)> done);

 private:
  const std::uint32_t target_;
  const std::uint16_t identifier_;
  IcmpFile file_;
  std::jthread worker_;
};

}  // namespace duvariv
