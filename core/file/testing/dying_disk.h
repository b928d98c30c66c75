// Disks for tests of what a crash leaves behind.
#pragma once

#include <signal.h>

#include "core/file/disk.h"

namespace core {

// Nothing here survives a power cut, so nothing need be waited for.
class QuickDisk : public Disk {
 public:
  DWORD Sync(HANDLE) override { return 0; }
};

// Dies at the n-th change: before it, or with half of it done.
class DyingDisk : public QuickDisk {
 public:
  DyingDisk(int changes, bool half) : left_(changes), half_(half) {}

  DWORD Delete(const std::string& path) override {
    if (--left_ == 0) Die();
    return Disk::Delete(path);
  }
  DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
    if (--left_ == 0) {
      if (half_) Disk::Write(file, position, buffer, count / 2);
      Die();
    }
    return Disk::Write(file, position, buffer, count);
  }
  DWORD SetLength(HANDLE file, std::uint64_t length) override {
    if (--left_ == 0) Die();
    return Disk::SetLength(file, length);
  }

 protected:
  virtual void Die() { raise(SIGKILL); }

 private:
  int left_;
  bool half_;
};

}  // namespace core
