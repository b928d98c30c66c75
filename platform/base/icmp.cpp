/*
 * Sends one echo request and waits for the echo, a router's error message, a cancellation or the
 * end of the time. IcmpSendEcho makes a fresh EchoSocket for each request, sends once, then polls
 * that socket together with the cancel descriptor. Echoes arrive as ordinary data and errors
 * through the socket's error queue; both are matched against the request that was sent. System
 * errors and ICMP messages are translated into IpStatus values.
 */
#include "platform/base/icmp.h"

#include <linux/errqueue.h>
#include <netinet/in.h>
#include <netinet/ip_icmp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <climits>
#include <cstring>
#include <optional>
#include <random>

namespace {

// Bounds what is read; the rest of a longer answer is cut off.
constexpr std::size_t kLargestPacket = 1024;

IpStatus StatusOfErrno(int error) {
  switch (error) {
    case ENETUNREACH:
      return IP_DEST_NET_UNREACHABLE;
    case EHOSTUNREACH:
      return IP_DEST_HOST_UNREACHABLE;
    case EMSGSIZE:
      return IP_PACKET_TOO_BIG;
    case EACCES:
    case EPERM:
    case EINVAL:
      return IP_BAD_DESTINATION;
  }
  return IP_NO_RESOURCES;
}

// Returns nothing for a message that doesn't end the request, such as a redirect.
std::optional<IpStatus> StatusOfMessage(int type, int code) {
  constexpr IpStatus kUnreachable[] = {IP_DEST_NET_UNREACHABLE,  IP_DEST_HOST_UNREACHABLE, IP_DEST_PROT_UNREACHABLE,
                                       IP_DEST_PORT_UNREACHABLE, IP_PACKET_TOO_BIG,        IP_BAD_ROUTE};
  switch (type) {
    case ICMP_DEST_UNREACH:
      // The table is indexed by the ICMP code, so its order matters: code 3 is the port, code 4 a
      // packet that needed splitting. Higher codes count as an unreachable host.
      return code < std::ssize(kUnreachable) ? kUnreachable[code] : IP_DEST_HOST_UNREACHABLE;
    case ICMP_TIME_EXCEEDED:
      return code == ICMP_EXC_TTL ? IP_TTL_EXPIRED_TRANSIT : IP_TTL_EXPIRED_REASSEM;
    case ICMP_SOURCE_QUENCH:
      return IP_SOURCE_QUENCH;
    case ICMP_PARAMETERPROB:
      return IP_PARAM_PROBLEM;
  }
  return std::nullopt;
}

// One request on a socket of its own, so that a late answer can't be taken for the next one's.
class EchoSocket {
 public:
  // is_raw_ is set from the first attempt, which works only because fd_ is declared, and so
  // initialized, before it.
  EchoSocket() : fd_(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, IPPROTO_ICMP)), is_raw_(fd_ < 0) {
    if (is_raw_) fd_ = socket(AF_INET, SOCK_RAW | SOCK_CLOEXEC, IPPROTO_ICMP);
  }
  EchoSocket(const EchoSocket&) = delete;
  ~EchoSocket() {
    if (fd_ >= 0) close(fd_);
  }
  int fd() const { return fd_; }

  bool Send(std::uint32_t host, std::string_view data, int time_to_live) {
    const int on = 1;
    request_.type = ICMP_ECHO;
    // The gateway field shares its 32 bits with both of them, so one random number fills the two.
    request_.un.gateway = std::random_device()();  // the identifier and the sequence number
    const auto packet = [&] { return std::string(reinterpret_cast<char*>(&request_), sizeof request_).append(data); };
    // The sum has to be taken while the checksum field is still 0, so Send is meant for one call
    // per socket. The packet is built anew for sendto and then contains the sum.
    request_.checksum = htons(InternetChecksum(packet()));
    const sockaddr_in target{.sin_family = AF_INET, .sin_addr = {htonl(host)}};
    // IP_RECVERR must be on before the request leaves, or routers' answers would not be queued for
    // ReadError.
    return fd_ >= 0 && setsockopt(fd_, IPPROTO_IP, IP_RECVERR, &on, sizeof on) == 0 &&
           setsockopt(fd_, IPPROTO_IP, IP_TTL, &time_to_live, sizeof time_to_live) == 0 &&
           sendto(fd_, packet().data(), packet().size(), 0, reinterpret_cast<const sockaddr*>(&target),
                  sizeof target) >= 0;
  }

