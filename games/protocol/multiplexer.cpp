/*
 * Delivers records in order over a line that may lose packets, by resending everything from the
 * first gap on. Send numbers a packet into unsent_, Transmit moves it to sent_ once the line takes
 * it, and an acknowledgement frees it or a resend request puts it back. On the receiving side only
 * the expected number is stored in records_, where it waits for TakeRecord. The owner calls
 * CheckTimeOuts before Transmit if a poll is to leave in the same round.
 */
#include "games/protocol/multiplexer.h"

#include <algorithm>
#include <iterator>

namespace games {
namespace {

enum PacketType : char { kData = 2, kPoll = 5, kAcknowledgement = 6, kHandshake = 7, kResend = 21 };

// kSequences has to be a power of two for the mask in Distance, and kUnsequenced is a bit that no
// number below 64 has set.
constexpr int kSequences = 64, kUnsequenced = 0x80;
constexpr std::size_t kMostControls = 60;
// Enough for two of the largest records: 2 * (2 + 2046) = 4096.
constexpr std::size_t kRecordRoom = 4096, kRecordOverhead = 2;
constexpr Seconds kTimeOut{3};
constexpr int kMostTimeOuts = 7;

// How far `sequence` is ahead of `other`: -32 to 31.
int Distance(int sequence, int other) {
  // The mask wraps the difference: 1 against 63 gives -62 & 63 = 2, so 2 ahead, and 63 against 1
  // gives 62, so 2 behind.
  const int ahead = (sequence - other) & (kSequences - 1);
  return ahead < kSequences / 2 ? ahead : ahead - kSequences;
}

}  // namespace

std::string HandshakePacket(Handshake handshake) { return {kHandshake, char(handshake)}; }

std::optional<Handshake> HandshakeOf(std::string_view packet) {
  if (packet.size() != Multiplexer::kHeaderSize || packet[0] != kHandshake) return std::nullopt;
  return Handshake(packet[1]);
}

Multiplexer::Control Multiplexer::ResendRequest() { return {kResend, 0}; }

void Multiplexer::Restart() {
  send_sequence_ = expected_sequence_ = 0;
  // With nothing received yet, a poll is answered by asking for everything.
  last_control_ = ResendRequest();
  unsent_.clear();
  sent_.clear();
  controls_.clear();
}

void Multiplexer::Receive(std::string_view packet) {
  if (packet.size() < kHeaderSize || packet.size() > kHeaderSize + kMostPayload) return;
  // Handshakes and unknown types match no case and are dropped; the owner recognises handshakes
  // with HandshakeOf.
  switch (packet[0]) {
    case kData:
      return ReceiveData(std::uint8_t(packet[1]), packet.substr(kHeaderSize));
    case kPoll:
      return AnswerPoll();
    case kAcknowledgement:
      return Acknowledged(packet[1]);
    case kResend:
      return ResendAll();
  }
}

void Multiplexer::AnswerPoll() {
  // An answer that still waits is newer than the last one sent, and says all there is to say.
  if (std::ranges::all_of(controls_, [](Control control) { return control.type == kPoll; })) Queue(last_control_);
}

void Multiplexer::ReceiveData(std::uint8_t sequence, std::string_view payload) {
  if (sequence & kUnsequenced) return void(Store(payload));
  const int distance = Distance(sequence, expected_sequence_);
  // A repeated packet gets no answer. If its acknowledgement was lost, the peer's poll brings that
  // out again.
  if (distance < 0) return;
  // The order matters: Store runs only for the expected packet, so nothing is kept out of turn. A
  // refusal for lack of room looks to the peer like a loss.
  if (distance > 0 || !Store(payload)) return Queue(ResendRequest());
  Queue({kAcknowledgement, char(expected_sequence_)});
  expected_sequence_ = (expected_sequence_ + 1) % kSequences;
}

bool Multiplexer::Store(std::string_view payload) {
  // An empty packet uses up a number and is acknowledged, but makes no record.
  if (payload.empty()) return true;
  if (!HasRoomFor(payload.size())) return false;
  record_bytes_ += kRecordOverhead + payload.size();
  records_.emplace_back(payload);
  return true;
}

bool Multiplexer::HasRoomFor(std::size_t payload) const {
  return record_bytes_ + kRecordOverhead + payload <= kRecordRoom;
}

std::string Multiplexer::TakeRecord() {
  std::string record = std::move(records_.front());
  records_.pop_front();
  record_bytes_ -= kRecordOverhead + record.size();
  return record;
}

void Multiplexer::Acknowledged(int sequence) {
  const auto release = [sequence](std::deque<DataPacket>& queue) {
    const std::size_t before = queue.size();
    while (!queue.empty() && Distance(sequence, queue.front().bytes[1]) >= 0) queue.pop_front();
    return before - queue.size();
  };
  // Acknowledgements are cumulative: with 0, 1 and 2 in sent_, a 1 frees the first two. Those in
  // unsent_ are newer, so they come into question only when sent_ is empty.
  std::size_t released = release(sent_);
  // Packets that wait to be sent again may have arrived after all.
  if (sent_.empty()) released += release(unsent_);
  // An acknowledgement that frees nothing is a repeated one, so the peer lacks what follows it.
  if (released == 0) ResendAll();
}

void Multiplexer::ResendAll() {
  // Sent packets are older than unsent ones and go in front, which keeps the numbers in order.
  unsent_.insert(unsent_.begin(), std::make_move_iterator(sent_.begin()), std::make_move_iterator(sent_.end()));
  sent_.clear();
}

void Multiplexer::Queue(Control control) {
  // One request is enough. The peer answers each with all its packets, which would each be refused again.
  if (control.type == kResend && !controls_.empty() && controls_.back().type == kResend) return;
  if (controls_.size() < kMostControls) controls_.push_back(control);
}

void Multiplexer::Send(std::string_view payload) {
  // The number is fixed here, so a resent packet keeps it and the peer can tell a repetition.
  unsent_.push_back({std::string{kData, char(send_sequence_)}.append(payload)});
  send_sequence_ = (send_sequence_ + 1) % kSequences;
}

std::string Multiplexer::UnsequencedPacket(std::string_view payload) {
  return std::string{kData, char(kUnsequenced)}.append(payload);
}

std::optional<LineClock::time_point> Multiplexer::NextTimeOut() const {
  if (sent_.empty() || failed_) return std::nullopt;
  // Packets enter sent_ in the order of their times, so the front one is due first.
  return sent_.front().sent + Pause(kTimeOut);
}

bool Multiplexer::CheckTimeOuts(LineClock::time_point now) {
  const std::optional<LineClock::time_point> due = NextTimeOut();
  if (!due || now < *due) return !failed_;
  // The next time-out counts from now. Else an owner that was busy for long would use up all polls at once.
  for (DataPacket& packet : sent_) {
    packet.sent = now;
    // The count stays with a packet when it is resent. The divisor cancels the shorter pause: at
    // 20, 140 time-outs of 0.15 seconds are still 21 seconds.
    failed_ |= ++packet.time_outs >= kMostTimeOuts * PauseDivisor();
  }
  if (!failed_) Queue({kPoll, 0});
  return !failed_;
}

void Multiplexer::Transmit(LineClock::time_point now, const std::function<bool(std::string_view)>& write) {
  // Controls go first, and a refused one stays queued and holds back the data too.
  for (; !controls_.empty(); controls_.pop_front()) {
    const Control control = controls_.front();
    if (!write(std::string{control.type, control.value})) return;
    // A poll isn't remembered, because a peer's poll asks for the last acknowledgement or resend
    // request.
    if (control.type != kPoll) last_control_ = control;
  }
  for (; !unsent_.empty() && write(unsent_.front().bytes); unsent_.pop_front())
    sent_.emplace_back(std::move(unsent_.front())).sent = now;
}

int Multiplexer::UnsentBytes() const {
  std::size_t bytes = 0;
  for (const DataPacket& packet : unsent_) bytes += packet.bytes.size();
  return int(bytes);
}

void Multiplexer::SetCredit(int credit) { credit_ = std::clamp(credit, 1, kMostCredit); }

}  // namespace games
