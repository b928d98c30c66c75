// A web server that answers one request with the given bytes, whatever they are.
#pragma once

#include <string>
#include <thread>

#include "platform/base/socket.h"

namespace games::testing_support {

class ScriptedServer {
 public:
  // kStalls keeps the connection open after the answer, until the client sends another byte or
  // hangs up.
  enum class Then { kCloses, kStalls };

  explicit ScriptedServer(std::string answer, Then then = Then::kCloses) {
    // Listening starts before the constructor returns, so a client may connect at once. Port 0
    // lets the system pick a free port, and getsockname stores the choice for Address.
    bind(listener_, address_);
    listen(listener_, 1);
    getsockname(listener_, &address_);
    // The thread works on its own copies and touches no members. As a jthread, it is joined when
    // the server is destroyed.
    thread_ = std::jthread([listener = listener_, answer = std::move(answer), then] {
      const SOCKET socket = accept(listener);
      std::string request;
      char byte = 0;
      while (!request.ends_with("\r\n\r\n") && recv(socket, &byte, 1) == 1) request += byte;
      send(socket, answer.data(), int(answer.size()));
      if (then == Then::kStalls) recv(socket, &byte, 1);
      closesocket(socket);
    });
  }
  ~ScriptedServer() { closesocket(listener_); }

  std::string Address(const std::string& name) const {
    return "http://localhost:" + std::to_string(address_.port) + "/" + name;
  }

 private:
  const SOCKET listener_ = CreateSocket(SOCK_STREAM);
  SocketAddress address_{0x7F000001, 0};
  std::jthread thread_;
};

}  // namespace games::testing_support
