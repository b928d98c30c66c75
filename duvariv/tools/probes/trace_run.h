// The course of a traceroute: three probes for each hop, and what is printed about them.
//
//   while (std::optional<Probe> probe = run.NextProbe()) {
//     ProbeResult result = ...;
//     run.TakeResult(result, run.NeedsName(result) ? NameOf(result.responder) : "");
//   }
#pragma once

#include <optional>
#include <string>

#include "duvariv/shell/text/line_store.h"
#include "duvariv/tools/probes/icmp_probe.h"

namespace duvariv {

class TraceRun {
 public:
  TraceRun(std::string_view host, std::uint32_t address, LineStore& output);

  // Returns nothing when the trace has stopped, and has said why.
  std::optional<Probe> NextProbe();
  bool NeedsName(const ProbeResult& result) const { return result.responder && result.responder != hop_.responder; }
  void TakeResult(const ProbeResult& result, std::string_view name);

 private:
  struct Hop {
    int probes = 0;
    std::uint32_t responder = 0;  // the last one
    bool is_destination = false, leads_on = false;
    unsigned refusal = 0;  // the text of an answer that says there is no way
  };

  std::string StopText() const;
  std::string_view Annotate(const ProbeResult& result);

  LineStore& output_;
  int distance_ = 0;
  Hop hop_;
  std::uint8_t probe_number_ = 0;
  std::optional<IpStatus> failure_;  // of sending
};

}  // namespace duvariv
