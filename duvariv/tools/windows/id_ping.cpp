/*
 * Sends the first echo at once and more on the timer's ticks, and adds the answers to the form
 * until the run is finished.
 */
#include "duvariv/tools/windows/id_ping.h"

#include "duvariv/tools/windows/strings.h"
#include "platform/base/resources.h"

namespace duvariv {

void IdPing::OnSessionReady() {
  run_.emplace();
  pace_.Start(1, [this] { SendNext(); });
  SendNext();
}

void IdPing::SendNext() {
  if (!IsActive()) return;
  if (const std::optional<Probe> probe = run_->NextProbe()) SendEcho(*probe);
}

void IdPing::OnProbeResult(const ProbeResult& result) {
  form()->AppendText(run_->TakeResult(result));
  if (run_->IsFinished()) Stop();
}

void IdPing::CloseRequest() {
  if (!IsActive()) return ProbeDocument::CloseRequest();
  // Stopping first makes answers already posted drop out, so none follows the notice.
  Stop();
  form()->AppendText(LoadString(text::kPingCancelled));
}

}  // namespace duvariv
