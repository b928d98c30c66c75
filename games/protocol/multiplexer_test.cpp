/*
 * Drives the multiplexer with literal packets and an invented clock, so no test waits. The first
 * tests pin down single answers, credit and time-outs; the last joins two ends by a line that
 * drops packets and checks that every record still arrives once and in order.
 */
#include "games/protocol/multiplexer.h"

#include <gmock/gmock.h>

#include <random>

namespace games {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::IsEmpty;

const std::string kPoll = "\x05\x00"s, kResend = "\x15\x00"s;

// One round of an owner with a line that takes everything: time-outs first, so that a poll is
// among the packets returned.
std::vector<std::string> Sent(Multiplexer& mux, LineClock::time_point now = {}) {
  std::vector<std::string> packets;
  mux.CheckTimeOuts(now);
  mux.Transmit(now, [&](std::string_view packet) { return packets.emplace_back(packet), true; });
  return packets;
}

TEST(Multiplexer, AcknowledgesInOrderAndAsksForWhatIsMissing) {
  Multiplexer mux;
  // The cases build on each other. Packet 1 comes before 0 and is refused, 0 is acknowledged, and
  // its repetition gets no answer. The loose packet is stored without one, so the next poll still
  // brings back the acknowledgement of 0. The last packet is shorter than a header.
  for (const auto& [packet, answers] : std::initializer_list<std::pair<std::string, std::vector<std::string>>>{
           {kPoll, {kResend}},
           {"\x02\x01late", {kResend}},
           {"\x02\x00one"s, {"\x06\x00"s}},
           {"\x02\x00one"s, {}},
           {"\x02\x80loose", {}},
           {kPoll, {"\x06\x00"s}},
           {"\x02", {}},
       }) {
    mux.Receive(packet);
    EXPECT_EQ(Sent(mux), answers) << packet;
  }
  EXPECT_EQ(mux.TakeRecord(), "one");
  EXPECT_EQ(mux.TakeRecord(), "loose");
  EXPECT_FALSE(mux.HasRecord());
}

TEST(Multiplexer, RefusesWhatItHasNoRoomForWithOneRequest) {
  Multiplexer mux;
  const std::string payload(Multiplexer::kMostPayload, 'x');
  // Two full records use up the room. Packet 2 is refused for that, 3 and 4 for being ahead, and
  // the three requests merge into one.
  for (char sequence = 0; sequence < 5; ++sequence) mux.Receive(std::string{2, sequence} + payload);
  EXPECT_THAT(Sent(mux), ElementsAre("\x06\x00"s, "\x06\x01", kResend));
}

TEST(Multiplexer, SpendsItsCreditAndResends) {
  Multiplexer mux;
  for (const char* record : {"x", "y", "z"}) mux.Send(record);
  EXPECT_FALSE(mux.HasCredit());
  Sent(mux);
  // This frees x and y and leaves z in sent_.
  mux.Receive("\x06\x01");
  EXPECT_TRUE(mux.HasCredit());
  EXPECT_THAT(Sent(mux), IsEmpty());
  mux.Receive("\x06\x01");
  EXPECT_THAT(Sent(mux), ElementsAre("\x02\x02z")) << "an acknowledgement that frees nothing";
  // The request moves z back to unsent_, and the acknowledgement finds it there before it goes out
  // again.
  mux.Receive(kResend);
  mux.Receive("\x06\x02");
  EXPECT_TRUE(mux.IsDrained());
}

TEST(Multiplexer, PollsSixTimesAndThenGivesUp) {
  Multiplexer mux;
  LineClock::time_point now;
  mux.Send("x");
  Sent(mux, now);
  EXPECT_THAT(Sent(mux, now + 2900ms), IsEmpty());
  now += 10min;  // A busy owner doesn't cost the peer its chances.
  // Each poll sets the packet's time anew, so the next is due exactly 3 seconds later. The seventh
  // time-out fails the channel instead of polling.
  for (int poll = 0; poll < 6; ++poll) EXPECT_THAT(Sent(mux, now += 3s), ElementsAre(kPoll));
  EXPECT_FALSE(mux.failed());
  EXPECT_THAT(Sent(mux, now += 3s), IsEmpty());
  EXPECT_TRUE(mux.failed());
}

TEST(Multiplexer, DeliversEverythingOnceOverALossyLine) {
  constexpr int kRecords = 2000, kPercentLost = 10;
  // The default seed makes the losses the same in every run.
  std::minstd_rand random;
  struct End {
    Multiplexer mux;
    int sent = 0, received = 0;
  } ends[2];
  // The other end keeps the default credit of 3, so both a narrow and a wide window are tried.
  ends[1].mux.SetCredit(Multiplexer::kMostCredit);
  for (LineClock::time_point now; ends[0].received < kRecords || ends[1].received < kRecords; now += 100ms)
    for (int side : {0, 1}) {
      // Acknowledgements and polls can be lost as well as data. The running number in each record
      // exposes a gap, a repetition or a swap.
      End &from = ends[side], &to = ends[1 - side];
      while (from.sent < kRecords && from.mux.HasCredit()) from.mux.Send(std::to_string(from.sent++));
      for (const std::string& packet : Sent(from.mux, now))
        if (random() % 100 >= kPercentLost) to.mux.Receive(packet);
      ASSERT_FALSE(from.mux.failed());
      while (to.mux.HasRecord()) ASSERT_EQ(to.mux.TakeRecord(), std::to_string(to.received++));
    }
}

}  // namespace
}  // namespace games
