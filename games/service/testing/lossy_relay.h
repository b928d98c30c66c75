// Stands between callers and a service, and loses some of the packets in both directions. Link outside_line.
#pragma once

#include <netinet/tcp.h>

#include <atomic>
#include <list>
#include <random>
#include <thread>

#include "outside/line/framing.h"
#include "platform/base/socket_poll.h"

namespace games {

class LossyRelay {
 public:
  LossyRelay(std::uint16_t service_port, int percent_lost) : service_port_(service_port), percent_lost_(percent_lost) {
    constexpr int kBacklog = 8;
    bind(listener_, address_);
    listen(listener_, kBacklog);
    getsockname(listener_, &address_);
    thread_ = std::jthread([this](std::stop_token stop) {
      while (!stop.stop_requested()) Step();
    });
  }
  ~LossyRelay() {
    thread_ = {};
    for (const Direction& direction : directions_) closesocket(direction.from);
    closesocket(listener_);
  }

  std::uint16_t port() const { return address_.port; }
  std::string port_text() const { return std::to_string(port()); }
  void SetPercentLost(int percent) { percent_lost_ = percent; }
  int lost() const { return lost_; }

 private:
  struct Direction {
    SOCKET from, to;
    outside::Deframer deframer;
    bool open = true;
  };

  void Step() {
    constexpr int kLookAgainMs = 20;
    std::vector<WSAPOLLFD> watched{{listener_, POLLIN}};
    std::vector<Direction*> open;
    for (Direction& direction : directions_)
      if (direction.open) watched.push_back({direction.from, POLLIN}), open.push_back(&direction);
    WSAPoll(watched, kLookAgainMs);
    for (std::size_t i = 0; i < open.size(); ++i)
      if (watched[i + 1].revents) Pass(*open[i]);
    if (watched.front().revents) Accept();
  }

  void Accept() {
    const SOCKET caller = accept(listener_), service = CreateSocket(SOCK_STREAM);
    connect(service, {INADDR_LOOPBACK, service_port_});
    for (SOCKET socket : {caller, service}) setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, 1);
    directions_.push_back({caller, service});
    directions_.push_back({service, caller});
  }

  void Pass(Direction& direction) {
    char buffer[8192];
    const int count = recv(direction.from, buffer, sizeof buffer);
    direction.open = count > 0;
    if (!direction.open) return void(shutdown(direction.to, SHUT_WR));
    std::deque<std::string> packets;
    direction.deframer.Feed({buffer, std::size_t(count)}, packets);
    std::string bytes;
    for (const std::string& packet : packets) {
      if (int(random_() % 100) < percent_lost_)
        ++lost_;
      else
        bytes += outside::FramePacket(packet);
    }
    send(direction.to, bytes.data(), int(bytes.size()));
  }

  const std::uint16_t service_port_;
  const SOCKET listener_ = CreateSocket(SOCK_STREAM);
  SocketAddress address_{INADDR_LOOPBACK, 0};
  std::atomic<int> percent_lost_, lost_ = 0;
  std::minstd_rand random_;
  std::list<Direction> directions_;
  std::jthread thread_;
};

}  // namespace games
