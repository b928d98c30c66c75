/*
 * Drives one socket by events on the windows' thread. Open posts Start, which finds the port and
 * then the address, at once or by a lookup, and MakeSocket goes on to bind or connect. From then
 * on each notice of the socket is posted to OnSocketEvent, which changes the state and calls the
 * handlers. A failure to open is told but doesn't close the session. As a handler may delete the
 * session, code that goes on after one asks a poster first whether it is still alive.
 */
#include "duvariv/net/session/socket_session.h"

#include <netinet/tcp.h>

#include <algorithm>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/net/session/socket_texts.h"
#include "duvariv/net/session/strings.h"
#include "platform/base/resources.h"

namespace duvariv {

using namespace core;

namespace {

constexpr std::size_t kReadSize = 8192;
// Keeps the length that is passed to send within an int.
constexpr std::size_t kLongestWrite = 1 << 20;
constexpr std::size_t kLongestUnfinishedLine = 24000;
constexpr int kBacklog = 5;
constexpr std::uint16_t kSignUpPort = 7758;  // no system lists this service

int g_open_sessions = 0;

std::function<void()>& ActivityNotice() {
  static std::function<void()> notice;
  return notice;
}

// A copy is called, since a handler may delete the session that holds it.
template <typename Handler, typename... Arguments>
void Call(Handler handler, Arguments&&... arguments) {
  if (handler) handler(std::forward<Arguments>(arguments)...);
}

std::string_view WithoutBrackets(std::string_view host) {
  return host.size() >= 2 && host.starts_with('[') && host.ends_with(']') ? host.substr(1, host.size() - 2) : host;
}

}  // namespace

// "mail.example:995" gives the host "mail.example", the service "995" and no default port. Without
// a colon, the service and port of the caller apply.
SocketTarget SocketTarget::Parse(std::string_view server, std::string_view service, std::uint16_t default_port,
                                 Kind kind) {
  server = Trim(server);
  if (const std::size_t colon = server.rfind(':'); colon != server.npos) {
    service = server.substr(colon + 1);
    server = server.substr(0, colon);
    default_port = 0;  // a port that was mistyped must not lead somewhere else
  }
  return {std::string(WithoutBrackets(server)), std::string(service), default_port, kind};
}

SocketSession::SocketSession(SocketTarget target, SocketHandlers handlers)
    : target_(std::move(target)), handlers_(std::move(handlers)) {}

// The connection exists already, so a served session skips the opening and is connected from the
// start.
SocketSession::SocketSession(SocketSession& listener, SocketHandlers handlers)
    : handlers_(std::move(handlers)), is_served_(true) {
  socket_ = accept(listener.socket_, &remote_);
  failed_ = socket_ == INVALID_SOCKET;
  if (failed_) {
    last_error_ = WSAGetLastError();
    return;
  }
  setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, 1);
  SetState(State::kConnected);
}

SocketSession::~SocketSession() { Release(); }

int SocketSession::CountOpen() { return g_open_sessions; }
void SocketSession::SetActivityNotice(std::function<void()> notice) { ActivityNotice() = std::move(notice); }

void SocketSession::SetState(State state) {
  // Counted out under the old state and in under the new one, so the total is right for any
  // change, even to the same state.
  g_open_sessions -= IsOpen();
  state_ = state;
  g_open_sessions += IsOpen();
}

// ---- Opening

void SocketSession::Open() {
  if (state_ != State::kCreated) return;
  SetState(State::kOpening);
  // Posted, so that no handler is called before Open has returned.
  lifetime_.Post([this] { Start(); });
}

void SocketSession::Listen() {
  is_listener_ = true;
  Open();
}

