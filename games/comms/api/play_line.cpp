/*
 * Packs game data into frames for the line's head module, unpacks what comes back, and runs the
 * handshakes around a game. A handshake has two phases: Probe repeats a signal until an answer
 * comes, then Settle answers leftover probes until the line is quiet. Both read through
 * ReceiveUntil, which adds a deadline and the abort flag to Receive. Events they don't act on are
 * lost.
 */
#include "games/comms/api/play_line.h"

#include <climits>
#include <thread>

#include "outside/line/game_frame.h"

namespace games {
namespace {

using namespace std::chrono_literals;

using outside::GameFrame;

constexpr std::uint8_t kHandshakeMark = 2;
constexpr std::size_t kSignalAt = 1, kValueAt = 2, kHandshakeSize = 4;
constexpr auto kProbeInterval = 1s, kProbeTimeout = 4s, kQuietTime = 2s, kLastPause = 1s;

// The size is checked before the first byte is read, and it also covers the later reads of bytes 1
// to 3.
bool IsHandshake(const tsEvent& event) {
  return event.kind == mtype::kData && event.source == GameFrame::kService && event.data.size() >= kHandshakeSize &&
         event.data[0] == kHandshakeMark;
}

}  // namespace

// Empty data is allowed and arrives as a kClunk. A partial write counts as failure.
bool PlayLine::Send(std::string_view data, int destination) {
  if (data.size() > kMaxGameData) return false;
  const std::string packet = GameFrame{.destination = destination, .payload = std::string(data)}.Encode();
  return head_.Write(packet) == int(packet.size());
}

tsEvent PlayLine::Receive() {
  std::array<char, outside::kMostPacket> packet;
  for (;;) {
    head_.Process();
    const int size = head_.Fetch(packet);
    // Eof counts only when nothing was fetched, so packets that came before the end are still
    // delivered.
    if (size < 0 || (size == 0 && head_.Eof() != 0)) return ErrorEvent(ts_error::kGameDataFailed);
    if (size == 0) return {};
    if (const std::optional<GameFrame> frame = GameFrame::Decode({packet.data(), std::size_t(size)})) {
      return {.kind = frame->payload.empty() ? mtype::kClunk : mtype::kData,
              .data = {frame->payload.begin(), frame->payload.end()},
              .destination = std::int16_t(frame->destination),
              .source = std::int16_t(frame->source)};
    }
  }
}

std::optional<int> PlayLine::StartHandshake() {
  const std::optional<tsEvent> answer = Probe(kStartProbe);
  if (!answer || !Settle(kStartProbe, kStartAnswer)) return std::nullopt;
  // Value bytes 5, 1 give 5 + 256 = 261.
  return answer->data[kValueAt] | answer->data[kValueAt + 1] << CHAR_BIT;
}

bool PlayLine::EndHandshake() { return Probe(kEndProbe) && Settle(kEndProbe, kEndAnswer); }

bool PlayLine::SendSignal(Signal signal) {
  return Send(std::string{kHandshakeMark, char(signal), 0, 0}, GameFrame::kService);
}

// Only a start answer will do for a start probe. For an end probe any handshake does.
std::optional<tsEvent> PlayLine::Probe(Signal probe) {
  const LineClock::time_point deadline = LineClock::now() + kProbeTimeout;
  // The deadline is checked only before a probe, so the last one still gets its full interval.
  while (LineClock::now() < deadline && SendSignal(probe)) {
    const LineClock::time_point next_probe = LineClock::now() + Pause(kProbeInterval);
    for (tsEvent event; (event = ReceiveUntil(next_probe)).kind != mtype::kNone;) {
      if (event.kind == mtype::kError) return std::nullopt;
      if (IsHandshake(event) && (probe == kEndProbe || event.data[kSignalAt] == kStartAnswer)) return event;
    }
  }
  return std::nullopt;
}

// Waits until no more probes and answers are under way.
bool PlayLine::Settle(Signal probe, Signal answer) {
  // Each probe or answer postpones quiet, so this fixed limit is what stops a service that never
  // ceases signalling.
  const LineClock::time_point give_up = engine_.AnswerDeadline();
  LineClock::time_point quiet = LineClock::now() + Pause(kQuietTime);
  for (tsEvent event; (event = ReceiveUntil(quiet)).kind != mtype::kNone;) {
    if (event.kind == mtype::kError || LineClock::now() >= give_up) return false;
    // Before the start, another player's data would be lost here. After the end it doesn't matter.
    if (probe == kStartProbe && event.kind == mtype::kData && event.source != GameFrame::kService) return false;
    if (!IsHandshake(event)) continue;
    const std::uint8_t signal = event.data[kSignalAt];
    // The service may still be waiting for an answer to its own probe.
    if (signal == probe) SendSignal(answer);
    if (signal == probe || signal == answer) quiet = LineClock::now() + Pause(kQuietTime);
  }
  std::this_thread::sleep_for(Pause(kLastPause));
  return true;
}

tsEvent PlayLine::ReceiveUntil(LineClock::time_point deadline) {
  while (LineClock::now() < deadline) {
    if (engine_.Is(TS_ABORT)) return ErrorEvent(ts_error::kAborted);
    if (tsEvent event = Receive(); event.kind != mtype::kNone) return event;
    // The wait is cut into short pieces so that a TS_ABORT from another thread is noticed.
    head_.Wait(std::min<Seconds>(deadline - LineClock::now(), Engine::kAbortInterval));
  }
  return {};
}

}  // namespace games
