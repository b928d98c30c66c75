/*
 * Wraps engine messages in numbered, checksummed frames and unwraps them from bytes that arrive in
 * pieces of any size. Feed collects the header, then the body; needed_ says how much the current
 * part still lacks, and Take returns the message and makes room for the next header. Both
 * directions share the error list, and a failed read leaves the framer in kDamaged, which nothing
 * here leaves again.
 */
#include "games/protocol/link_frame.h"

namespace games {
namespace {

constexpr int kMagic = 0x7EAF;
constexpr std::size_t kLengthAt = 2, kChecksumAt = 4;
constexpr std::size_t kMessageHeaderSize = 6;

int Checksum(std::string_view bytes) {
  constexpr int kModulus = 1023;
  int sum = 0;
  for (unsigned char byte : bytes) sum += byte;
  return sum % kModulus;
}

}  // namespace

std::string_view LinkFramer::Frame(const EngineMessage& message) {
  const std::size_t reports = errors_.count();
  send_.Reset();
  // Length and checksum are zero until the message is written and both can be known.
  for (int field : {kMagic, 0, 0, int(send_sequence_)}) send_.Put16(field);
  WriteMessage(send_, message);
  // A message that didn't fit uses up no sequence number, so the peer sees no gap.
  if (errors_.count() != reports) return {};
  ++send_sequence_;
  send_.Put16At(kLengthAt, int(send_.written().size()));
  send_.Put16At(kChecksumAt, Checksum(send_.written().substr(kHeaderSize)));
  return send_.written();
}

void LinkFramer::Feed(std::string_view bytes) {
  if (needed_ == 0) return;
  bytes = bytes.substr(0, needed_);
  receive_.Write(bytes);
  needed_ -= bytes.size();
  if (needed_ > 0) return;
  if (state_ == State::kHeader)
    CheckHeader();
  else if (Checksum(receive_.written().substr(kHeaderSize)) == checksum_)
    state_ = State::kComplete;
  else
    Refuse(ErrorCode::kCommunication, "bad message (crc)");
}

void LinkFramer::CheckHeader() {
  if (receive_.Get16() != kMagic) return Refuse(ErrorCode::kCommunication, "bad message (magic)");
  const std::size_t length = std::uint16_t(receive_.Get16());
  checksum_ = std::uint16_t(receive_.Get16());
  const auto sequence = std::uint16_t(receive_.Get16());
  if (sequence == 0)
    send_sequence_ = 0;
  else if (sequence != expected_sequence_)
    return Refuse(ErrorCode::kCommunication, "bad message (sequence)");
  expected_sequence_ = std::uint16_t(sequence + 1);
  // The least length is 8 + 6 = 14, which also keeps the subtraction below from wrapping and
  // leaves a body to wait for.
  if (length < kHeaderSize + kMessageHeaderSize || length > kBlockCapacity)
    return Refuse(ErrorCode::kBuffer, "buffer full");
  needed_ = length - kHeaderSize;
  state_ = State::kBody;
}

void LinkFramer::Refuse(ErrorCode code, std::string_view text) {
  errors_.Report(code, text);
  state_ = State::kDamaged;
  needed_ = 0;
}

std::optional<EngineMessage> LinkFramer::Take() {
  if (!HasFrame()) return std::nullopt;
  const std::size_t reports = errors_.count();
  // CheckHeader has already read the four header fields, so reading goes on at the message.
  EngineMessage message = ReadMessage(receive_);
  if (errors_.count() != reports) {
    state_ = State::kDamaged;
    return std::nullopt;
  }
  receive_.Reset();
  state_ = State::kHeader;
  needed_ = kHeaderSize;
  return message;
}

}  // namespace games