void SocketSession::Start() {
  // The session may have been closed before the posted work got its turn.
  if (state_ != State::kOpening || !LookUpService()) return;
  const std::string_view host = WithoutBrackets(target_.host);
  if (std::optional<std::uint32_t> address = ParseDotted(host)) {
    remote_.host = *address;
    return MakeSocket();
  }
  status_text_ += LoadString(text::kTranslatingHost);
  lookup_ =
      StartGetHostByName(std::string(host), [this, post = lifetime_.poster()](unsigned, int error, HostEntry entry) {
        post([this, error, entry = std::move(entry)] { OnLookupDone(error, entry); });
      });
}

bool SocketSession::LookUpService() {
  // A raw socket has no ports.
  if (target_.kind == SocketTarget::Kind::kRaw) return true;
  // A number above 65535, such as "70000", isn't taken as a port and is looked up as a name
  // instead.
  if (std::optional<std::uint32_t> number = ParseWholeNumber(target_.service); number && *number <= 0xFFFF) {
    remote_.port = static_cast<std::uint16_t>(*number);
    return true;
  }
  const int error =
      GetServicePort(target_.service, target_.kind == SocketTarget::Kind::kTcp ? "tcp" : "udp", &remote_.port);
  if (error == 0) return true;
  // Zero also stands for a service that was given behind a colon, so "host:pop33" fails here if no
  // such service is known.
  if (target_.default_port == 0) {
    ReportFailure(text::kUnknownService, error);
    return false;
  }
  remote_.port = target_.default_port;
  if (remote_.port != kSignUpPort) status_text_ += FormatRes(text::kServiceAssumed, target_.service, remote_.port);
  return true;
}

void SocketSession::OnLookupDone(int error, const HostEntry& entry) {
  // The lookup is over, so Release must not cancel it any more.
  lookup_ = 0;
  // Close may have come after the answer was posted.
  if (state_ != State::kOpening) return;
  Call(ActivityNotice());
  // An answer without an error may still hold no address, and gets an error number of its own
  // here.
  if (error != 0 || entry.addresses.empty()) return ReportFailure(text::kHostNotFound, error ? error : WSANO_DATA);
  remote_.host = entry.addresses.front();
  MakeSocket();
}

void SocketSession::MakeSocket() {
  using enum SocketTarget::Kind;
  if (!is_listener_) status_text_ += FormatRes(text::kHostAddress, DottedText(remote_.host));
  // No socket is made here for the raw kind; it counts as connected right away.
  if (target_.kind == kRaw) return OnSocketEvent(FD_CONNECT, 0);
  socket_ = CreateSocket(target_.kind == kTcp ? SOCK_STREAM : SOCK_DGRAM);
  if (socket_ == INVALID_SOCKET) return ReportFailure(text::kNoSocket, WSAGetLastError());
  // Asked for before connecting or listening, so that no early event is missed. SelectEvents has
  // already noted its own failure, hence no message here.
  if (!SelectEvents(is_listener_ ? FD_ACCEPT : FD_CONNECT | FD_CLOSE)) return ReportFailure(0, last_error_);
  is_listener_ ? Bind() : Connect();
}

void SocketSession::Connect() {
  if (target_.kind == SocketTarget::Kind::kTcp) setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, 1);
  // A connection made at once takes the same path as one that is reported later.
  if (connect(socket_, remote_) == 0) return OnSocketEvent(FD_CONNECT, 0);
  const int error = WSAGetLastError();
  // The usual case: the attempt goes on, and FD_CONNECT will tell how it ended.
  if (error != WSAEWOULDBLOCK) return ReportFailure(text::kCannotConnect, error);
  status_text_ += LoadString(text::kTryingToConnect);
}

void SocketSession::Bind() {
  setsockopt(socket_, SOL_SOCKET, SO_REUSEADDR, 1);  // connections of the last run may still linger
  if (bind(socket_, remote_) != 0) return ReportFailure(text::kBindError, WSAGetLastError());
  if (listen(socket_, kBacklog) != 0) return ReportFailure(text::kListenError, WSAGetLastError());
  status_text_ += LoadString(text::kListening);
  // Only the event is told. The state stays kOpening, so a listener can neither receive nor send.
  Tell(SessionEvent::kConnected);
}

