// What ping and traceroute share. Only one of the two runs at a time.
#pragma once

#include <optional>
#include <string>

#include "duvariv/tools/probes/icmp_probe.h"
#include "duvariv/tools/windows/tool_doc.h"

namespace duvariv {

class ProbeDocument : public ToolDoc {
 public:
  void StartWithHost(const std::string& host) override;

 protected:
  void SendEcho(const Probe& probe);
  virtual void OnProbeResult(const ProbeResult& result) = 0;  // only while the session is open
  void Stop();

  const std::string& host() const { return host_; }
  // It posts work that is dropped once this run has stopped.
  Lifetime::Poster poster() const { return run_->poster(); }

 private:
  std::string host_;
  std::optional<IcmpProbe> engine_;
  std::optional<Lifetime> run_;
};

}  // namespace duvariv
