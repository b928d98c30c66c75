// The service's side of play mode, packet by packet and with the test's own clock.
#include <gmock/gmock.h>

#include "games/service/match.h"

namespace games::service {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;
using outside::GameFrame;
using testing::ElementsAre;
using testing::IsEmpty;

// A frame to seat -1 whose payload is four bytes; kind is the second and value the third.
std::string Probe(int source, char kind, char value = 0) { return GameFrame{-1, source, {2, kind, value, 0}}.Encode(); }

// A client with its own link and seat. It passes what the link reports on to the match, and the
// tests play the client's end by hand.
struct Player final : ClientLink::Listener {
  explicit Player(Match& match_) : match(match_) {
    unsetenv(kPauseDivisorVariable);
    link.BeginPlay(match.Seat(visitor));
    // Drops what the start of play put out, so that a test sees only later packets.
    Sent();
  }

  void OnMessage(const EngineMessage&) override {}
  void OnGameFrame(GameFrame frame) override { match.Route(visitor, std::move(frame)); }
  void OnGameLeft() override { match.Leave(visitor); }

  // Moves this player's clock on, lets the link work once and empties its output. The steps add
  // up: 2900ms and then 100ms make 3s.
  std::deque<std::string> Sent(LineClock::duration later = {}) {
    link.Work(now += later);
    std::deque<std::string> packets;
    outside::Deframer().Feed(std::exchange(link.output(), {}), packets);
    return packets;
  }
  std::deque<std::string> Answer(std::string_view packet) {
    link.Receive(outside::FramePacket(packet), now);
    return Sent();
  }

  Match& match;
  ClientLink link{*this};
  Visitor visitor{link};
  LineClock::time_point now;
};

TEST(Play, FramesGoToTheirSeatsOnceThoseListen) {
  Match match;
  Player one(match), two(match), three(match);
  for (Player* player : {&one, &two, &three}) EXPECT_THAT(player->Answer("\x07\x01"), ElementsAre("\x07\x02"));
  // Its first byte is that of a handshake, and its source is forged.
  EXPECT_THAT(one.Answer(GameFrame{0, 3, "x"}.Encode()), IsEmpty());
  // A probe is answered but doesn't make seat 2 listen yet. The x from seat 1 comes only with the
  // next frame, and carries source 1 in place of the forged 3.
  EXPECT_THAT(two.Answer(Probe(0, 3)), ElementsAre(Probe(-1, 4, 2)));
  EXPECT_THAT(two.Answer(GameFrame{1, 0, "only you"}.Encode()), ElementsAre(GameFrame{0, 1, "x"}.Encode()));
  EXPECT_THAT(one.Sent(), ElementsAre(GameFrame{1, 2, "only you"}.Encode()));

  // None of these may reach a player: no frame at all, a frame with bytes left over, and one for a
  // seat that nobody has.
  for (const std::string& junk :
       {"short"s, GameFrame{0, 0, "cut"}.Encode() + "more", GameFrame{9, 0, "nobody"}.Encode()})
    two.Answer(junk);
  two.Answer("\x07\x03");
  EXPECT_THAT(one.Sent(), ElementsAre(GameFrame{0, 2}.Encode())) << "seat 2 has left";
  EXPECT_THAT(three.Answer(GameFrame{1}.Encode()),
              ElementsAre(GameFrame{0, 1, "x"}.Encode(), GameFrame{0, 2}.Encode()));
}

TEST(Play, FramesAreRecordsUntilTheLineIsSwitched) {
  Match match;
  Player one(match), two(match);
  one.Answer("\x02\x00"s + GameFrame{2, 0, "to you"}.Encode());
  EXPECT_THAT(two.Answer("\x02\x00"s + GameFrame{1, 0, "to me"}.Encode()),
              ElementsAre("\x06\x00"s, "\x02\x01"s + GameFrame{2, 1, "to you"}.Encode()));
  EXPECT_THAT(one.Sent(), ElementsAre("\x02\x01"s + GameFrame{1, 2, "to me"}.Encode()));

  // A client that ends the play now gets what was held back, as after a game.
  one.link.Send(EngineMessage(MessageKind::Phello));
  EXPECT_THAT(one.Answer("\x07\x03"), ElementsAre("\x07\x04"));
  EXPECT_EQ(one.Sent(3s).size(), 1u);
  EXPECT_EQ(match.PlayerCount(), 1);
}

TEST(Play, MessagesAreHeldUntilTheEndIsAgreed) {
  Match match;
  Player player(match);
  const EngineMessage held(MessageKind::Phello, "held");
  player.link.Send(held);
  EXPECT_THAT(player.Sent(), IsEmpty());
  player.Answer("\x07\x01");
  EXPECT_THAT(player.Answer(Probe(0, 1)), ElementsAre(Probe(-1, 2)));
  EXPECT_THAT(player.Sent(2900ms), IsEmpty());
  // Silent at 2.9s, the link asks for the end 3s after the probe, and again a second later as it
  // has no answer.
  EXPECT_THAT(player.Sent(100ms), ElementsAre("\x07\x03"));
  EXPECT_THAT(player.Sent(1s), ElementsAre("\x07\x03"));
  EXPECT_THAT(player.Answer("\x07\x04"), IsEmpty());
  EXPECT_THAT(player.Sent(2s), IsEmpty());

  ErrorList errors;
  LinkFramer framer(errors);
  // Its result is dropped. It only moves the framer on, so that held is framed as the second
  // message.
  framer.Frame(EngineMessage(MessageKind::Pnowplay));
  EXPECT_THAT(player.Sent(1s), ElementsAre("\x02\x00"s.append(framer.Frame(held))))
      << "the multiplexer's numbers restart, those of the frames go on";
}

TEST(Play, AClientThatNeverAgreesToTheEndIsGivenUp) {
  Match match;
  Player player(match);
  player.Answer("\x07\x01");
  player.Answer(Probe(0, 1));
  // 20s after the probe the link still waits, and after 40s it is over.
  player.Sent(20s);
  EXPECT_FALSE(player.link.IsOver());
  player.Sent(20s);
  EXPECT_TRUE(player.link.IsOver());
}

}  // namespace
}  // namespace games::service
