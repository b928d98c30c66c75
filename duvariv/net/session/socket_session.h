// One socket that never blocks: a connection, a listener, or a connection that a listener has accepted.
//
//   created -> looking up, connecting -> connected -> closed by Close -> ended, once `closed` has been called
//
// It lives on the windows' thread, where GetDispatcher() brings it its events and it calls its owner's handlers. No
// handler is called from within the owner's own call, but `event` from OnTimer. The owner may delete the session at
// any time, also in a handler; the socket is then closed without a word.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "duvariv/net/session/dispatcher.h"
#include "platform/base/async_socket.h"

namespace duvariv {

enum class SessionEvent {
  kConnected,    // or listening; ask for further events with SelectEvents
  kFailed,       // the status text says why; close the session
  kTimer,        // OnTimer was called
  kPeerClosing,  // while a read handler is running; `peer_closed` follows
};

// Any of them may be empty.
struct SocketHandlers {
  // The owner takes what it can from the front of `received`. `count` bytes were just added; 0 at the end of the data.
  std::function<void(std::string& received, std::size_t count)> data;
  // In place of `data`: the owner calls Receive itself, or accepts. It hears of more only after it has done so.
  std::function<void()> readable;
  std::function<void()> send_space;  // the pending output has fallen to kSendSpaceMark
  std::function<void()> sent_all;    // output that had to wait has left, or was dropped after a write error
  std::function<void(int error)> out_of_band;
  std::function<void(SessionEvent event)> event;
  // After all data was read. Without it, an error other than a reset is logged, and the session is closed.
  std::function<void(int error)> peer_closed;
  std::function<void()> closed;  // once, after Close
};

struct SocketTarget {
  // A raw session only looks the host up. It has no socket: its owner sends through platform/base/icmp.h.
  enum class Kind { kTcp, kUdp, kRaw };

  std::string host;     // a name, a dotted address, or one in square brackets; a listener binds to it
  std::string service;  // a name or a number; not for kRaw
  std::uint16_t default_port = 0;
  Kind kind = Kind::kTcp;

  // "host:port" names its own service.
  static SocketTarget Parse(std::string_view server, std::string_view service, std::uint16_t default_port,
                            Kind kind = Kind::kTcp);
};

class SocketSession {
 public:
  static constexpr std::size_t kSendSpaceMark = 500;
  static constexpr int kTransferEvents = FD_READ | FD_WRITE | FD_CLOSE;

  SocketSession(SocketTarget target, SocketHandlers handlers);
  // Takes the connection that waits at the listener. Check failed(); there is no kConnected.
  SocketSession(SocketSession& listener, SocketHandlers handlers);
  SocketSession(const SocketSession&) = delete;
  ~SocketSession();

  // Both answer with kConnected or kFailed. A listener's `readable` says that a connection waits.
  void Open();
  void Listen();
  void Close();  // in any state, any number of times; pending output is dropped
  bool IsOpen() const { return state_ == State::kOpening || state_ == State::kConnected; }

  // FD_ events. False after a failure, which is in the status text.
  [[nodiscard]] bool SelectEvents(int events);
  // What the socket doesn't take at once waits. Without a connection it is dropped.
  void SendText(std::string_view bytes);
  std::size_t pending_output() const { return output_.size() - output_sent_; }
  // The count; 0 when nothing waits, at the end of the data, and after an error, which closes a stream.
  std::size_t Receive(char* buffer, std::size_t size, bool quiet = false);
  void OnTimer();

  // Progress and failures since the last call, in whole lines, for the owner's log.
  std::string TakeStatusText() { return std::exchange(status_text_, {}); }
  bool failed() const { return failed_; }
  bool is_served() const { return is_served_; }  // A listener has accepted it.
  int last_error() const { return last_error_; }
  const SocketAddress& remote_address() const { return remote_; }
  SocketAddress LocalAddress() const;
  std::uint32_t bytes_sent() const { return bytes_sent_; }
  std::uint32_t bytes_received() const { return bytes_received_; }
  SOCKET socket() const { return socket_; }  // for options and sendto

  // Sessions that haven't been closed yet; going offline waits for 0.
  static int CountOpen();
  // Called for every event of every session that was opened here, so that an idle line can be told from a busy one.
  // What clients on this computer ask of our servers is no traffic on the line.
  static void SetActivityNotice(std::function<void()> notice);

 private:
  enum class State { kCreated, kOpening, kConnected, kClosed, kEnded };

  void SetState(State state);
  void Start();
  bool LookUpService();
  void Release();
  void OnLookupDone(int error, const HostEntry& entry);
  void MakeSocket();
  void Connect();
  void Bind();
  void OnSocketEvent(int event, int error);
  void OnWritable();
  void OnReadable();
  void OnPeerClosed(int error);
  void Flush();
  void Tell(SessionEvent event);
  void Note(unsigned text, int error);
  void ReportFailure(unsigned text, int error);

  SocketTarget target_;
  SocketHandlers handlers_;
  State state_ = State::kCreated;
  SOCKET socket_ = INVALID_SOCKET;
  SocketAddress remote_;
  unsigned lookup_ = 0;
  bool is_listener_ = false, is_served_ = false, failed_ = false;
  int last_error_ = 0;
  std::string status_text_;

  // A handler may show a dialog, under which further events arrive.
  bool reading_ = false, read_again_ = false;
  std::optional<int> deferred_close_;

  std::string received_, output_;
  std::size_t output_sent_ = 0;
  std::uint32_t bytes_sent_ = 0, bytes_received_ = 0;
  Lifetime lifetime_;
};

// The length of the first line, its LF included; 0 while it is incomplete. Without a LF, all counts as a line at the
// end of the data (`count` 0), or when it has grown very long.
std::size_t FindLineEnd(std::string_view received, std::size_t count);

}  // namespace duvariv
