/*
 * Turns a "port|host" text into a connected socket and hands it to the virtual device as a
 * carrier. Connect only parses the text and starts the name lookup; the caller then repeats Poll,
 * which waits for the lookup, tries the addresses one after another and offers the first
 * connection made. A socket has one owner at a time: this class until the offer, the carrier
 * afterwards.
 */
#include "outside/line/socket_transport.h"

#include <netinet/tcp.h>
#include <sys/ioctl.h>

#include <charconv>
#include <utility>

#include "outside/line/socket_carrier.h"
#include "outside/line/virtual_device.h"
#include "platform/base/async_socket.h"
#include "platform/base/socket_poll.h"

namespace outside {
namespace {

constexpr int kPollMs = 50;
constexpr std::chrono::seconds kConnectTimeOut{30};

}  // namespace

SocketTransport::SocketTransport() : device_(VirtualDevice::Open()) {}

SocketTransport::~SocketTransport() { Disconnect(); }

bool SocketTransport::Connect(std::string_view configuration) {
  Disconnect();
  const std::size_t bar = configuration.find('|');
  const std::string_view port = configuration.substr(0, bar);
  const std::string host(bar == configuration.npos ? "" : configuration.substr(bar + 1));
  // The port stays 0 when the text is no number or is above 65535, so both end as kBadAddress, as
  // does a missing bar.
  port_ = 0;
  std::from_chars(port.data(), port.data() + port.size(), port_);
  error_ = port_ == 0 || host.empty() ? kBadAddress : kNoError;
  if (error_) return false;

  if (const std::optional<std::uint32_t> address = ParseDotted(host)) {
    addresses_ = {*address};
    return true;
  }
  // The callback shares the promise, so an answer that comes after Disconnect still has somewhere
  // to go.
  const auto found = std::make_shared<std::promise<std::vector<std::uint32_t>>>();
  lookup_ = found->get_future();
  StartGetHostByName(host, [found](unsigned, int, const HostEntry& entry) { found->set_value(entry.addresses); });
  return true;
}

bool SocketTransport::Poll() {
  if (!PollLookup()) return false;
  if (socket_ == INVALID_SOCKET && !TryNextAddress()) {
    error_ = kHostUnreachable;
    return true;
  }
  const bool answered = WaitForSocket(socket_, POLLOUT, kPollMs);
  if (answered && GetConnectError(socket_) == 0) {
    device_->Offer(std::make_shared<SocketCarrier>(std::exchange(socket_, INVALID_SOCKET)));
    return true;
  }
  // An address that refuses or takes too long only costs its socket; the next Poll goes on to the
  // next address.
  if (answered || std::chrono::steady_clock::now() > deadline_) closesocket(std::exchange(socket_, INVALID_SOCKET));
  return false;
}

bool SocketTransport::PollLookup() {
  if (!lookup_.valid()) return true;
  if (lookup_.wait_for(std::chrono::milliseconds(kPollMs)) != std::future_status::ready) return false;
  // Taking the result leaves the future invalid, so later polls pass straight on to the addresses.
  addresses_ = lookup_.get();
  return true;
}

bool SocketTransport::TryNextAddress() {
  while (!addresses_.empty()) {
    const SocketAddress address{addresses_.front(), port_};
    addresses_.erase(addresses_.begin());
    socket_ = CreateSocket(SOCK_STREAM);
    int on = 1;
    ioctlsocket(socket_, FIONBIO, &on);
    setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, on);
    deadline_ = std::chrono::steady_clock::now() + kConnectTimeOut;
    if (connect(socket_, address) == 0 || WSAGetLastError() == WSAEWOULDBLOCK) return true;
    closesocket(std::exchange(socket_, INVALID_SOCKET));
  }
  return false;
}

void SocketTransport::Disconnect() {
  lookup_ = {};
  addresses_.clear();
  if (socket_ != INVALID_SOCKET) closesocket(std::exchange(socket_, INVALID_SOCKET));
  device_->Offer(nullptr);
}

}  // namespace outside
