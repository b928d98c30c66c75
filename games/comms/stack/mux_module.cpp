/*
 * Carries packets between the modules above and the device, with a Multiplexer that keeps track of
 * credit, acknowledgements and time-outs. Process does the work: it feeds arrived packets to mux_,
 * checks the time-outs and sends what is due. No thread runs it, so reads, writes and waits for
 * credit call it themselves, and a caller that only sleeps in Wait has to call it in between.
 * While IsBypassed holds, mux_ is left alone and calls go to the next module.
 */
#include "games/comms/stack/mux_module.h"

#include <algorithm>
#include <array>
#include <utility>

#include "outside/line/framing.h"

namespace games {
namespace {

using namespace std::chrono_literals;

// The longest single sleep in WaitUntil, so an abort is noticed within about 50 ms.
constexpr auto kAbortCheck = 50ms;
constexpr auto kCreditPatience = 9s;  // without an acknowledgement
constexpr int kDataModeDrainSeconds = 3;
// What Control answers: the size of a request that is never sent.
constexpr int kIoctlRequestSize = 7, kConfigRequestOverhead = 4;

}  // namespace

int CMuxModule::Start() {
  if (const int result = PassThroughModule::Start()) return result;
  // A new multiplexer, so nothing queued or counted on an earlier line reaches this one.
  mux_ = {};
  message_mode_ = true;
  raw_ = data_mode_ = false;
  return 0;
}

int CMuxModule::Read(std::span<char> buffer) {
  if (IsBypassed()) return next().Read(buffer);
  for (;;) {
    // Fetch runs Process, so the multiplexer keeps working while Read waits. A failure isn't 0
    // either and ends the loop too.
    if (const int count = Fetch(buffer)) return count;
    if (WaitUntil(LineClock::now() + 1s) < 0) return -1;
  }
}

int CMuxModule::Fetch(std::span<char> buffer) {
  if (IsBypassed()) return next().Fetch(buffer);
  const int size = Nread();
  if (size <= 0) return size;
  // The record stays in mux_, so the caller can try again with a larger buffer.
  if (std::size_t(size) > buffer.size()) return -1;
  return int(mux_.TakeRecord().copy(buffer.data(), buffer.size()));
}

int CMuxModule::Write(std::string_view data) {
  if (IsBypassed()) return next().Write(data);
  // Process comes first, so acknowledgements that have already arrived can give credit before the
  // wait below.
  if (data.size() > Multiplexer::kMostPayload || Process() < 0) return -1;
  if (data_mode_) return WritePacket(Multiplexer::UnsequencedPacket(data)) ? int(data.size()) : -1;
  if (!AwaitCredit()) return -1;
  mux_.Send(data);
  return Process() < 0 ? -1 : int(data.size());
}

int CMuxModule::Writev(std::span<const std::string_view> pieces) { return Write(JoinPieces(pieces)); }

// What has arrived is still handed out after a failure, since it may say why the service hung up.
int CMuxModule::Nread() {
  if (IsBypassed()) return next().Nread();
  const int result = Process();
  if (mux_.HasRecord()) return int(mux_.NextRecord().size());
  return result < 0 || Eof() ? -1 : 0;
}

int CMuxModule::Nwrite() {
  if (IsBypassed()) return next().Nwrite();
  if (Process() < 0) return -1;
  if (data_mode_) return next().Nwrite() - Multiplexer::kHeaderSize;
  return mux_.HasCredit() ? Multiplexer::kMostPayload : 0;
}

int CMuxModule::Eof() {
  if (IsBypassed()) return next().Eof();
  return !mux_.HasRecord() && (mux_.failed() || next().Eof());
}

int CMuxModule::Process() {
  if (IsBypassed()) return next().Process();
  while (const std::optional<std::string> packet = FetchPacket()) {
    // Returns at once, so that no packet after the request reaches mux_, which has no part in play
    // mode.
    if (HandshakeOf(*packet) == Handshake::kStartPlay) return AnswerStartOfPlay();
    mux_.Receive(*packet);
  }
  const LineClock::time_point now = LineClock::now();
  // Checked after the packets are taken in, so an answer already waiting in the device counts
  // before the peer is given up.
  if (!mux_.CheckTimeOuts(now)) return -1;
  mux_.Transmit(now, [this](std::string_view packet) { return WritePacket(packet); });
  return 0;
}

int CMuxModule::Wait(Seconds time) {
  if (IsBypassed()) return next().Wait(time);
  // A record that mux_ already holds has left the device, so sleeping on the device could miss it.
  if (mux_.HasRecord()) return int(mux_.NextRecord().size());
  // Asked for 10 s with a time-out due in 2 s, it sleeps 2 s, so the caller gets to Process in
  // time.
  if (const auto due = mux_.NextTimeOut()) time = std::min<Seconds>(time, *due - LineClock::now());
  return next().Wait(time);
}

// Waits for a packet, for at most a short while. Negative when the line has ended or the caller aborts.
int CMuxModule::WaitUntil(LineClock::time_point deadline) {
  if (settings_.aborted()) return -1;
  return next().Wait(std::min<Seconds>(deadline - LineClock::now(), kAbortCheck));
}

std::optional<std::string> CMuxModule::FetchPacket() {
  std::array<char, outside::kMostPacket> buffer;
  const int size = next().Fetch(buffer);
  // An error looks like an empty device here, so the loop in Process just ends.
  if (size <= 0) return std::nullopt;
  return std::string(buffer.data(), std::size_t(size));
}

bool CMuxModule::WritePacket(std::string_view packet) {
  // Asks for room first, so a packet that can't go out whole isn't begun.
  return next().Nwrite() >= int(packet.size()) && next().Write(packet) == int(packet.size());
}

// Other packets are no progress: two sides that keep asking for one another's packets would go on for ever.
bool CMuxModule::AwaitCredit() {
  int waiting = mux_.WaitingPackets();
  for (auto deadline = LineClock::now() + kCreditPatience; !mux_.HasCredit();) {
    // Process may have answered a start of play, which clears message_mode_. The write then fails,
    // since its packet belongs to the mode that has ended.
    if (WaitUntil(deadline) < 0 || LineClock::now() > deadline || Process() < 0 || !message_mode_) return false;
    // Only a falling count renews the 9 s: from 5 waiting packets to 4 it does, from 4 to 4 or 5
    // it doesn't.
    if (mux_.WaitingPackets() < std::exchange(waiting, mux_.WaitingPackets()))
      deadline = LineClock::now() + kCreditPatience;
  }
  return true;
}

int CMuxModule::Drain(int extra_seconds) {
  // One second is added, so even 0 leaves time for an answer, and the 3 s for data mode become 4.
  const auto deadline = LineClock::now() + std::chrono::seconds(extra_seconds + 1);
  while (!IsBypassed()) {
    if (Process() < 0) return -1;
    if (mux_.IsDrained()) break;
    if (LineClock::now() > deadline || WaitUntil(deadline) < 0) return -1;
  }
  return 0;
}

int CMuxModule::Ioctl(IoctlCode code, int value) {
  switch (code) {
    case IoctlCode::kLoggedIn:
      return 0;
    case IoctlCode::kDrain:
      return Drain(value);
    case IoctlCode::kGetDataMode:
      return data_mode_;
    case IoctlCode::kSetDataMode:
      // The result is ignored: the mode changes even when packets are still unacknowledged.
      Drain(kDataModeDrainSeconds);
      data_mode_ = value != 0;
      return 0;
    case IoctlCode::kGetCredit:
      return mux_.credit();
    case IoctlCode::kSetCredit:
      mux_.SetCredit(value);
      return 0;
    case IoctlCode::kRawMode:
      raw_ = value != 0;
      // Raw mode is passed on to the modules below, while kMuxRawMode switches this one alone.
      return next().Ioctl(code, value);
    case IoctlCode::kMuxRawMode:
      raw_ = value != 0;
      return 0;
    case IoctlCode::kUnsentBytes:
      return mux_.UnsentBytes() + next().Ioctl(code, value);
    case IoctlCode::kStartPlay:
      // In play mode already, so no second handshake is made.
      return message_mode_ ? StartPlay() : 0;
    case IoctlCode::kEndPlay:
      // Without a game, the service still has to hear that there will be none. It then sends what it held back.
      return EndPlay() == 0 || message_mode_ ? 0 : -1;
    case IoctlCode::kAnswerEndPlay:
      return message_mode_ ? 0 : AnswerEndOfPlay();
    default:
      return next().Ioctl(code, value);
  }
}

int CMuxModule::Control(IoctlCode, int) { return kIoctlRequestSize; }

// A text of 10 characters gives 14.
int CMuxModule::Control(ConfigCode, std::string_view text) { return int(text.size()) + kConfigRequestOverhead; }

}  // namespace games
