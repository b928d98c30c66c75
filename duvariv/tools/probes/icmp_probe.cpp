/*
 * Builds ICMP echo requests, sends them from a worker thread, and turns the replies into a result
 * with a message. SendEcho makes the request and passes the reply to ReadEcho, which compares the
 * echoed data with that same request. Only a successful reply that agrees in identifier and
 * sequence counts as a match.
 */
#include "duvariv/tools/probes/icmp_probe.h"

#include <netinet/in.h>

#include <cstddef>

#include "core/base/format.h"
#include "duvariv/tools/probes/strings.h"
#include "platform/base/clock.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

struct EchoRequest {
  std::uint8_t type = 8, code = 0;
  std::uint16_t checksum = 0, identifier, sequence;  // in network order
  std::uint32_t time_stamp;

  std::string Bytes() const { return {reinterpret_cast<const char*>(this), sizeof *this}; }
};

// The size is tested first, so that both fields can be read. A wrong identifier is reported before
// a wrong sequence; checksum and time stamp are not compared.
unsigned CheckEcho(std::string_view echoed, std::string_view request) {
  const auto agrees = [&](std::size_t field) {
    return echoed.substr(field, sizeof(std::uint16_t)) == request.substr(field, sizeof(std::uint16_t));
  };
  if (echoed.size() < sizeof(EchoRequest)) return text::kWrongSize;
  if (!agrees(offsetof(EchoRequest, identifier))) return text::kWrongRecipient;
  return agrees(offsetof(EchoRequest, sequence)) ? text::kProbeOk : text::kOtherPings;
}

unsigned ResultText(IpStatus status) {
  constexpr std::pair<IpStatus, unsigned> kTexts[] = {
      {IP_DEST_NET_UNREACHABLE, text::kUnreachableNetwork},
      {IP_DEST_HOST_UNREACHABLE, text::kUnreachableHost},
      {IP_DEST_PROT_UNREACHABLE, text::kUnreachableProtocol},
      {IP_DEST_PORT_UNREACHABLE, text::kUnreachablePort},
      {IP_PACKET_TOO_BIG, text::kCannotFragment},
      {IP_BAD_ROUTE, text::kSourceRouteFailure},
      {IP_TTL_EXPIRED_TRANSIT, text::kTtlExpired},
      {IP_TTL_EXPIRED_REASSEM, text::kTtlExpired},
      {IP_SOURCE_QUENCH, text::kSourceQuench},
  };
  for (const auto& [known, message] : kTexts)
    if (known == status) return message;
  return text::kUnrecognisedPacket;
}

}  // namespace

std::string MakeEchoRequest(std::uint16_t identifier, std::uint16_t sequence, std::uint32_t time_stamp) {
  EchoRequest request{.identifier = htons(identifier), .sequence = htons(sequence), .time_stamp = time_stamp};
  // The sum has to be taken while the checksum field is still 0.
  request.checksum = htons(InternetChecksum(request.Bytes()));
  return request.Bytes();
}

ProbeResult ReadEcho(const IcmpReply& reply, std::string_view request) {
  const unsigned message = reply.status == IP_SUCCESS ? CheckEcho(reply.data, request) : ResultText(reply.status);
  return {reply.status, reply.responder, reply.round_trip, message, message == text::kProbeOk};
}

// The messages must be numbered in the order of the status codes. IP_REQ_TIMED_OUT lies 9 above
// IP_BUF_TOO_SMALL and so takes the tenth message.
std::string IcmpStatusText(unsigned status) {
  if (status < IP_BUF_TOO_SMALL || status > IP_BAD_DESTINATION) return core::FormatRes(text::kUnknownIcmpError, status);
  return LoadString(text::kIcmpBufferTooSmall + (status - IP_BUF_TOO_SMALL));
}

void IcmpProbe::SendEcho(const Probe& probe, std::function<void(const ProbeResult&)> done) {
  // Assigning to a jthread joins the thread it held. Calling SendEcho from within `done` would
  // therefore make the worker wait for itself.
  worker_ = std::jthread([this, probe, done = std::move(done)] {
    const std::string request = MakeEchoRequest(identifier_, probe.sequence, GetTickCount());
    done(ReadEcho(file_.IcmpSendEcho(target_, request, probe.time_to_live, probe.timeout), request));
  });
}

}  // namespace duvariv
