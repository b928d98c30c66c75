/*
 * Starts a raw session for a probe, if ICMP is available and no probe document is active yet, and
 * passes echo results back to the derived class while the session is open.
 */
#include "duvariv/tools/windows/probe_document.h"

#include <algorithm>

#include "duvariv/tools/windows/strings.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {

void ProbeDocument::StartWithHost(const std::string& host) {
  const unsigned title = tool() == Tool::kPing ? text::kPing : text::kTraceroute;
  if (!IcmpFile::IsAvailable()) {
    AlertRequest request(text::kIcmpUnavailable);
    request.AppendId(text::kPingRightHint);
    AlertStopId(*frame(), title, request);
  } else if (std::ranges::any_of(All<ProbeDocument>(), &ProbeDocument::IsActive)) {
    AlertStopId(*frame(), title, AlertRequest(text::kNotSimultaneously));
  } else {
    host_ = host;
    engine_.reset();
    run_.emplace();
    Connect(host, {.host = host, .kind = SocketTarget::Kind::kRaw});
    SetTitle(host);
  }
}

void ProbeDocument::SendEcho(const Probe& probe) {
  // Made at the first echo, because the remote address is known only once the session is ready.
  if (!engine_) engine_.emplace(session()->remote_address().host, static_cast<std::uint16_t>(frame()->m_hWnd));
  engine_->SendEcho(probe, [this, post = poster()](const ProbeResult& result) {
    post([this, result] {
      if (IsActive()) OnProbeResult(result);
    });
  });
}

void ProbeDocument::Stop() {
  // Ending the run first makes results already posted for it drop out.
  run_.reset();
  engine_.reset();
  session()->Close();
}

}  // namespace duvariv
