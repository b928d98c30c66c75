// The socket behind a SOCKET. Internal to platform/base.
#pragma once

#include <atomic>
#include <mutex>

#include "platform/base/async_socket.h"
#include "platform/base/handle.h"

class Socket : public SystemObject {
 public:
  enum class Phase { kNew, kListening, kConnecting, kConnected };

  Socket(int fd, int type, Phase phase) : fd_(fd), type_(type), phase_(phase) {}
  ~Socket() override;

  static SOCKET Add(std::shared_ptr<Socket> socket);
  static std::shared_ptr<Socket> Find(SOCKET socket);  // null, with the last error set, for a stale one

  // Runs a system call on the socket. Its result decides which events are reported next.
  template <class Call>
  int Run(int rearmed, Call call) {
    if (!nonblocking_) return Finish(call(fd_));
    std::lock_guard lock(mutex_);
    int answer = Finish(call(fd_));
    const bool blocked = answer < 0 && WSAGetLastError() == WSAEWOULDBLOCK;
    armed_ |= rearmed & (FD_READ | FD_OOB | FD_ACCEPT);
    if (blocked) armed_ |= rearmed & FD_WRITE;
    if (rearmed & FD_READ) end_seen_ = false;
    Watch();
    return answer;
  }

  int Connect(const sockaddr_in& address);
  int Listen(int backlog);
  int Select(SOCKET self, int events, SocketNotice notice);
  bool SetNonblocking(bool on);
  void Check();  // on the watching thread, when the host reports something
  void End();

  int fd() const { return fd_; }
  bool nonblocking() const { return nonblocking_; }
  bool is_stream() const { return type_ == SOCK_STREAM; }

 private:
  static int Finish(long answer);
  int PendingError() const;
  void Report(int event, int error);
  void CheckConnected(int state);
  std::uint32_t Interest() const;
  void Watch();

  const int fd_, type_;
  std::atomic<bool> nonblocking_ = false;
  std::recursive_mutex mutex_;  // guards all members below; recursive because a notice may call the socket
  Phase phase_;
  SOCKET self_ = INVALID_SOCKET;
  SocketNotice notice_;
  int wanted_ = 0, armed_ = 0;
  bool end_seen_ = false;  // the peer has closed; nothing changes until the program reads
  bool over_ = false;      // no more notices
  bool watched_ = false;
};
