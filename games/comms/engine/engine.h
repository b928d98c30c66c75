// The engine moves messages between the exports, the processes and the line.
//
//   exports -> queue U --+                      root      the line, CHAP and the login to the service
//   service -> link C ---+-> the newest of      init      the greeting
//              timer T --+   these processes    session   the player's login
//              queue I --+                      player    chat rooms and offers
//   tsRecv  <- queue A <-----                   room      a locker room
//
// Each process creates the next and hears of its end through queue I. One thread at a time runs the engine: the connect
// thread while there is one, else whoever holds the API lock. Only the flags may be used by others.
//
// That the link is gone shows in four places, each of which knows only its own part. Status joins them in TS_LINK_LOST.
//
//   Multiplexer::failed      the peer no longer acknowledges packets
//   CModule::Eof             the line has ended or its multiplexer has failed, and all that it brought has been read
//   LinkChannel::LineFailed  Eof, a damaged frame, or a failed read or write
//   ErrorList::HasError      a layer has reported a fault
#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "games/comms/engine/answer_queue.h"
#include "games/comms/engine/browse_table.h"
#include "games/comms/line/line.h"
#include "games/comms/stack/alarm_timer.h"
#include "games/comms/tscapi.h"
#include "games/protocol/server_message.h"

namespace games {

class RootProcess;

enum StateFlag : std::uint32_t {
  TS_STARTED = 0x01,
  TS_LOGGED_IN = 0x02,  // to the service; the player's login comes later
  TS_CONNECTING = 0x04,
  TS_ABORT = 0x08,
  TS_LINK_LOST = 0x10,  // Set also when the service doesn't answer in time.
  TS_SERVICE_FAILED = 0x20,
};

// What tsService sets.
struct ServiceSettings {
  std::string host, port = "7028", service = "28", notice_host = "noticehost", notice_port = "noticeport";
};

class Engine {
 public:
  // How often a sleeping thread looks at TS_ABORT.
  static constexpr auto kAbortInterval = std::chrono::milliseconds(50);

  Engine();
  ~Engine();

  bool Is(std::uint32_t flags) const { return (flags_ & flags) != 0; }
  // Returns whether this call has set any of them.
  bool Set(std::uint32_t flags) { return (flags_.fetch_or(flags) & flags) != flags; }
  void Clear(std::uint32_t flags) { flags_ &= ~flags; }

  // One of ts_tick.
  int Status();
  // Moves at most one message of each source but queue I. Returns the status from before.
  int Step();
  // Takes leave of the service if that is still possible, then does what Reset does.
  void Disconnect();
  // Ends the line and all processes but root, and drops every message and reader.
  void Reset();

  // False when there is no line or the message can't be encoded.
  bool Send(const ServerMessage& message);
  // Decodes a W2A. One that is damaged is reported to the caller.
  std::optional<ServerMessage> Decode(const EngineMessage& message);

  // The time by which the service has to answer what it is asked now.
  LineClock::time_point AnswerDeadline() const { return LineClock::now() + answer_timeout; }
  // Sleeps until the service sends a message, which is not routed. None after an abort, or when the link is lost; a
  // service that is silent until the deadline counts as lost.
  std::optional<EngineMessage> NextFromService(LineClock::time_point deadline);
  // Waits for one kind of message. Others are reported to the caller as protocol errors, but Pdisconnect ends the wait.
  std::optional<EngineMessage> WaitFor(MessageKind kind, LineClock::time_point deadline);
  // Why a wait came back without a message.
  int WaitError() const { return Is(TS_ABORT) ? ts_error::kAborted : ts_error::kLinkLost; }
  // Tells the caller of a Pdisconnect.
  void ReportDisconnect(const EngineMessage& message);

  ErrorList errors;
  MessageQueue notices;   // I
  AnswerQueue answers;    // A
  MessageQueue requests;  // U
  AlarmTimer timer;       // T
  LineSettings line_settings;
  CLine line;
  BrowseTable browse_table{*this};
  bool play_mode = false;
  bool carries_game_data = false;  // the line, from tsStartplay to tsEndplay

  ServiceSettings service;
  LineClock::duration answer_timeout = std::chrono::seconds(30);
  int unanswered = 0;  // requests about objects and lists, which the service answers in their order
  std::int32_t player_id = 0;
  std::string player_nickname;
  std::atomic<tsChunkCallback> chunk_callback = nullptr;
  std::atomic<tsFileCallback> file_callback = nullptr;

 private:
  void DispatchNotices();

  std::atomic<std::uint32_t> flags_ = 0;
  std::unique_ptr<RootProcess> root_;
};

}  // namespace games