bool SocketSession::SelectEvents(int events) {
  auto notice = [this, post = lifetime_.poster()](SOCKET, int event, int error) {
    post([this, event, error] { OnSocketEvent(event, error); });
  };
  if (SelectSocketEvents(socket_, events, notice) == 0) return true;
  Note(text::kSelectFailure, WSAGetLastError());
  return false;
}

// ---- Events

void SocketSession::OnSocketEvent(int event, int error) {
  // A notice that was posted before Close may still arrive after it.
  if (!IsOpen()) return;
  // Only connections that were opened from here count as activity, not listeners or the clients
  // they serve.
  if (!is_listener_ && !is_served_) Call(ActivityNotice());
  switch (event) {
    case FD_CONNECT:
      if (error != 0) return ReportFailure(0, error);
      SetState(State::kConnected);
      return Tell(SessionEvent::kConnected);
    case FD_ACCEPT:
      return Call(handlers_.readable);
    case FD_READ:
      return OnReadable();
    case FD_WRITE:
      return OnWritable();
    case FD_OOB:
      return Call(handlers_.out_of_band, error);
    case FD_CLOSE:
      // A handler that shows a dialog lets further events in while it is still reading. The close
      // then waits for the loop in OnReadable, so that data which came before it isn't lost.
      if (!reading_) return OnPeerClosed(error);
      deferred_close_ = error;
      return Tell(SessionEvent::kPeerClosing);
  }
}

void SocketSession::OnReadable() {
  // A nested call only leaves this mark and returns, and the outer loop goes round once more. So
  // handlers are never entered twice, and no event is forgotten.
  read_again_ = true;
  if (reading_) return;
  const Lifetime::Poster self = lifetime_.poster();
  reading_ = true;
  while (std::exchange(read_again_, false) && IsOpen()) {
    if (handlers_.readable) {
      Call(handlers_.readable);
    } else {
      char buffer[kReadSize];
      const std::size_t count = Receive(buffer, sizeof buffer);
      received_.append(buffer, count);
      if (count > 0) Call(handlers_.data, received_, count);
    }
    // The members are gone if the handler deleted the session, so not even the flag below may be
    // reset.
    if (!self.IsAlive()) return;
  }
  reading_ = false;
  if (deferred_close_ && IsOpen()) OnPeerClosed(*std::exchange(deferred_close_, std::nullopt));
}

void SocketSession::OnPeerClosed(int error) {
  const Lifetime::Poster self = lifetime_.poster();
  if (error != 0) last_error_ = error;
  // A count of zero says that nothing more will come, so that a last line without an end can be
  // taken, too.
  if (!handlers_.readable) Call(handlers_.data, received_, std::size_t{0});
  if (!self.IsAlive()) return;
  // Whoever handles this event has to call Close as well; it is done below only without such a
  // handler.
  if (handlers_.peer_closed) return Call(handlers_.peer_closed, error);
  if (error == 0 || error == WSAECONNRESET)
    status_text_ += LoadString(error ? text::kResetByPeer : text::kClosedByPeer);
  else
    Note(text::kErrorOnClosing, error);
  Close();
}

void SocketSession::OnWritable() {
  const std::size_t before = pending_output();
  if (before == 0) return;
  const Lifetime::Poster self = lifetime_.poster();
  Flush();
  // Told only when the amount falls past the mark, not at each write below it.
  if (before > kSendSpaceMark && pending_output() <= kSendSpaceMark) Call(handlers_.send_space);
  // Asked anew, since the handler before may have deleted the session or added output.
  if (self.IsAlive() && pending_output() == 0) Call(handlers_.sent_all);
}

void SocketSession::OnTimer() { Tell(SessionEvent::kTimer); }
void SocketSession::Tell(SessionEvent event) { Call(handlers_.event, event); }

// ---- Data

