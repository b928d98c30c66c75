/*
 * Turns packets into flagged, escaped bytes and back. FramePacket takes the CRC over the plain
 * bytes and then escapes packet and CRC alike, as a CRC byte can be 7E or 7D too. Deframer undoes
 * this byte by byte and keeps its state between calls of Feed, so a packet may arrive in any
 * pieces.
 */
#include "outside/line/framing.h"

#include <array>

namespace outside {
namespace {

constexpr char kFlag = 0x7E, kEscape = 0x7D, kEscapedBit = 0x20;
constexpr std::size_t kCrcSize = 2;
constexpr std::uint16_t kPolynomial = 0x1021, kCrcStart = 0xFFFF;

constexpr auto kCrcTable = [] {
  std::array<std::uint16_t, 256> table{};
  for (unsigned byte = 0; byte < table.size(); ++byte) {
    unsigned crc = byte << 8;
    // Entry 1 starts as 0100 and is 8000 after seven shifts; the eighth gives 1021 once cut to 16
    // bits.
    for (int bit = 0; bit < 8; ++bit) crc = crc & 0x8000 ? crc << 1 ^ kPolynomial : crc << 1;
    table[byte] = std::uint16_t(crc);
  }
  return table;
}();

std::uint16_t Crc(std::string_view bytes) {
  std::uint16_t crc = kCrcStart;
  for (unsigned char byte : bytes) crc = std::uint16_t(crc << 8 ^ kCrcTable[crc >> 8 ^ byte]);
  return crc;
}

void AppendEscaped(std::string& line, std::string_view bytes) {
  for (char byte : bytes) {
    if (byte == kFlag || byte == kEscape) {
      line += kEscape;
      byte ^= kEscapedBit;
    }
    line += byte;
  }
}

}  // namespace

std::string FramePacket(std::string_view packet) {
  const std::uint16_t crc = Crc(packet);
  const char crc_bytes[kCrcSize] = {char(crc >> 8), char(crc)};
  std::string line(1, kFlag);
  AppendEscaped(line, packet);
  AppendEscaped(line, {crc_bytes, kCrcSize});
  return line += kFlag;
}

void Deframer::Feed(std::string_view bytes, std::deque<std::string>& packets) {
  for (char byte : bytes) {
    // A flag ends one packet and begins the next. The two flags between neighbours enclose an
    // empty one, which is too short to count.
    if (byte == kFlag) {
      // Over a packet and its own CRC, the CRC is 0.
      if (!damaged_ && !escaped_ && packet_.size() >= kLeastPacket + kCrcSize && Crc(packet_) == 0)
        packets.emplace_back(packet_, 0, packet_.size() - kCrcSize);
      packet_.clear();
      escaped_ = damaged_ = false;
    } else if (byte == kEscape && !escaped_) {
      escaped_ = true;
    } else if (packet_.size() == kMostPacket + kCrcSize) {
      // The 2,057th byte shows that the packet is too long. Nothing more is stored until the next
      // flag.
      damaged_ = true;
    } else {
      packet_ += escaped_ ? char(byte ^ kEscapedBit) : byte;
      escaped_ = false;
    }
  }
}

}  // namespace outside
