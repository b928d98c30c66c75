// A disk for tests: files in memory that can fill up.
#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <string>

#include "core/file/disk.h"

namespace core {

// Keeps each file as a string in a map and hands out the string's address as its handle. Reads and
// writes work on that string directly, and all growth passes through SetLength, the one place that
// checks the capacity. The counters let a test see how often the disk was used.
class MemoryDisk : public Disk {
 public:
  // A map doesn't move its entries when others come or go, so a handle stays good until its own
  // file is deleted.
  std::map<std::string, std::string> files;
  std::uint64_t capacity = UINT64_MAX;  // for all files together
  int reads = 0, writes = 0, syncs = 0;

  // A handle is the address of the file's content.
  HANDLE File(const std::string& path) { return &files[path]; }

  DWORD Open(const std::string& path, bool create, HANDLE* file) override {
    // With create, an existing file keeps its content and a missing one starts empty.
    if (!create && !files.contains(path)) return ERROR_FILE_NOT_FOUND;
    *file = File(path);
    return 0;
  }
  DWORD Close(HANDLE) override { return 0; }
  DWORD Delete(const std::string& path) override { return files.erase(path) ? 0 : DWORD{ERROR_FILE_NOT_FOUND}; }
  DWORD Read(HANDLE file, std::uint64_t position, void* buffer, DWORD count, DWORD* done) override {
    ++reads;
    const std::string& content = *static_cast<std::string*>(file);
    *done = position >= content.size() ? 0 : DWORD(std::min<std::uint64_t>(count, content.size() - position));
    // At or behind the end, zero bytes are read, and that is no error.
    if (*done) std::memcpy(buffer, content.data() + position, *done);
    return 0;
  }
  DWORD Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) override {
    std::string& content = *static_cast<std::string*>(file);
    if (position + count > content.size()) {
      // Grows the file before copying, so a write that doesn't fit changes nothing, not even in
      // part.
      if (DWORD error = SetLength(file, position + count)) return error;
    }
    ++writes;
    std::memcpy(content.data() + position, buffer, count);
    return 0;
  }
  DWORD GetLength(HANDLE file, std::uint64_t* length) override {
    *length = static_cast<std::string*>(file)->size();
    return 0;
  }
  DWORD SetLength(HANDLE file, std::uint64_t length) override {
    std::string& content = *static_cast<std::string*>(file);
    std::uint64_t others = 0;
    for (const auto& [path, other] : files) others += other.size();
    others -= content.size();
    // With a capacity of 100 and 60 bytes in other files, this one can grow to 40. Shrinking is
    // never refused.
    if (length > content.size() && others + length > capacity) return ERROR_DISK_FULL;
    content.resize(length);
    return 0;
  }
  DWORD Sync(HANDLE) override {
    ++syncs;
    return 0;
  }
};

}  // namespace core
