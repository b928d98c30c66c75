/*
 * Checks the framing against fixed bytes, by a round trip, and on bad input, after which the next
 * packet must still come through.
 */
#include "outside/line/framing.h"

#include <gmock/gmock.h>

namespace outside {
namespace {

using namespace std::string_literals;
using testing::ElementsAre;

TEST(Framing, WritesTheBytesThatPeersExpect) {
  EXPECT_EQ(FramePacket("123456789"), "~123456789\x29\xB1~");
  EXPECT_EQ(FramePacket("\x06\x00"s), "\x7E\x06\x00\xB7\xA9\x7E"s);
  // What a client without CHAP opens with.
  const std::string rest = "\xAF\x00\x18\x01\x50\x00\x00\x05\xDF\0\0\0\0\0\0\0\0\0\x02\x32\x38\0\0"s;
  // Only the 7E changes, into 7D 5E. The s literals keep the zero bytes.
  EXPECT_EQ(FramePacket("\x02\x00\x7E"s + rest), "\x7E\x02\x00\x7D\x5E"s + rest + "\x58\xC2\x7E");
}

TEST(Framing, ReadsEveryByteValueInAnyPieces) {
  std::string packet;
  // 2,054 bytes hold each byte value at least eight times. Feeding them singly splits every escape
  // pair.
  for (std::size_t i = 0; i < kMostPacket; ++i) packet += char(i);
  Deframer deframer;
  std::deque<std::string> packets;
  for (char byte : FramePacket(packet) + FramePacket("}~")) deframer.Feed({&byte, 1}, packets);
  EXPECT_THAT(packets, ElementsAre(packet, "}~"));
}

TEST(Framing, DropsWhatIsDamagedAndReadsOn) {
  std::string flipped = FramePacket("hello"), dangling = FramePacket("hello");
  flipped[2] ^= 1;
  dangling.insert(dangling.size() - 1, "}");
  // The dangling one has a right CRC and fails only by the 7D before its flag. The last two are
  // whole frames of 1 and 2,055 bytes, just outside the limits.
  for (const std::string& noise : {flipped, dangling, "~~~"s, "CONNECT 28800\r\n"s, "~hel"s, FramePacket("x"),
                                   FramePacket(std::string(kMostPacket + 1, 'x'))}) {
    std::deque<std::string> packets;
    Deframer().Feed(noise + FramePacket("next"), packets);
    EXPECT_THAT(packets, ElementsAre("next")) << noise.substr(0, 20);
  }
}

}  // namespace
}  // namespace outside
