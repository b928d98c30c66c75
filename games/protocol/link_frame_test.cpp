/*
 * Checks the framer against literal bytes: numbering, the restart at sequence 0, and the report
 * that each kind of damage leaves. The cases are variations of one good frame.
 */
#include "games/protocol/link_frame.h"

#include <gtest/gtest.h>

namespace games {
namespace {

using namespace std::string_literals;

// Length 0x10 is 16 bytes. Checksum 0x17 is 23, the sum of 8, 7, 3 and 5 from the message.
const std::string kFirstFrame = "\x7E\xAF\x00\x10\x00\x17\x00\x00\x08\x07\x00\x03\x00\x00\x00\x05"s;

EngineMessage Sample() {
  EngineMessage message(MessageKind::Pservice, 5);
  message.from = 3;
  return message;
}

std::optional<EngineMessage> Read(LinkFramer& framer, std::string_view bytes) {
  // Single bytes show that header and body may be split anywhere.
  for (char byte : bytes) framer.Feed({&byte, 1});
  return framer.Take();
}

std::string Changed(std::size_t at, std::string_view bytes) {
  return std::string(kFirstFrame).replace(at, bytes.size(), bytes);
}

TEST(LinkFramer, CountsFramesAndStartsAgainWithThePeer) {
  ErrorList errors;
  LinkFramer framer(errors);
  EXPECT_EQ(framer.Frame(Sample()), kFirstFrame);
  // Only the sequence differs, since the checksum starts behind it.
  EXPECT_EQ(framer.Frame(Sample()), Changed(7, "\x01"));
  EXPECT_EQ(Read(framer, kFirstFrame), Sample());
  // The frame with sequence 0 that was just read has reset this end's own numbering.
  EXPECT_EQ(framer.Frame(Sample()), kFirstFrame);
  EXPECT_EQ(Read(framer, Changed(7, "\x01")), Sample());
  EXPECT_EQ(Read(framer, kFirstFrame), Sample());
  EXPECT_FALSE(errors.HasError());
  EXPECT_EQ(framer.Frame(EngineMessage(MessageKind::Phello, std::string(kBlockCapacity, 'x'))), "");
}

TEST(LinkFramer, ReadsNothingAfterDamage) {
  // The last two cases carry matching checksums, so that the body itself is what fails. Length 15
  // drops the final 5, which leaves a sum of 18, or 0x12; kind 08 06 lowers the sum to 22, or
  // 0x16.
  for (const auto& [frame, report] : {
           std::pair{Changed(1, "\xAE"), "[Communication failure: `bad message (magic)']"},
           {Changed(7, "\x02"), "[Communication failure: `bad message (sequence)']"},
           {Changed(5, "\x18"), "[Communication failure: `bad message (crc)']"},
           {Changed(3, "\x08"), "[Buffer problem: `buffer full']"},
           {Changed(2, "\x08\x33"), "[Buffer problem: `buffer full']"},
           {Changed(3, "\x0F\x00\x12"s), "[Buffer problem: `read underflow']"},
           {Changed(5, "\x16\0\0\x08\x06"s), "[Buffer problem: `instring underflow']"},
       }) {
    ErrorList errors;
    LinkFramer framer(errors);
    EXPECT_FALSE(Read(framer, frame));
    // Even a good frame is ignored now, and the first report stays at the head of the list.
    EXPECT_FALSE(Read(framer, kFirstFrame));
    EXPECT_TRUE(framer.damaged());
    EXPECT_EQ(errors.PopErrorText(), report);
  }
}

}  // namespace
}  // namespace games
