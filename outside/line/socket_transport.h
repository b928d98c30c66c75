// tsWSHelp: opens the TCP connection to the games service and offers it to the virtual device.
#pragma once

#include <chrono>
#include <future>
#include <memory>
#include <string>
#include <vector>

#include "platform/base/socket.h"

namespace outside {

class VirtualDevice;

class SocketTransport {
 public:
  enum Error { kNoError = 0, kBadAddress = 10, kHostUnreachable = 11 };

  SocketTransport();
  ~SocketTransport();

  // Begins to connect to "port|host". False, with an error, when that is no address.
  [[nodiscard]] bool Connect(std::string_view configuration);
  // Waits a short while for the attempt. True once it has ended, with an error or without.
  [[nodiscard]] bool Poll();
  // Gives up the attempt, or a connection that the device hasn't taken.
  void Disconnect();

  Error error() const { return error_; }

 private:
  bool PollLookup();
  bool TryNextAddress();

  const std::shared_ptr<VirtualDevice> device_;
  Error error_ = kNoError;
  std::uint16_t port_ = 0;
  std::future<std::vector<std::uint32_t>> lookup_;
  std::vector<std::uint32_t> addresses_;  // still to be tried
  SOCKET socket_ = INVALID_SOCKET;
  std::chrono::steady_clock::time_point deadline_;
};

}  // namespace outside
