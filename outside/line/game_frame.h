// A frame of game data. It travels as one packet, or before tsStartplay as one record of the multiplexer. Its fields
// are little-endian:
//
//   0  length       of the whole frame
//   2  destination  a seat, or 0 for all the others; -1 in a handshake with the service
//   4  source       0 when sent; the service puts in the sender's seat, or -1 for itself
//   6  payload      up to 2,048 bytes; none says that the sender has left the game
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "outside/line/framing.h"

namespace outside {

struct GameFrame {
  static constexpr std::size_t kHeaderSize = 6, kMostPayload = kMostPacket - kHeaderSize;
  static constexpr int kAllOthers = 0, kService = -1;

  int destination = kAllOthers, source = 0;
  std::string payload;

  std::string Encode() const {
    std::string packet;
    for (int field : {int(kHeaderSize + payload.size()), destination, source})
      packet += {char(field), char(field >> 8)};
    return packet + payload;
  }

  // Nothing unless the packet is exactly one frame.
  static std::optional<GameFrame> Decode(std::string_view packet) {
    const auto field = [&](std::size_t at) {
      return std::int16_t(std::uint8_t(packet[at]) | std::uint8_t(packet[at + 1]) << 8);
    };
    if (packet.size() < kHeaderSize || packet.size() > kMostPacket || field(0) != int(packet.size())) return {};
    return GameFrame{field(2), field(4), std::string(packet.substr(kHeaderSize))};
  }

  bool operator==(const GameFrame&) const = default;
};

}  // namespace outside
