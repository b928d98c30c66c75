// The handshakes that switch the line into play mode and back.
#include "games/comms/stack/mux_module.h"

namespace games {
namespace {

using namespace std::chrono_literals;

constexpr auto kRepetition = 1s, kQuiet = 2s, kLastWait = 3s;
constexpr auto kStartPatience = 4s, kEndPatience = 11s, kAnswerPatience = 10s;

}  // namespace

int CMuxModule::StartPlay() {
  if (!Propose(Handshake::kStartPlay, Handshake::kStartAgreed, kStartPatience)) return -1;
  return Agree(Handshake::kStartPlay, Handshake::kStartAgreed);
}

int CMuxModule::AnswerStartOfPlay() {
  WritePacket(HandshakePacket(Handshake::kStartAgreed));
  return Agree(Handshake::kStartPlay, Handshake::kStartAgreed);
}

int CMuxModule::EndPlay() {
  if (!Propose(Handshake::kEndPlay, Handshake::kEndAgreed, kEndPatience)) return -1;
  return Agree(Handshake::kEndPlay, Handshake::kEndAgreed);
}

int CMuxModule::AnswerEndOfPlay() {
  if (!AwaitHandshake(Handshake::kEndPlay, Handshake::kEndPlay, LineClock::now() + kAnswerPatience)) return -1;
  WritePacket(HandshakePacket(Handshake::kEndAgreed));
  return Agree(Handshake::kEndPlay, Handshake::kEndAgreed);
}

// Repeats the request until the peer agrees, or asks for the same.
bool CMuxModule::Propose(Handshake request, Handshake agreed, Seconds patience) {
  for (const auto deadline = LineClock::now() + patience; LineClock::now() < deadline && !settings_.aborted();) {
    if (!WritePacket(HandshakePacket(request))) return false;
    if (AwaitHandshake(request, agreed, LineClock::now() + Pause(kRepetition))) return true;
  }
  return false;
}

// All other packets are dropped.
std::optional<Handshake> CMuxModule::AwaitHandshake(Handshake one, Handshake other, LineClock::time_point deadline) {
  while (LineClock::now() < deadline && WaitUntil(deadline) >= 0) {
    const std::optional<Handshake> handshake = HandshakeOf(FetchPacket().value_or(""));
    if (handshake == one || handshake == other) return handshake;
  }
  return std::nullopt;
}

// Lets the repetitions of both sides die down, then switches the mode. A peer that never ends them is no reason to wait
// for ever.
int CMuxModule::Agree(Handshake request, Handshake agreed) {
  const auto latest = LineClock::now() + kAnswerPatience;
  while (LineClock::now() < latest) {
    const auto handshake = AwaitHandshake(request, agreed, LineClock::now() + Pause(kQuiet));
    if (!handshake) break;
    if (handshake == request) WritePacket(HandshakePacket(agreed));
  }
  const auto deadline = LineClock::now() + Pause(kLastWait);
  int waited = 0;
  while (waited == 0 && LineClock::now() < deadline) waited = WaitUntil(deadline);
  if (waited < 0) return -1;

  message_mode_ = request == Handshake::kEndPlay;
  if (message_mode_) {
    data_mode_ = false;
    mux_.Restart();
  }
  return 0;
}

}  // namespace games