  std::optional<IcmpReply> ReadEcho() {
    char buffer[kLargestPacket];
    sockaddr_in sender{};
    socklen_t size = sizeof sender;
    const ssize_t count =
        recvfrom(fd_, buffer, sizeof buffer, MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&sender), &size);
    if (count <= 0) return std::nullopt;
    std::string_view packet(buffer, count);
    constexpr unsigned kHeaderWords = 0x0F;
    // A raw socket delivers the IP header too. Its length in 32-bit words is in the low four bits:
    // 0x45 means 5 words, 20 bytes. The minimum keeps a short packet from being overrun.
    if (is_raw_) packet.remove_prefix(std::min((buffer[0] & kHeaderWords) * sizeof(std::uint32_t), packet.size()));
    // IsOurs comes first, as it also makes sure that there is a byte to look at. The type is
    // checked because a raw socket can hear the request itself when the target is this computer.
    if (!IsOurs(packet) || packet[0] != ICMP_ECHOREPLY) return std::nullopt;
    return IcmpReply{IP_SUCCESS, ntohl(sender.sin_addr.s_addr), 0, std::string(packet.substr(sizeof request_))};
  }

  // What a router says about the request comes with the request itself.
  std::optional<IcmpReply> ReadError() {
    char quoted[kLargestPacket];
    alignas(cmsghdr) char control[kLargestPacket];
    iovec room{quoted, sizeof quoted};
    msghdr message{.msg_iov = &room, .msg_iovlen = 1, .msg_control = control, .msg_controllen = sizeof control};
    const ssize_t count = recvmsg(fd_, &message, MSG_ERRQUEUE | MSG_DONTWAIT);
    const cmsghdr* header = count > 0 && IsOurs({quoted, std::size_t(count)}) ? CMSG_FIRSTHDR(&message) : nullptr;
    if (!header || header->cmsg_type != IP_RECVERR) return std::nullopt;
    // Linux puts the address of the sender of the error directly behind the error record.
    struct {
      sock_extended_err error;
      sockaddr_in offender;
    } report;
    std::memcpy(&report, CMSG_DATA(header), sizeof report);
    const std::optional<IpStatus> status = StatusOfMessage(report.error.ee_type, report.error.ee_code);
    // Errors raised by this computer itself are queued as well, but have another origin and are
    // passed over.
    if (report.error.ee_origin != SO_EE_ORIGIN_ICMP || !status) return std::nullopt;
    return IcmpReply{*status, ntohl(report.offender.sin_addr.s_addr)};
  }

 private:
  // A raw socket hears everybody's messages. On a datagram socket the system chooses the identifier, and checks it.
  bool IsOurs(std::string_view packet) const {
    icmphdr header;
    if (packet.size() < sizeof header) return false;
    // Copied, since the bytes in the buffer need not be aligned for the header.
    std::memcpy(&header, packet.data(), sizeof header);
    return header.un.echo.sequence == request_.un.echo.sequence &&
           (!is_raw_ || header.un.echo.id == request_.un.echo.id);
  }

  int fd_;
  const bool is_raw_;
  icmphdr request_{};
};

}  // namespace

// Adds the bytes as big-endian 16-bit words and folds the carries back in; an odd last byte counts
// as the high half of a word. FF FF 00 02 adds up to 0x10001, folds to 2 and gives 0xFFFD.
std::uint16_t InternetChecksum(std::string_view bytes) {
  std::uint32_t sum = 0;
  for (std::size_t i = 0; i < bytes.size(); ++i) sum += static_cast<std::uint8_t>(bytes[i]) << (i % 2 ? 0 : CHAR_BIT);
  while (sum > UINT16_MAX) sum = (sum & UINT16_MAX) + (sum >> 2 * CHAR_BIT);
  return static_cast<std::uint16_t>(~sum);
}

bool IcmpFile::IsAvailable() { return EchoSocket().fd() >= 0; }

IcmpFile::IcmpFile() : cancelled_(eventfd(0, EFD_CLOEXEC)) {}
IcmpFile::~IcmpFile() { close(cancelled_); }
// Nobody reads the counter back, so the descriptor stays readable from then on.
void IcmpFile::Cancel() { eventfd_write(cancelled_, 1); }

IcmpReply IcmpFile::IcmpSendEcho(std::uint32_t host, std::string_view data, int time_to_live, std::uint32_t timeout) {
  using namespace std::chrono;
  EchoSocket echo;
  const auto elapsed = [start = steady_clock::now()] {
    return static_cast<std::uint32_t>(duration_cast<milliseconds>(steady_clock::now() - start).count());
  };
  if (!echo.Send(host, data, time_to_live)) return {StatusOfErrno(errno)};
  // With a timeout of 0 the request is sent but not waited for. Each round polls only for the time
  // left, also after a signal or a message that wasn't ours.
  for (std::uint32_t waited = 0; waited < timeout; waited = elapsed()) {
    pollfd watched[] = {{echo.fd(), POLLIN}, {cancelled_, POLLIN}};
    if (poll(watched, std::size(watched), static_cast<int>(timeout - waited)) <= 0) continue;
    // A cancellation wins over an answer that arrived at the same time.
    if (watched[1].revents) break;
    // Poll reports a queued error even though only POLLIN was asked for, and goes on doing so
    // until the queue is read.
    std::optional<IcmpReply> reply = echo.ReadError();
    if (!reply) reply = echo.ReadEcho();
    if (!reply) continue;
    reply->round_trip = elapsed();
    return *reply;
  }
  return {};
}
