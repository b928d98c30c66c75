/*
 * Carries out key and record operations on the file whose header the caller passes in. Each Engine
 * method holds the block cache's lock from start to end; ReadHead and Write rely on their caller
 * for it. Keys go to the tree, records straight to the block cache behind a head of four bytes:
 * mark, length and check byte. Changed key pages wait in the pool until EngineFlush, or an earlier
 * eviction, writes them.
 */
#include "core/records/record_engine.h"

#include <mutex>
#include <numeric>

namespace core {
namespace {

constexpr std::uint8_t kRecordMark = 0xFF;
constexpr std::uint32_t kHeadLength = 4;

// The sum of the bytes modulo 256: 200 and 100 make 300, kept as 44.
std::uint8_t CheckByte(const void* data, std::uint16_t length) {
  auto bytes = static_cast<const std::uint8_t*>(data);
  return static_cast<std::uint8_t>(std::accumulate(bytes, bytes + length, 0u));
}

std::uint8_t* Bytes(void* key) { return static_cast<std::uint8_t*>(key); }

}  // namespace

DWORD RecordEngine::EngineFirstKey(HeaderPage& header, const IndexDescriptor& index, void* key) {
  std::lock_guard lock(cache_.lock());
  return tree_.First(header, index, Bytes(key));
}

DWORD RecordEngine::EngineLastKey(HeaderPage& header, const IndexDescriptor& index, void* key) {
  std::lock_guard lock(cache_.lock());
  return tree_.Last(header, index, Bytes(key));
}

DWORD RecordEngine::EngineSeekKey(HeaderPage& header, const IndexDescriptor& index, void* key) {
  std::lock_guard lock(cache_.lock());
  return tree_.Seek(header, index, Bytes(key));
}

DWORD RecordEngine::EngineNextKey(HeaderPage& header, const IndexDescriptor& index, void* key) {
  std::lock_guard lock(cache_.lock());
  return tree_.Next(header, index, Bytes(key));
}

DWORD RecordEngine::EnginePrevKey(HeaderPage& header, const IndexDescriptor& index, void* key) {
  std::lock_guard lock(cache_.lock());
  return tree_.Previous(header, index, Bytes(key));
}

DWORD RecordEngine::EngineAddKey(HeaderPage& header, const IndexDescriptor& index, const void* key) {
  std::lock_guard lock(cache_.lock());
  // kMadeRoom is no result for the caller: the key is not in yet, so the space is balanced again
  // and the attempt repeated until another status comes.
  for (;;) {
    if (DWORD error = space_.Balance(header, Space::Change::kAdd)) return error;
    DWORD status = tree_.TryAdd(header, index, static_cast<const std::uint8_t*>(key));
    if (status != KeyTree::kMadeRoom) return status;
  }
}

DWORD RecordEngine::EngineDeleteKey(HeaderPage& header, const IndexDescriptor& index, const void* key) {
  std::lock_guard lock(cache_.lock());
  if (DWORD error = space_.Balance(header, Space::Change::kDelete)) return error;
  return tree_.Delete(header, index, static_cast<const std::uint8_t*>(key));
}

// Accepts a position only if the head and the length it names fit before used_end: with an end of
// 1000 and a record at 990, ten bytes are left, so a length up to 6 passes. Anything longer, or a
// wrong mark, gives kNoRecord.
DWORD RecordEngine::ReadHead(HeaderPage& header, std::uint32_t record, RecordHead* head) {
  std::uint32_t end = header.used_end();
  if (record < header.header_end() || record >= end || end - record < kHeadLength) return kNoRecord;
  std::uint8_t bytes[kHeadLength];
  if (!cache_.EngineRead(header.file(), record, bytes, kHeadLength)) return header.file().last_error();
  *head = {LoadLittle<std::uint16_t>(bytes + 1), bytes[3]};
  return bytes[0] == kRecordMark && end - record - kHeadLength >= head->length ? DWORD{0} : DWORD{kNoRecord};
}

DWORD RecordEngine::Write(HeaderPage& header, std::uint32_t record, const void* data, std::uint16_t length) {
  std::uint8_t head[kHeadLength] = {kRecordMark};
  StoreLittle(head + 1, length);
  head[3] = CheckByte(data, length);
  EngineFileBlock& file = header.file();
  bool written = cache_.EngineWrite(file, record, head, kHeadLength) &&
                 cache_.EngineWrite(file, record + kHeadLength, data, length);
  return written ? 0 : file.last_error();
}

DWORD RecordEngine::EngineAddRecord(HeaderPage& header, std::uint32_t* record, const void* data, std::uint16_t length) {
  std::lock_guard lock(cache_.lock());
  std::uint32_t size = length + kHeadLength;
  Extent extent;
  if (DWORD error = space_.Allocate(header, size, &extent)) return error;
  *record = extent.position;
  if (DWORD error = Write(header, extent.position, data, length)) return error;
  // Surplus room goes back: if 64 bytes were allotted for a record of 50, it takes 54 with its
  // head, and the 10 behind it are freed.
  return extent.size > size ? space_.Free(header, {extent.position + size, extent.size - size}) : 0;
}

DWORD RecordEngine::EngineWriteRecord(HeaderPage& header, std::uint32_t record, const void* data,
                                      std::uint16_t length) {
  std::lock_guard lock(cache_.lock());
  RecordHead old;
  if (DWORD error = ReadHead(header, record, &old)) return error;
  // A record is rewritten where it stands, so it can't grow into what follows it. The old head is
  // read first because it holds the limit.
  return length > old.length ? DWORD{kRecordTooLong} : Write(header, record, data, length);
}

DWORD RecordEngine::EngineReadRecord(HeaderPage& header, std::uint32_t record, void* buffer, std::uint16_t* length) {
  std::lock_guard lock(cache_.lock());
  RecordHead head;
  if (DWORD error = ReadHead(header, record, &head)) return error;
  // On entry *length is the buffer's size, and it is left alone when that is too small. A damaged
  // record is still delivered, with its length.
  if (head.length > *length) return kRecordTooLong;
  if (!cache_.EngineRead(header.file(), record + kHeadLength, buffer, head.length)) return header.file().last_error();
  *length = head.length;
  return CheckByte(buffer, head.length) == head.check ? DWORD{0} : DWORD{kDamagedRecord};
}

// The check byte covers the whole record, so a part can't be compared with it; kDamagedRecord does
// not come from here.
DWORD RecordEngine::EngineReadRecordStart(HeaderPage& header, std::uint32_t record, void* buffer,
                                          std::uint16_t* length) {
  std::lock_guard lock(cache_.lock());
  RecordHead head;
  if (DWORD error = ReadHead(header, record, &head)) return error;
  *length = std::min<std::uint16_t>(*length, head.length);
  return cache_.EngineRead(header.file(), record + kHeadLength, buffer, *length) ? 0 : header.file().last_error();
}

DWORD RecordEngine::EngineDeleteRecord(HeaderPage& header, std::uint32_t record) {
  std::lock_guard lock(cache_.lock());
  RecordHead head;
  // The length in the head decides how much is freed, so a position without a valid head must end
  // the call here.
  if (DWORD error = ReadHead(header, record, &head)) return error;
  if (DWORD error = space_.Free(header, {record, head.length + kHeadLength})) return error;
  return space_.Trim(header);
}

DWORD RecordEngine::EngineFlush(HeaderPage& header) {
  std::lock_guard lock(cache_.lock());
  // Key pages come first: WriteBack brings them only as far as the block cache, and the flush then
  // takes them along. If it fails, the flush is skipped.
  return pool_.WriteBack(header.file()) && cache_.EngineFlushFile(header.file()) ? 0 : header.file().last_error();
}

bool RecordEngine::EngineHasChanges(const EngineFileBlock& file) {
  std::lock_guard lock(cache_.lock());
  return pool_.HasChanges(file) || cache_.EngineHasChanges(file);
}

// Drops changed key pages unwritten; whoever wants to keep them calls EngineFlush first.
void RecordEngine::EngineClose(EngineFileBlock& file) {
  std::lock_guard lock(cache_.lock());
  pool_.Forget(file);
  cache_.EngineCloseFile(file, true);
}

RecordEngine& SharedEngine() {
  // Never destroyed, so the reference stays valid while static objects are torn down at exit.
  static RecordEngine& engine = *new RecordEngine(SharedBlockCache());
  return engine;
}

}  // namespace core
