// Records and key indexes in the space behind a file's header page.
//
// All files of the programs share one engine (SharedEngine); tests make their own. Every call takes the engine lock
// itself and returns 0 (not found, done), 1 (found, done) or an error number. The header page lies in the caller's
// memory: the engine changes it there and never writes it.
//
// A record is addressed by its position in the file, which is never 0:
//
//   0  u8   0xFF
//   1  u16  length n of the data
//   3  u8   sum of the data's bytes
//   4  n    data
#pragma once

#include <cstdint>

#include "core/records/btree.h"
#include "core/records/header_page.h"
#include "core/records/pages.h"
#include "core/records/space.h"

namespace core {

class RecordEngine {
 public:
  explicit RecordEngine(BlockCache& cache) : cache_(cache), pool_(cache), tree_(pool_), space_(cache, tree_) {}

  BlockCache& cache() { return cache_; }

  // The key found is copied over the one given; First and Last read none.
  DWORD EngineFirstKey(HeaderPage& header, const IndexDescriptor& index, void* key);
  DWORD EngineLastKey(HeaderPage& header, const IndexDescriptor& index, void* key);
  DWORD EngineSeekKey(HeaderPage& header, const IndexDescriptor& index, void* key);  // the first one not below it
  DWORD EngineNextKey(HeaderPage& header, const IndexDescriptor& index, void* key);
  DWORD EnginePrevKey(HeaderPage& header, const IndexDescriptor& index, void* key);
  DWORD EngineAddKey(HeaderPage& header, const IndexDescriptor& index, const void* key);
  DWORD EngineDeleteKey(HeaderPage& header, const IndexDescriptor& index, const void* key);

  DWORD EngineAddRecord(HeaderPage& header, std::uint32_t* record, const void* data, std::uint16_t length);
  // In place; a longer record than the old one is refused.
  DWORD EngineWriteRecord(HeaderPage& header, std::uint32_t record, const void* data, std::uint16_t length);
  // length is the buffer's on entry and the record's on success.
  DWORD EngineReadRecord(HeaderPage& header, std::uint32_t record, void* buffer, std::uint16_t* length);
  // Its first bytes, up to `length` of them, unchecked.
  DWORD EngineReadRecordStart(HeaderPage& header, std::uint32_t record, void* buffer, std::uint16_t* length);
  DWORD EngineDeleteRecord(HeaderPage& header, std::uint32_t record);

  // Writes all changes to the disk.
  DWORD EngineFlush(HeaderPage& header);
  bool EngineHasChanges(const EngineFileBlock& file);  // that a flush would write
  // Forgets the file's pages and blocks, changed or not.
  void EngineClose(EngineFileBlock& file);

 private:
  struct RecordHead {
    std::uint16_t length = 0;
    std::uint8_t check = 0;
  };
  DWORD ReadHead(HeaderPage& header, std::uint32_t record, RecordHead* head);
  DWORD Write(HeaderPage& header, std::uint32_t record, const void* data, std::uint16_t length);

  BlockCache& cache_;
  PagePool pool_;
  KeyTree tree_;
  Space space_;
};

RecordEngine& SharedEngine();

}  // namespace core
