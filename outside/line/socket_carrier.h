// A TCP connection as the virtual device's line.
#pragma once

#include "outside/line/carrier.h"
#include "platform/base/socket.h"

namespace outside {

class SocketCarrier : public Carrier {
 public:
  // Takes over a connected socket that doesn't block.
  explicit SocketCarrier(SOCKET socket) : socket_(socket) {}
  ~SocketCarrier() override { closesocket(socket_); }

  std::size_t Receive(std::span<char> buffer) override;
  bool Send(std::string_view bytes) override;
  void End() override { shutdown(socket_, SHUT_RDWR); }

 private:
  const SOCKET socket_;
};

}  // namespace outside
