/*
 * Sends one probe at a time. Its result may first need a host name, then GoOn() records it and
 * sends the next, until NextProbe() has none and the session is stopped.
 */
#include "duvariv/tools/windows/id_traceroute.h"

#include "duvariv/tools/windows/strings.h"
#include "platform/base/resources.h"

namespace duvariv {

IdTraceroute::~IdTraceroute() {
  // The lookup's callback uses this object, so it must not outlive it.
  if (lookup_) CancelLookup(lookup_);
}

void IdTraceroute::OnSessionReady() {
  ShowView(new IdView("TRACEROUTE"), LoadString(text::kTracerouteTitle) + host());
  run_.emplace(host(), session()->remote_address().host, lines());
  SendNext();
}

void IdTraceroute::SendNext() {
  const std::optional<Probe> probe = run_->NextProbe();
  probe ? SendEcho(*probe) : Stop();
}

void IdTraceroute::OnProbeResult(const ProbeResult& result) {
  constexpr std::uint16_t kLongestLookup = 10;  // in seconds
  if (!run_->NeedsName(result)) return GoOn(result, "");
  lookup_ =
      StartGetHostByAddress(result.responder, [=, this, post = poster()](unsigned, int error, const HostEntry& entry) {
        post([=, this, name = error ? "" : entry.name] { GoOn(result, name); });
      });
  lookup_limit_.Start(kLongestLookup, [=, this] {
    // Only a lookup that could still be cancelled goes on without a name here. Otherwise its
    // callback does so, and the result is not taken twice.
    if (CancelLookup(lookup_)) GoOn(result, "");
  });
}

void IdTraceroute::GoOn(const ProbeResult& result, std::string_view name) {
  lookup_limit_.Stop();
  lookup_ = 0;
  if (!IsActive()) return;
  run_->TakeResult(result, name);
  SendNext();
}

}  // namespace duvariv
