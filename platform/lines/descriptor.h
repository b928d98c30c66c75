// The host's file descriptors, as this folder and the keeper use them.
#pragma once

#include <sys/eventfd.h>
#include <unistd.h>

#include <chrono>
#include <span>
#include <utility>

struct pollfd;

class Descriptor {
 public:
  explicit Descriptor(int fd = -1) : fd_(fd) {}
  Descriptor(Descriptor&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}
  Descriptor& operator=(Descriptor other) noexcept {
    std::swap(fd_, other.fd_);
    return *this;
  }
  ~Descriptor() {
    if (fd_ >= 0) close(fd_);
  }

  explicit operator bool() const { return fd_ >= 0; }
  int get() const { return fd_; }

 private:
  int fd_;
};

// A flag that poll can wait for. Another thread or a signal handler may raise it.
class PollFlag {
 public:
  void Raise() const { eventfd_write(event_.get(), 1); }
  void Lower() const;
  bool raised() const;
  int fd() const { return event_.get(); }

 private:
  Descriptor event_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

using Deadline = std::chrono::steady_clock::time_point;
constexpr Deadline kNoDeadline = Deadline::max();
inline Deadline After(std::chrono::milliseconds time) { return std::chrono::steady_clock::now() + time; }
inline bool HasPassed(Deadline deadline) { return std::chrono::steady_clock::now() >= deadline; }

// Returns false when nothing has happened by the deadline.
bool PollUntil(std::span<pollfd> descriptors, Deadline deadline);
