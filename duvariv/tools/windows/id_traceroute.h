// Lists the routers on the way to a machine.
#pragma once

#include <optional>

#include "core/app/tick_timer.h"
#include "duvariv/tools/probes/trace_run.h"
#include "duvariv/tools/windows/probe_document.h"

namespace duvariv {

// Traces a route step by step, keeping the run's state and the current name lookup with its time
// limit between the steps.
class IdTraceroute : public ProbeDocument {
 public:
  ~IdTraceroute() override;
  Tool tool() const override { return Tool::kTraceroute; }

 private:
  void OnSessionReady() override;
  void OnSessionClosed() override { lines().MarkEndOfSession(); }
  void OnProbeResult(const ProbeResult& result) override;
  void GoOn(const ProbeResult& result, std::string_view name);
  void SendNext();

  std::optional<TraceRun> run_;
  // Zero while no lookup is running; GoOn() clears it, and the destructor cancels whatever is
  // left.
  unsigned lookup_ = 0;
  TickTimer lookup_limit_;
};

}  // namespace duvariv
