/*
 * Turns the readiness of sockets into notices, and runs host lookups on threads of their own.
 * Watch hands a socket to epoll for one report; the watching thread then calls Check, which polls
 * the real state, passes each event that is wanted and armed to Report, and calls Watch again. A
 * socket's mutex guards its phase and selection, and is held while a notice runs. Lookups share
 * nothing with the sockets but this file's header.
 */
#include "platform/base/async_socket.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cerrno>
#include <map>
#include <thread>
#include <utility>

#include "platform/base/socket_object.h"

namespace {

// Asks the host to report each socket once; the socket then says what it waits for next.
class Watcher {
 public:
  static Watcher& Get() {
    // Never deleted, because the detached thread uses it until the program ends.
    static auto* watcher = new Watcher;
    return *watcher;
  }

  void Watch(int fd, SOCKET socket, std::uint32_t interest, bool known) {
    // The event carries the handle instead of a pointer, so a report that arrives after the socket
    // has gone simply finds nothing. One-shot keeps a lasting condition from waking the thread
    // again before Check has dealt with it.
    epoll_event event{.events = interest | EPOLLONESHOT, .data = {.u64 = std::uint64_t(socket)}};
    epoll_ctl(queue_, known ? EPOLL_CTL_MOD : EPOLL_CTL_ADD, fd, &event);
  }
  void Forget(int fd) { epoll_ctl(queue_, EPOLL_CTL_DEL, fd, nullptr); }

 private:
  Watcher() : queue_(epoll_create1(EPOLL_CLOEXEC)) {
    std::thread([this] { Run(); }).detach();
  }

  void Run() {
    for (;;) {
      epoll_event events[64];
      // A wait that fails, for instance through a signal, gives -1, and the loop below does
      // nothing.
      const int count = epoll_wait(queue_, events, 64, -1);
      for (int i = 0; i < count; ++i)
        if (auto socket = Socket::Find(SOCKET(events[i].data.u64))) socket->Check();
    }
  }

  const int queue_;
};

class Lookups {
 public:
  static Lookups& Get() {
    static auto* lookups = new Lookups;
    return *lookups;
  }

  template <class Lookup>
  unsigned Start(Lookup lookup, LookupDone done) {
    std::lock_guard lock(mutex_);
    // Runs from 1 to 0x7FFFFFFF and then starts at 1 again, so 0 is never given out.
    last_ = last_ % 0x7FFFFFFF + 1;
    waiting_.emplace(last_, std::move(done));
    std::thread([this, request = last_, lookup = std::move(lookup)] {
      HostEntry entry;
      const int error = lookup(&entry);
      // Whoever takes the entry first decides: after a cancellation Take returns an empty function
      // and the result is dropped. `done` runs without the lock, so it may start another lookup.
      if (LookupDone done = Take(request)) done(request, error, entry);
    }).detach();
    return last_;
  }

  LookupDone Take(unsigned request) {
    std::lock_guard lock(mutex_);
    auto found = waiting_.extract(request);
    return found ? std::move(found.mapped()) : LookupDone();
  }

 private:
  std::mutex mutex_;
  unsigned last_ = 0;
  std::map<unsigned, LookupDone> waiting_;
};

}  // namespace

Socket::~Socket() { close(fd_); }

SOCKET Socket::Add(std::shared_ptr<Socket> socket) {
  return SOCKET(reinterpret_cast<std::uintptr_t>(AddHandle(std::move(socket))));
}

std::shared_ptr<Socket> Socket::Find(SOCKET socket) {
  auto object = HandleTo<Socket>(reinterpret_cast<HANDLE>(socket));
  if (!object) WSASetLastError(WSAENOTSOCK);
  return object;
}

int Socket::Finish(long answer) {
  if (answer < 0) WSASetLastError(WSAErrorOfErrno(errno));
  return int(answer);
}

int Socket::Connect(const sockaddr_in& address) {
  auto start = [&](int fd) { return ::connect(fd, reinterpret_cast<const sockaddr*>(&address), sizeof address); };
  // A blocking connect can take long, so it runs without the mutex, which Check and End need too.
  if (!nonblocking_) {
    const int answer = Finish(start(fd_));
    std::lock_guard lock(mutex_);
    if (answer == 0) phase_ = Phase::kConnected;
    return answer;
  }
  // Held across the call, so that Check can't see the outcome before phase_ says that a connection
  // is under way.
  std::lock_guard lock(mutex_);
  const int answer = Finish(start(fd_));
  if (answer == 0) phase_ = Phase::kConnected;
  // The outcome comes later, when Check finds the socket writable or broken.
  if (answer < 0 && errno == EINPROGRESS) phase_ = Phase::kConnecting;
  Watch();
  return answer;
}

int Socket::Listen(int backlog) {
  std::lock_guard lock(mutex_);
  const int answer = Finish(::listen(fd_, backlog));
  if (answer == 0) phase_ = Phase::kListening;
  Watch();
  return answer;
}

bool Socket::SetNonblocking(bool on) {
  const int flags = fcntl(fd_, F_GETFL);
  if (Finish(fcntl(fd_, F_SETFL, on ? flags | O_NONBLOCK : flags & ~O_NONBLOCK)) < 0) return false;
  nonblocking_ = on;
  return true;
}

