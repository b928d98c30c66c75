// The server's time, the length of a connection and what is left of the player's allowance.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <optional>

namespace skin {

class ConnectionClock {
 public:
  using Time = std::chrono::steady_clock::time_point;

  // Setting the server's time again during a connection does not restart its minutes.
  void Start(std::int64_t server_seconds, Time now) {
    server_seconds_ = server_seconds;
    set_at_ = now;
    if (!connected_at_) connected_at_ = now;
  }
  // The allowance stays where the connection has brought it.
  void Stop(Time now) {
    allowance_ = MinutesLeft(now);
    connected_at_.reset();
  }
  bool IsRunning() const { return connected_at_.has_value(); }

  std::optional<std::int64_t> ServerSeconds(Time now) const {
    if (!set_at_) return {};
    return server_seconds_ + std::chrono::floor<std::chrono::seconds>(now - *set_at_).count();
  }
  int MinutesConnected(Time now) const {
    return connected_at_ ? int(std::chrono::floor<std::chrono::minutes>(now - *connected_at_).count()) : 0;
  }
  void SetMinutesLeft(int minutes, Time now) { allowance_ = minutes + MinutesConnected(now); }
  int MinutesLeft(Time now) const { return std::max(allowance_ - MinutesConnected(now), 0); }

 private:
  std::int64_t server_seconds_ = 0;
  std::optional<Time> set_at_, connected_at_;
  int allowance_ = 0;  // at the start of the connection
};

}  // namespace skin
