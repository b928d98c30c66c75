// The service's end of one line: framing, multiplexer and link frames, and the way into play mode and back.
//
//   messages --BeginPlay--> announced --(7,1)--> playing --end probe--> ending --(7,4)--> quiet --> messages
//                            |                      '--------------------(7,3)--------------^
//                            '---------------------------------------------(7,3)--------------'
//
// From BeginPlay on, messages are held back until the line carries messages again. Game frames are records of the
// multiplexer while play is only announced, and then packets. It has no socket and no clock: its owner brings the bytes
// and the time.
#pragma once

#include <deque>
#include <optional>
#include <string>

#include "games/protocol/link_frame.h"
#include "games/protocol/multiplexer.h"
#include "outside/line/game_frame.h"

namespace games::service {

class ClientLink {
 public:
  using Time = LineClock::time_point;

  class Listener {
   public:
    virtual void OnMessage(const EngineMessage& message) = 0;
    virtual void OnGameFrame(outside::GameFrame frame) = 0;  // never a probe
    virtual void OnGameLeft() = 0;

   protected:
    ~Listener() = default;
  };

  explicit ClientLink(Listener& listener) : listener_(listener), framer_(errors_) {}

  void Receive(std::string_view bytes, Time now);
  // Does what is due, and puts what can be sent into the output.
  void Work(Time now);
  std::optional<Time> NextDue() const;
  std::string& output() { return output_; }

  void Send(const EngineMessage& message);
  // Sends Pnowplay. The seat answers the client's start probes.
  void BeginPlay(int seat);
  bool IsInPlay() const { return stage_ != Stage::kMessages; }
  void SendGameFrame(const outside::GameFrame& frame);

  // Nothing more is heard. The link is over once the client has acknowledged what was sent.
  void HangUp() { hanging_up_ = true; }
  bool IsHangingUp() const { return hanging_up_; }
  bool IsOver() const;

 private:
  enum class Stage { kMessages, kAnnounced, kPlaying, kEnding, kQuiet };

  // Records that wait to be sent, and the memory that they take.
  class Unsent {
   public:
    bool empty() const { return records_.empty(); }
    std::size_t bytes() const { return bytes_; }
    void Push(std::string_view record) { bytes_ += SizeOf(records_.emplace_back(record)); }
    std::string Pop() {
      std::string record = std::move(records_.front());
      records_.pop_front();
      bytes_ -= SizeOf(record);
      return record;
    }

   private:
    static std::size_t SizeOf(const std::string& record) { return sizeof record + record.size(); }

    std::deque<std::string> records_;
    std::size_t bytes_ = 0;
  };

  bool RunsMultiplexer() const { return stage_ == Stage::kMessages || stage_ == Stage::kAnnounced; }
  void ReadRecords();
  void OnHandshake(Handshake handshake, Time now);
  void OnPlayPacket(std::string_view packet, Time now);
  void AnswerProbe(char answer, int value);
  void LeaveGame(Stage next, Time due);
  void WorkEndOfPlay(Time now);
  void Write(std::string_view packet) { output_ += outside::FramePacket(packet); }

  Listener& listener_;
  ErrorList errors_;
  outside::Deframer deframer_;
  Multiplexer mux_;
  LinkFramer framer_;
  Unsent waiting_, held_;
  std::string output_;

  Stage stage_ = Stage::kMessages;
  int seat_ = 0;
  Time due_{}, give_up_{};  // while ending or quiet
  bool hanging_up_ = false, failed_ = false;
};

}  // namespace games::service
