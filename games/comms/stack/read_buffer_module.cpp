/*
 * Puts a one-buffer read-ahead between the modules above and below. Process or Read fills buffer_
 * from below through Hold, and Fetch hands the bytes out by shortening held_, a view into buffer_.
 * When buffering is off or raw mode is on, reads go straight to the next module.
 */
#include "games/comms/stack/read_buffer_module.h"

#include <algorithm>

namespace games {

bool CReadBufferModule::Hold(int size) {
  // A size of 0 or less, meaning no data or an error, leaves the view empty.
  held_ = {buffer_.data(), std::size_t(std::max(size, 0))};
  return size > 0;
}

int CReadBufferModule::Process() {
  if (!IsBuffering()) return next().Process();
  // Held bytes must be used up first, since a new fetch would overwrite the buffer they lie in.
  if (next().Nread() == 0 || !held_.empty()) return 0;
  return Hold(next().Fetch(buffer_)) ? 0 : -1;
}

int CReadBufferModule::Read(std::span<char> buffer) {
  if (!IsBuffering()) return next().Read(buffer);
  // Fetch takes at most what is held, so a request may span several refills: with 3 bytes held and
  // 10 wanted, it copies 3, refills and goes on with the other 7.
  for (std::span<char> rest = buffer; !rest.empty(); rest = rest.subspan(std::size_t(Fetch(rest))))
    if (held_.empty() && !Hold(next().Read(buffer_))) return -1;
  return int(buffer.size());
}

int CReadBufferModule::Fetch(std::span<char> buffer) {
  if (!IsBuffering()) return next().Fetch(buffer);
  const std::size_t count = held_.copy(buffer.data(), buffer.size());
  held_.remove_prefix(count);
  return int(count);
}

int CReadBufferModule::Nread() {
  const int below = next().Nread();
  // An error below doesn't hide held bytes: 5 held and -1 below give 5.
  return IsHolding() ? int(held_.size()) + std::max(below, 0) : below;
}

int CReadBufferModule::Eof() { return !IsHolding() && next().Eof(); }

int CReadBufferModule::Wait(Seconds time) { return IsHolding() ? int(held_.size()) : next().Wait(time); }

int CReadBufferModule::Ioctl(IoctlCode code, int value) {
  switch (code) {
    case IoctlCode::kBufferingOn:
      enabled_ = true;
      return 0;
    case IoctlCode::kBufferingOff:
      enabled_ = false;
      return 0;
    case IoctlCode::kRawMode:
      transparent_ = value != 0;
      break;
    // The rest of a game frame mustn't be taken for the start of a link frame.
    case IoctlCode::kEndPlay:
    case IoctlCode::kAnswerEndPlay:
      held_ = {};
      break;
    default:
      break;
  }
  return next().Ioctl(code, value);
}

}  // namespace games
