// Players who don't take what the service sends them must not use up its memory.
#include <gtest/gtest.h>

#include <functional>

#include "games/service/client_link.h"

namespace games::service {
namespace {

using outside::GameFrame;

// Stands for the client and is the link's listener too. It ignores all that it is told and never
// takes anything from the output, so whatever is sent piles up in the link.
struct Player final : ClientLink::Listener {
  void OnMessage(const EngineMessage&) override {}
  void OnGameFrame(GameFrame) override {}
  void OnGameLeft() override {}

  void Do(Handshake handshake) { link.Receive(outside::FramePacket(HandshakePacket(handshake)), {}); }

  ClientLink link{*this};
};

TEST(HostilePlayers, WhoeverReadsNothingIsGivenUpAfterSomeMegabytes) {
  // This is four times the 4 MB that the link allows. Roughly 2,800 sends of 1500 bytes should be
  // enough to end it.
  constexpr std::size_t kSize = 1500, kMuch = 16 << 20;
  const std::string text(kSize, 'x');
  const auto send_message = [&](Player& player) { player.link.Send(EngineMessage(MessageKind::Phello, text)); };
  const auto send_frame = [&](Player& player) { player.link.SendGameFrame({.destination = 1, .payload = text}); };
  const struct {
    const char* what;
    bool is_in_game, has_line;
    std::function<void(Player&)> send;
  } cases[] = {
      {"answers", false, false, send_message},
      {"notices during a game", true, true, send_message},
      {"frames of a game that he doesn't enter", true, false, send_frame},
      {"frames of his game", true, true, send_frame},
  };
  for (const auto& [what, is_in_game, has_line, send] : cases) {
    Player player;
    if (is_in_game) player.link.BeginPlay(1);
    // The handshake moves the link from announced to playing. Without it, game frames are queued
    // as records instead of being written out.
    if (has_line) player.Do(Handshake::kStartPlay);
    std::size_t sent = 0;
    for (; sent < kMuch && !player.link.IsOver(); sent += kSize) {
      send(player);
      // The time stands still, so it is the unread amount and not a time-out that has to end the
      // link.
      player.link.Work({});
    }
    EXPECT_LT(sent, kMuch) << what;
  }
}

}  // namespace
}  // namespace games::service
