#include "samples/provider/listener.h"

#include <netinet/tcp.h>

namespace samples {

Listener::Listener(std::uint16_t wanted_port, std::function<void(SOCKET)> serve) : serve_(std::move(serve)) {
  setsockopt(socket_, SOL_SOCKET, SO_REUSEADDR, 1);
  SocketAddress address;
  const bool is_bound = bind(socket_, {INADDR_LOOPBACK, wanted_port}) == 0 || bind(socket_, {INADDR_LOOPBACK, 0}) == 0;
  if (!is_bound || listen(socket_, SOMAXCONN) != 0 || getsockname(socket_, &address) != 0) return;
  port_ = address.port;
  acceptor_ = std::thread(&Listener::AcceptClients, this);
}

Listener::~Listener() {
  closesocket(socket_);
  if (acceptor_.joinable()) acceptor_.join();
  for (Client& client : clients_) closesocket(client.socket);
}

void Listener::AcceptClients() {
  for (SOCKET socket; (socket = accept(socket_)) != INVALID_SOCKET;) {
    clients_.remove_if([](const Client& client) { return client.has_ended.load(); });
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, 1);
    Client& client = clients_.emplace_back(socket);
    client.thread = std::jthread([this, &client] {
      serve_(client.socket);
      closesocket(client.socket);
      client.has_ended = true;
    });
  }
}

}  // namespace samples
