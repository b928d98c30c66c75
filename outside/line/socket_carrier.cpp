/*
 * Moves bytes over a socket that doesn't block, waiting whenever it would, so that callers see
 * plain blocking calls.
 */
#include "outside/line/socket_carrier.h"

#include "platform/base/socket_poll.h"

namespace outside {

std::size_t SocketCarrier::Receive(std::span<char> buffer) {
  for (;;) {
    WaitForSocket(socket_, POLLIN, -1);
    const int count = recv(socket_, buffer.data(), int(buffer.size()));
    // The peer's close gives 0 here, the same result as a failure below: callers know one kind of
    // end.
    if (count >= 0) return std::size_t(count);
    if (WSAGetLastError() != WSAEWOULDBLOCK) return 0;
  }
}

bool SocketCarrier::Send(std::string_view bytes) {
  while (!bytes.empty()) {
    const int count = send(socket_, bytes.data(), int(bytes.size()));
    if (count >= 0)
      bytes.remove_prefix(std::size_t(count));
    else if (WSAGetLastError() != WSAEWOULDBLOCK || !WaitForSocket(socket_, POLLOUT, kSendTimeOutMs))
      return false;
  }
  return true;
}

}  // namespace outside
