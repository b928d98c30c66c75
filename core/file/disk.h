// The file operations beneath the block cache and the journals. Tests substitute a disk in memory, or one that fails at
// its n-th write.
//
// Every call returns an error number, 0 for success.
#pragma once

#include <cstdint>
#include <string>

#include "platform/base/types.h"

namespace core {

class Disk {
 public:
  virtual ~Disk() = default;

  // Opens for reading and writing, shared with everyone. With `create`, a missing file is created empty.
  virtual DWORD Open(const std::string& path, bool create, HANDLE* file);
  virtual DWORD Close(HANDLE file);
  virtual DWORD Delete(const std::string& path);

  // Fewer bytes than asked arrive only at the end of the file.
  virtual DWORD Read(HANDLE file, std::uint64_t position, void* buffer, DWORD count, DWORD* done);
  virtual DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count);
  virtual DWORD GetLength(HANDLE file, std::uint64_t* length);
  virtual DWORD SetLength(HANDLE file, std::uint64_t length);
  virtual DWORD Sync(HANDLE file);
};

Disk& SystemDisk();

}  // namespace core
