// For tests and benchmarks of the engine: one file with a header page and some indexes, without locks.
#pragma once

#include <initializer_list>
#include <string>

#include "core/file/testing/memory_disk.h"
#include "core/records/record_engine.h"

namespace core {

// A file with its cache, engine and header in one place. Indexes 0 and 1 belong to the free space,
// the caller's begin at kFirstOwn.
struct EngineFile {
  static constexpr unsigned kFirstOwn = 2;

  // The lengths are those of the keys of index 2, 3, ...
  EngineFile(Disk& disk, HANDLE handle, std::initializer_list<std::uint16_t> key_lengths, unsigned blocks)
      : cache(blocks, disk) {
    std::size_t count = kFirstOwn + key_lengths.size();
    bytes.resize(HeaderPage::kFixedLength + IndexDescriptor::kSize * count + 1);
    // The header works directly on these bytes, so they get their final size first; resizing them
    // later could leave it pointing at freed memory.
    header = HeaderPage(bytes.data(), bytes.size(), file);
    header.index_count() = static_cast<std::uint8_t>(count);
    header.header_end() = static_cast<std::uint32_t>(HeaderPage::kPosition + bytes.size());
    // Nothing lies behind the header yet, so used space and file both end with it.
    header.used_end() = header.header_end().value();
    header.physical_length() = header.header_end().value();
    unsigned number = 0;
    for (std::uint16_t length : {std::uint16_t{8}, std::uint16_t{8}}) Declare(number++, length);
    for (std::uint16_t length : key_lengths) Declare(number++, length);
    cache.EngineBindFile(file, handle, 0);
  }
  void Declare(unsigned number, std::uint16_t length) {
    header.index(number).number() = static_cast<std::uint8_t>(number);
    header.index(number).key_length() = length;
  }

  BlockCache cache;
  RecordEngine engine{cache};
  EngineFileBlock file;
  std::string bytes;
  HeaderPage header;
};

// A base class, not a member of MemoryFile: bases are built in order, and EngineFile needs a
// finished disk.
struct OwnMemoryDisk {
  MemoryDisk disk;
};

struct MemoryFile : OwnMemoryDisk, EngineFile {
  explicit MemoryFile(std::initializer_list<std::uint16_t> key_lengths = {}, unsigned blocks = 128)
      : EngineFile(disk, disk.File("file"), key_lengths, blocks) {}
  // The bytes on the disk; changes still in the cache don't show here.
  std::string& content() { return disk.files["file"]; }
};

}  // namespace core
