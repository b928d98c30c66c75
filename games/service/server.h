// Takes TCP connections and runs a session on each, all on the calling thread.
#pragma once

#include <list>

#include "games/service/session.h"
#include "platform/base/socket.h"

namespace games::service {

class Server {
 public:
  explicit Server(Lobby& lobby) : lobby_(lobby) {}
  ~Server();

  // Returns the port, or nothing with WSAGetLastError set.
  std::optional<std::uint16_t> Listen(SocketAddress address);
  // Sleeps until something happens, a signal comes or the time has passed, and does all that can be done.
  void Step(std::chrono::milliseconds longest_wait);

 private:
  struct Connection {
    Connection(Lobby& lobby, SOCKET socket_) : session(lobby), socket(socket_) {}
    ~Connection() { closesocket(socket); }
    void Read();
    void Write();

    Session session;
    const SOCKET socket;
    bool lost = false;
  };

  void Accept();
  // The caller that has been there longest without logging in, or the end.
  std::list<Connection>::iterator FirstIdle();
  void GiveTurn();
  void WorkAll();

  Lobby& lobby_;
  SOCKET listener_ = INVALID_SOCKET;
  std::list<Connection> connections_;
};

}  // namespace games::service
