#include "games/service/server.h"

#include <netinet/tcp.h>
#include <sys/ioctl.h>

#include <algorithm>

#include "platform/base/socket_poll.h"

namespace games::service {
namespace {

constexpr int kBacklog = 64;
// Below the usual limit of open files, so that the players can still be saved.
constexpr std::size_t kMostConnections = 1000;
// A client that has vanished without a word is found out by TCP's own probes.
constexpr int kKeepAliveSeconds = 120;

}  // namespace

Server::~Server() {
  if (listener_ != INVALID_SOCKET) closesocket(listener_);
}

std::optional<std::uint16_t> Server::Listen(SocketAddress address) {
  listener_ = CreateSocket(SOCK_STREAM);
  int on = 1;
  if (setsockopt(listener_, SOL_SOCKET, SO_REUSEADDR, on) != 0 || ioctlsocket(listener_, FIONBIO, &on) != 0 ||
      bind(listener_, address) != 0 || listen(listener_, kBacklog) != 0 || getsockname(listener_, &address) != 0)
    return std::nullopt;
  return address.port;
}

void Server::Step(std::chrono::milliseconds longest_wait) {
  const LineClock::time_point now = LineClock::now();
  LineClock::time_point due = now + longest_wait;
  std::vector<WSAPOLLFD> watched;
  for (Connection& connection : connections_) {
    ClientLink& link = connection.session.link();
    watched.push_back({connection.socket, short(link.output().empty() ? POLLIN : POLLIN | POLLOUT)});
    due = connection.session.WaitsForTurn() ? now : std::min(due, link.NextDue().value_or(due));
  }
  const bool has_room = connections_.size() < kMostConnections || FirstIdle() != connections_.end();
  watched.push_back({listener_, short(has_room ? POLLIN : 0)});
  WSAPoll(watched, int(std::chrono::ceil<std::chrono::milliseconds>(std::max(due, now) - now).count()));

  auto state = watched.begin();
  for (Connection& connection : connections_)
    if ((state++)->revents & ~POLLOUT) connection.Read();
  if (state->revents) Accept();
  GiveTurn();
  WorkAll();
}

// One in each round, so that those who try many passwords hold up the others for one only.
void Server::GiveTurn() {
  Session* next = nullptr;
  for (Connection& each : connections_)
    if (each.session.WaitsForTurn() && (!next || each.session.turn() < next->turn())) next = &each.session;
  if (next) next->TakeTurn();
}

std::list<Server::Connection>::iterator Server::FirstIdle() {
  return std::ranges::find_if(connections_, [](const Connection& each) { return !each.session.IsLoggedIn(); });
}

void Server::Accept() {
  const SOCKET socket = accept(listener_);
  if (socket == INVALID_SOCKET) return;
  setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, 1);
  setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, 1);
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPIDLE, kKeepAliveSeconds);
  // Callers who never log in must not shut the players out.
  if (connections_.size() >= kMostConnections)
    if (const auto idle = FirstIdle(); idle != connections_.end()) connections_.erase(idle);
  connections_.emplace_back(lobby_, socket);
}

// A session that ends leaves notices for the others, so they work once more.
void Server::WorkAll() {
  do {
    for (Connection& connection : connections_) {
      connection.session.link().Work(LineClock::now());
      connection.Write();
    }
  } while (connections_.remove_if([](Connection& each) { return each.lost || each.session.link().IsOver(); }));
}

void Server::Connection::Read() {
  char buffer[16 * 1024];
  const int count = recv(socket, buffer, sizeof buffer);
  if (count > 0)
    session.link().Receive({buffer, std::size_t(count)}, LineClock::now());
  else
    lost |= count == 0 || WSAGetLastError() != WSAEWOULDBLOCK;
}

void Server::Connection::Write() {
  std::string& output = session.link().output();
  if (output.empty()) return;
  const int count = send(socket, output.data(), int(output.size()));
  if (count >= 0)
    output.erase(0, std::size_t(count));
  else
    lost |= WSAGetLastError() != WSAEWOULDBLOCK;
}

}  // namespace games::service
