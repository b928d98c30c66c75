/*
 * Serves the games' requests on one thread, which accepts callers, polls them and passes the
 * owner's requests on to the device. owner_ is the socket of the one caller that has the line:
 * Answer grants it on kTake when it is free, and kReturn or Drop frees it. callers_ and owner_
 * need no lock, as only the thread uses them until the destructor has joined it.
 */
#include "outside/line/line_lender.h"

#include "outside/line/lending_protocol.h"
#include "outside/line/virtual_device.h"
#include "platform/base/local_socket.h"
#include "platform/base/socket_poll.h"

namespace outside {

std::unique_ptr<LineLender> LineLender::Start(VirtualDevice& device) {
  const SOCKET listener = ListenLocal(lending::kSocketName);
  return listener == INVALID_SOCKET ? nullptr : std::make_unique<LineLender>(device, listener);
}

// thread_ is the last member, so all that Run uses is set up before the thread starts.
LineLender::LineLender(VirtualDevice& device, SOCKET listener)
    : device_(device), listener_(listener), thread_([this] { Run(); }) {}

LineLender::~LineLender() {
  // Set before the wake-up, so that the woken thread sees it and leaves. The callers are dropped
  // only after the join, and the device is told if one of them had the line.
  stopping_ = true;
  shutdown(listener_, SHUT_RDWR);  // wakes the thread
  thread_.join();
  while (!callers_.empty()) Drop(callers_.back());
  closesocket(listener_);
}

void LineLender::Run() {
  constexpr int kLookAgainMs = 500;
  while (!stopping_) {
    std::vector<WSAPOLLFD> watched{{listener_, POLLIN}};
    for (SOCKET caller : callers_) watched.push_back({caller, POLLIN});
    if (WSAPoll(watched, kLookAgainMs) <= 0 || stopping_) continue;
    // This goes through a copy, so Drop can take sockets out of callers_ meanwhile.
    for (const WSAPOLLFD& socket : std::span(watched).subspan(1))
      if (socket.revents && !Serve(socket.fd)) Drop(socket.fd);
    if (!watched.front().revents) continue;
    if (const SOCKET caller = accept(listener_); caller != INVALID_SOCKET) callers_.push_back(caller);
  }
}

bool LineLender::Serve(SOCKET caller) {
  char request[lending::kMostMessage];
  const int size = recv(caller, request, sizeof request);
  if (size <= 0) return false;
  const std::optional<std::string> data = Answer(caller, request[0], {request + 1, std::size_t(size - 1)});
  const std::string answer = data ? char(lending::kDone) + *data : std::string(1, lending::kRefused);
  // A caller that doesn't read its answers fails here and is dropped, instead of holding up the
  // others.
  return send(caller, answer.data(), int(answer.size()), MSG_DONTWAIT) > 0;
}

std::optional<std::string> LineLender::Answer(SOCKET caller, char request, std::string_view data) {
  // The owner may ask again and succeeds; anyone else is refused while the line is taken.
  if (request == lending::kTake && owner_ == INVALID_SOCKET) SetOwner(caller);
  if (caller != owner_) return std::nullopt;
  const auto done_if = [](bool success) { return success ? std::optional<std::string>("") : std::nullopt; };
  switch (request) {
    case lending::kTake:
      return "";
    case lending::kReturn:
      SetOwner(INVALID_SOCKET);
      return "";
    case lending::kSend:
      return done_if(device_.Send(data) >= 0);
    case lending::kReceive:
      // From 128 up the char could be negative; as a BYTE the wait is 0 to 255 ms.
      return device_.TakePacket(std::chrono::milliseconds(data.empty() ? 0 : BYTE(data[0])));
    case lending::kGetCommString:
      return device_.GetCommString();
    case lending::kSetCommString:
      return done_if(device_.SetCommString(data) >= 0);
    default:
      return std::nullopt;
  }
}

void LineLender::Drop(SOCKET caller) {
  // Once closed, the socket's number can go to a new caller, who would pass for the owner if
  // owner_ still held it.
  if (caller == owner_) SetOwner(INVALID_SOCKET);
  std::erase(callers_, caller);
  closesocket(caller);
}

void LineLender::SetOwner(SOCKET caller) {
  owner_ = caller;
  // A process in another namespace has no id here, but 0 would mean that nobody has the line.
  device_.SetOwner(caller == INVALID_SOCKET ? 0 : std::max(1, int(GetPeerProcessId(caller))));
}

}  // namespace outside
