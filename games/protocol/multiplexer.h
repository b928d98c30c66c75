// The reliable, ordered channel of records that client and service run over a line's packets.
//
//   02 s payload   data; s is 0 to 63, or 80 for a packet that isn't acknowledged
//   05 00          poll: repeat your last control packet
//   06 s           the data packets up to s have arrived in order
//   07 h           a handshake of play mode
//   15 00          send again whatever isn't acknowledged
//
// This class has no line and no clock of its own: its owner brings the packets and the time.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "games/protocol/line_clock.h"

namespace games {

enum class Handshake : char { kStartPlay = 1, kStartAgreed = 2, kEndPlay = 3, kEndAgreed = 4 };

std::string HandshakePacket(Handshake handshake);
// Only packets of two bytes are handshakes, since a game frame can begin with the same byte.
std::optional<Handshake> HandshakeOf(std::string_view packet);

class Multiplexer {
 public:
  static constexpr int kHeaderSize = 2;
  static constexpr int kMostPayload = 2046;
  static constexpr int kDefaultCredit = 3, kMostCredit = 10;

  // Numbers restart and unsent data is dropped, as after a game. The credit and the received records stay.
  void Restart();

  void Receive(std::string_view packet);
  // A record that finds no room is refused, and the peer has to send it again.
  bool HasRoomFor(std::size_t payload) const;
  bool HasRecord() const { return !records_.empty(); }
  const std::string& NextRecord() const { return records_.front(); }
  std::string TakeRecord();

  int WaitingPackets() const { return int(sent_.size() + unsent_.size()); }  // those that aren't acknowledged
  bool HasCredit() const { return WaitingPackets() < credit_; }
  // Queues a record of at most kMostPayload bytes. The caller minds the credit.
  void Send(std::string_view payload);
  static std::string UnsequencedPacket(std::string_view payload);

  // Polls the peer when acknowledgements are overdue. False once it has been silent for 21 seconds.
  bool CheckTimeOuts(LineClock::time_point now);
  std::optional<LineClock::time_point> NextTimeOut() const;
  // Offers the waiting packets to `write`, until that returns false because the line has no room.
  void Transmit(LineClock::time_point now, const std::function<bool(std::string_view packet)>& write);

  bool failed() const { return failed_; }
  bool IsDrained() const { return sent_.empty() && unsent_.empty() && controls_.empty(); }
  int UnsentBytes() const;
  int credit() const { return credit_; }
  void SetCredit(int credit);

 private:
  struct DataPacket {
    std::string bytes;
    LineClock::time_point sent;
    int time_outs = 0;
  };
  struct Control {
    char type, value;
  };

  void AnswerPoll();
  void ReceiveData(std::uint8_t sequence, std::string_view payload);
  bool Store(std::string_view payload);
  void Acknowledged(int sequence);
  void ResendAll();
  void Queue(Control control);
  static Control ResendRequest();

  int send_sequence_ = 0, expected_sequence_ = 0, credit_ = kDefaultCredit;
  bool failed_ = false;
  Control last_control_ = ResendRequest();
  std::deque<DataPacket> unsent_, sent_;
  std::deque<Control> controls_;
  std::deque<std::string> records_;
  std::size_t record_bytes_ = 0;
};

}  // namespace games