std::size_t SocketSession::Receive(char* buffer, std::size_t size, bool quiet) {
  if (state_ != State::kConnected) return 0;
  const int count = recv(socket_, buffer, static_cast<int>(size));
  if (count > 0) {
    bytes_received_ += static_cast<std::uint32_t>(count);
    return static_cast<std::size_t>(count);
  }
  const int error = count == 0 ? 0 : WSAGetLastError();
  if (error == 0 || error == WSAEWOULDBLOCK) return 0;  // the end of the data is an event of its own
  last_error_ = error;
  if (!quiet && error == WSAECONNRESET) status_text_ += LoadString(text::kResetByPeer);
  if (!quiet && error != WSAECONNRESET) Note(text::kReadError, error);
  // On other kinds of socket an error may concern a single packet, so they stay open.
  if (target_.kind == SocketTarget::Kind::kTcp) Close();
  return 0;
}

void SocketSession::SendText(std::string_view bytes) {
  if (state_ != State::kConnected || bytes.empty()) return;
  const bool was_empty = pending_output() == 0;
  output_ += bytes;
  // If output was waiting already, the next FD_WRITE sends the new bytes behind it, which keeps
  // their order.
  if (was_empty) Flush();
}

void SocketSession::Flush() {
  while (pending_output() > 0) {
    const int count =
        send(socket_, output_.data() + output_sent_, static_cast<int>(std::min(pending_output(), kLongestWrite)));
    // The socket is full. What is left stays in place behind output_sent_ until FD_WRITE calls
    // this again.
    if (count < 0 && WSAGetLastError() == WSAEWOULDBLOCK) return;
    if (count < 0) {
      Note(text::kWriteError, WSAGetLastError());
      failed_ = true;
      break;
    }
    output_sent_ += static_cast<std::size_t>(count);
    bytes_sent_ += static_cast<std::uint32_t>(count);
  }
  // Reached when all is sent, and also after an error, which drops the rest.
  output_.clear();
  output_sent_ = 0;
}

// ---- Closing

void SocketSession::Release() {
  // Each handle is cleared as it is passed on, so the destructor can call this again after Close
  // without releasing anything twice.
  if (lookup_ != 0) CancelLookup(std::exchange(lookup_, 0));
  if (socket_ != INVALID_SOCKET) closesocket(std::exchange(socket_, INVALID_SOCKET));
  output_.clear();
  output_sent_ = 0;
  SetState(State::kClosed);
}

void SocketSession::Close() {
  if (state_ == State::kClosed || state_ == State::kEnded) return;
  Release();
  // The handler is called later, since Close may itself be called from a handler. Until then the
  // state is kClosed, and a second Close does nothing. If the session is deleted first, the
  // handler isn't called at all.
  lifetime_.Post([this] {
    SetState(State::kEnded);
    Call(handlers_.closed);
  });
}

// ---- Reports

void SocketSession::Note(unsigned message, int error) {
  last_error_ = error;
  status_text_ += SocketErrorText(message, error);
}

// The state is left alone, so the session counts as open until its owner closes it. The event
// comes last, as its handler may delete the session.
void SocketSession::ReportFailure(unsigned message, int error) {
  last_error_ = error;
  failed_ = true;
  status_text_ += FormatRes(text::kConnectionFailed, SocketErrorText(message, error));
  Tell(SessionEvent::kFailed);
}

SocketAddress SocketSession::LocalAddress() const {
  SocketAddress address;
  getsockname(socket_, &address);
  return address;
}

// Tells how many bytes to take, or 0 to wait for more. "ab\ncd" gives 3; the "cd" that remains
// gives 0 while data still comes, and 2 once the count is zero. Beyond 24000 bytes without a line
// end, everything is taken, so that the buffer can't grow without limit.
std::size_t FindLineEnd(std::string_view received, std::size_t count) {
  if (const std::size_t end = received.find('\n'); end != received.npos) return end + 1;
  return count == 0 || received.size() > kLongestUnfinishedLine ? received.size() : 0;
}

}  // namespace duvariv
