// How packets lie on the line: on TCP, and on a serial line outside raw mode.
//
//   7E  packet  CRC  7E
//
// A packet is one of the multiplexer's or one game frame, 2 to 2,054 bytes. Its CRC-16 follows, high byte first:
// polynomial 1021, start FFFF, unreflected, no final XOR ("123456789" gives 29B1). In both, 7E travels as 7D 5E and 7D
// as 7D 5D. There is no preamble. Empty, damaged and oversized packets are dropped.
//
// Acknowledgement 0, the packet 06 00, is 7E 06 00 B7 A9 7E.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>

namespace outside {

constexpr std::size_t kLeastPacket = 2, kMostPacket = 2054;

std::string FramePacket(std::string_view packet);

class Deframer {
 public:
  // Appends the packets that these bytes complete.
  void Feed(std::string_view bytes, std::deque<std::string>& packets);

 private:
  std::string packet_;
  bool escaped_ = false, damaged_ = false;
};

}  // namespace outside