int Socket::Select(SOCKET self, int events, SocketNotice notice) {
  if (!SetNonblocking(true)) return SOCKET_ERROR;
  std::lock_guard lock(mutex_);
  self_ = self;
  notice_ = std::move(notice);
  wanted_ = events;
  // Everything may be reported afresh, so data that was already waiting is noticed as well.
  armed_ = ~0;
  end_seen_ = false;
  Watch();
  return 0;
}

void Socket::End() {
  // Waits for a notice running on the watching thread, since Check holds the mutex throughout.
  // Once over_ is set, Check returns at once.
  std::lock_guard lock(mutex_);
  over_ = true;
  notice_ = nullptr;
  if (watched_) Watcher::Get().Forget(fd_);
}

// Reading SO_ERROR also clears it, so each error can be fetched only once.
int Socket::PendingError() const {
  int error = 0;
  socklen_t size = sizeof error;
  getsockopt(fd_, SOL_SOCKET, SO_ERROR, &error, &size);
  return WSAErrorOfErrno(error);
}

void Socket::Report(int event, int error) {
  if (!(wanted_ & armed_ & event)) return;
  // Disarmed before the call, so that whatever the notice does to arm the event again isn't undone
  // afterwards.
  armed_ &= ~event;
  SocketNotice notice = notice_;  // it may ask for others
  if (notice) notice(self_, event, error);
}

void Socket::Check() {
  std::lock_guard lock(mutex_);
  if (over_) return;
  pollfd state{fd_, POLLIN | POLLOUT | POLLPRI | POLLRDHUP, 0};
  poll(&state, 1, 0);
  // A success goes straight on to the connected case below, so FD_WRITE can follow FD_CONNECT in
  // the same pass.
  if (phase_ == Phase::kConnecting && state.revents & (POLLOUT | POLLERR | POLLHUP)) {
    const int error = PendingError();
    phase_ = error == 0 ? Phase::kConnected : Phase::kNew;
    Report(FD_CONNECT, error);
  }
  if (phase_ == Phase::kListening && state.revents & POLLIN) Report(FD_ACCEPT, 0);
  if (phase_ == Phase::kConnected) CheckConnected(state.revents);
  Watch();
}

void Socket::CheckConnected(int state) {
  if (!is_stream()) {
    if (state & (POLLIN | POLLERR)) Report(FD_READ, 0);  // recv tells the error
    if (state & POLLOUT) Report(FD_WRITE, 0);
    return;
  }
  const bool ended = state & (POLLRDHUP | POLLHUP | POLLERR);
  int waiting = 0;
  ioctl(fd_, FIONREAD, &waiting);
  // At the end of a stream POLLIN is set even with nothing to read. If the peer sent 10 bytes and
  // closed, FD_READ comes first; with 0 bytes left it is FD_CLOSE's turn.
  const bool readable = state & POLLIN && (waiting > 0 || !ended);
  end_seen_ = ended;
  if (ended && !readable) {
    if (!(wanted_ & FD_CLOSE)) return;
    // Set before the notice, so that the Watch at the end of Check asks for nothing more.
    over_ = true;
    Report(FD_CLOSE, state & POLLERR ? PendingError() : 0);
    return;
  }
  if (state & POLLPRI) Report(FD_OOB, 0);
  if (state & POLLOUT) Report(FD_WRITE, 0);
  if (readable) Report(FD_READ, 0);
}

std::uint32_t Socket::Interest() const {
  if (over_ || wanted_ == 0 || phase_ == Phase::kNew) return 0;
  if (phase_ == Phase::kConnecting) return EPOLLOUT;
  // What was reported and not armed again is left out; as the condition persists, it would wake
  // the thread without end.
  const int open = wanted_ & armed_;
  std::uint32_t interest = 0;
  if (phase_ == Phase::kListening) return open & FD_ACCEPT ? std::uint32_t(EPOLLIN) : 0;
  if (open & FD_WRITE) interest |= EPOLLOUT;
  // The closed end keeps a socket readable for good, so from here on only writing is waited for.
  if (end_seen_) return interest;
  if (open & FD_READ) interest |= EPOLLIN;
  if (open & FD_OOB) interest |= EPOLLPRI;
  if (open & FD_CLOSE && is_stream()) interest |= EPOLLRDHUP;
  return interest;
}

void Socket::Watch() {
  const std::uint32_t interest = Interest();
  if (interest == 0) return;  // the host would still report errors, over and over
  // The caller holds the mutex. The first call adds the descriptor to the queue, later ones modify
  // its entry.
  Watcher::Get().Watch(fd_, self_, interest, std::exchange(watched_, true));
}

int SelectSocketEvents(SOCKET socket, int events, SocketNotice notice) {
  auto object = Socket::Find(socket);
  return object ? object->Select(socket, events, std::move(notice)) : SOCKET_ERROR;
}

unsigned StartGetHostByName(std::string name, LookupDone done) {
  return Lookups::Get().Start([name = std::move(name)](HostEntry* entry) { return GetHostByName(name, entry); },
                              std::move(done));
}

unsigned StartGetHostByAddress(std::uint32_t host, LookupDone done) {
  return Lookups::Get().Start([host](HostEntry* entry) { return GetHostByAddress(host, entry); }, std::move(done));
}

bool CancelLookup(unsigned request) { return bool(Lookups::Get().Take(request)); }
