/*
 * Turns the bytes of a module stack into engine messages and back. Ready lets Receive collect
 * bytes until the framer holds a frame, which Take then hands out, and Wait repeats this with
 * sleeps in between. broken_ is never cleared, so a channel that has failed stays failed.
 */
#include "games/comms/stack/link_channel.h"

#include <algorithm>
#include <array>

namespace games {

std::optional<EngineMessage> LinkChannel::Take() { return framer_.Take(); }

void LinkChannel::Put(const EngineMessage& message) {
  const std::string_view frame = framer_.Frame(message);
  // A message that gives no frame breaks the channel just as a failed write does.
  if (frame.empty() || io_.Write(frame) < 0) broken_ = true;
}

void LinkChannel::Receive() {
  std::array<char, kBlockCapacity> buffer;
  // Available also lets the multiplexer work, so it is called even while a frame waits.
  for (int available; (available = io_.Available()) > 0 && framer_.needed() > 0;) {
    // Never asks for more than the framer needs: with 10 bytes needed and 4 available it reads 4
    // and comes round again.
    const int count = io_.Read(std::span(buffer).first(std::min(framer_.needed(), std::size_t(available))));
    if (count < 0) {
      broken_ = true;
      return;
    }
    framer_.Feed({buffer.data(), std::size_t(count)});
    if (framer_.HasFrame()) return;
  }
}

int LinkChannel::Ready() {
  Receive();
  return LineFailed() || errors_.HasError() ? -1 : framer_.HasFrame();
}

std::optional<EngineMessage> LinkChannel::Wait(Seconds time) {
  const auto deadline = LineClock::now() + time;
  for (int ready; (ready = Ready()) >= 0;) {
    if (ready) return Take();
    const Seconds left = deadline - LineClock::now();
    if (left <= Seconds::zero()) break;
    // An error at the end of the line isn't reported, since the next Ready finds the end by
    // itself.
    if (io_.Wait(left) < 0 && !io_.AtEnd()) {
      errors_.Report(ErrorCode::kCommunication, "error while waiting");
      broken_ = true;
    }
  }
  return std::nullopt;
}

bool LinkChannel::LineFailed() { return broken_ || framer_.damaged() || (!framer_.HasFrame() && io_.AtEnd()); }

}  // namespace games
