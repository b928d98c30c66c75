// The length of a connection and what is left of the player's allowance.
#pragma once

#include <algorithm>
#include <chrono>
#include <optional>

namespace skin {

class ConnectionClock {
 public:
  using Time = std::chrono::steady_clock::time_point;

  // Again during a connection, it does not restart the minutes.
  void Start(Time now) {
    if (!connected_at_) connected_at_ = now;
  }
  // The allowance stays where the connection has brought it.
  void Stop(Time now) {
    allowance_ = MinutesLeft(now);
    connected_at_.reset();
  }
  bool IsRunning() const { return connected_at_.has_value(); }

  int MinutesConnected(Time now) const {
    return connected_at_ ? int(std::chrono::floor<std::chrono::minutes>(now - *connected_at_).count()) : 0;
  }
  void SetMinutesLeft(int minutes, Time now) { allowance_ = minutes + MinutesConnected(now); }
  int MinutesLeft(Time now) const { return std::max(allowance_ - MinutesConnected(now), 0); }

 private:
  std::optional<Time> connected_at_;
  int allowance_ = 0;  // at the start of the connection
};

}  // namespace skin
