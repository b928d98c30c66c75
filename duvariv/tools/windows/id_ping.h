// Sends five echo requests, one a second. The form stays, and shows the answers.
#pragma once

#include <optional>

#include "core/app/tick_timer.h"
#include "duvariv/tools/probes/ping_run.h"
#include "duvariv/tools/windows/probe_document.h"

namespace duvariv {

class IdPing : public ProbeDocument {
 public:
  Tool tool() const override { return Tool::kPing; }
  void CloseRequest() override;  // While a ping runs, only that ends.

 private:
  void OnSessionReady() override;
  void OnSessionClosed() override { pace_.Stop(); }
  void OnProbeResult(const ProbeResult& result) override;
  void SendNext();

  std::optional<PingRun> run_;
  TickTimer pace_;
};

}  // namespace duvariv
