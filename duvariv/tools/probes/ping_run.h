// The five requests of a ping, and what is printed about them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "duvariv/tools/probes/icmp_probe.h"

namespace duvariv {

class PingRun {
 public:
  static constexpr int kPackets = 5;

  PingRun();

  // Returns nothing while a request is out, and after the last one.
  std::optional<Probe> NextProbe();
  // Returns the line about it, and after the last one the statistics too.
  std::string TakeResult(const ProbeResult& result);
  bool IsFinished() const { return sent_ == kPackets && !is_waiting_; }

 private:
  std::string Statistics() const;

  const int sequence_base_;
  int sent_ = 0;
  bool is_waiting_ = false;
  std::vector<std::uint32_t> round_trips_;
};

}  // namespace duvariv
