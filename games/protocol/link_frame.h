// The frames in which messages travel between a client and the service. All fields are big-endian:
//
//   0  magic     7E AF
//   2  length    of the whole frame
//   4  checksum  the sum of the bytes from 8 on, modulo 1023
//   6  sequence  counts the sender's frames; 0 is always accepted, and makes the receiver start at 0 too
//   8  the message: kind, source port, destination port, body
//
// Nothing is resent here. The sequence only shows that a frame was lost, repeated or reordered.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "games/protocol/block.h"
#include "games/protocol/engine_message.h"

namespace games {

// One end of a link. A damaged frame is reported to the error list, and nothing more is read after it.
class LinkFramer {
 public:
  explicit LinkFramer(ErrorList& errors) : errors_(errors), send_(errors), receive_(errors) {}

  // The next frame to send, valid until the next call. Empty when the message doesn't fit.
  std::string_view Frame(const EngineMessage& message);

  // How many bytes the frame's current part lacks; 0 while a whole frame waits, and after damage.
  std::size_t needed() const { return needed_; }
  // Takes at most needed() bytes.
  void Feed(std::string_view bytes);
  bool HasFrame() const { return state_ == State::kComplete; }
  bool damaged() const { return state_ == State::kDamaged; }
  // Nothing without a whole frame. An unknown kind, or a body that is too short for its kind, counts as damage.
  std::optional<EngineMessage> Take();

 private:
  enum class State { kHeader, kBody, kComplete, kDamaged };
  static constexpr std::size_t kHeaderSize = 8;

  void CheckHeader();
  void Refuse(ErrorCode code, std::string_view text);

  ErrorList& errors_;
  Block send_, receive_;
  std::uint16_t send_sequence_ = 0, expected_sequence_ = 0, checksum_ = 0;
  State state_ = State::kHeader;
  std::size_t needed_ = kHeaderSize;
};

}  // namespace games
