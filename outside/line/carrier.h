// What carries the virtual device's bytes: a TCP connection, a serial port or the serial bridge.
#pragma once

#include <span>
#include <string_view>

namespace outside {

class Carrier {
 public:
  virtual ~Carrier() = default;

  // Waits for bytes and returns their count; 0 when the line has ended. One thread calls it.
  virtual std::size_t Receive(std::span<char> buffer) = 0;
  // Sends all the bytes, or fails. One thread at a time calls it.
  [[nodiscard]] virtual bool Send(std::string_view bytes) = 0;
  // From any thread: ends the line, and with it a Receive or Send that waits.
  virtual void End() = 0;
  // Whether the bytes are a dialogue with a modem, and not packets.
  virtual void SetRawMode(bool) {}

 protected:
  // A line that takes no byte for so long is lost.
  static constexpr int kSendTimeOutMs = 30'000;
};

}  // namespace outside
