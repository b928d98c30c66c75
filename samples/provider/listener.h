// Accepts connections on a free port of the loopback address, and serves each on a thread of its own.
#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <thread>

#include "platform/base/socket.h"

namespace samples {

class Listener {
 public:
  // Listens on the wanted port if that is free, and otherwise on any free port.
  Listener(std::uint16_t wanted_port, std::function<void(SOCKET)> serve);
  ~Listener();  // Ends the connections that are still open.

  std::uint16_t port() const { return port_; }  // It is 0 if listening failed.

 private:
  struct Client {
    SOCKET socket;
    std::atomic<bool> has_ended = false;
    std::jthread thread;
  };

  void AcceptClients();

  const std::function<void(SOCKET)> serve_;
  const SOCKET socket_ = CreateSocket(SOCK_STREAM);
  std::uint16_t port_ = 0;
  std::list<Client> clients_;
  std::thread acceptor_;
};

}  // namespace samples
