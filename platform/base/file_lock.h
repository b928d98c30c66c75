// Locks of the host that belong to an open file. Internal to platform/base.
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cstdint>

inline struct flock MakeLock(short type, std::uint64_t offset, std::uint64_t length) {
  struct flock lock {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  lock.l_start = off_t(offset);
  lock.l_len = off_t(length);
  return lock;
}

// False, with errno, when the lock is refused or impossible.
inline bool SetLock(int fd, short type, std::uint64_t offset, std::uint64_t length) {
  struct flock lock = MakeLock(type, offset, length);
  return fcntl(fd, F_OFD_SETLK, &lock) == 0;
}

// Whether a lock of another open file stands in the way of one of this type.
inline bool IsObstructed(int fd, short type, std::uint64_t offset, std::uint64_t length) {
  struct flock lock = MakeLock(type, offset, length);
  return fcntl(fd, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}
