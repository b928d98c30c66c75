// All files of the programs are read and written through one cache of 4096-byte blocks, which keeps changes until a
// flush or until it needs the block's place. Files are at most 4 GB long.
//
//   EngineFileBlock file;                      lies inside the file object
//   cache.EngineBindFile(file, handle, 0);
//   cache.EngineWrite(file, 0, "text", 4);
//   cache.EngineFlushFile(file);
//   cache.EngineCloseFile(file, false);        before the handle is closed
//
// Every call takes the engine lock itself. One that fails leaves its error number in the file block, after the retry
// prompt was declined.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "core/file/disk.h"
#include "core/file/engine_errors.h"
#include "core/file/usage_order.h"

namespace core {

// Saves the old contents of a file's blocks before they are overwritten or truncated.
class BlockKeeper {
 public:
  virtual ~BlockKeeper() = default;
  virtual bool HasKept(std::uint32_t position) const = 0;
  // Returns an error number if a block could not be saved; nothing is overwritten then.
  virtual DWORD Keep(std::span<const std::uint32_t> positions) = 0;
};

class EngineFileBlock {
 public:
  EngineFileBlock() = default;
  EngineFileBlock(const EngineFileBlock&) = delete;
  EngineFileBlock& operator=(const EngineFileBlock&) = delete;

  HANDLE handle() const { return handle_; }
  DWORD last_error() const { return last_error_; }
  std::uint32_t value() const { return value_; }  // the file's flags, given when it was bound
  bool has_lost() const { return has_lost_; }     // Something has counted as zeros: see SetLostIsZero.

 private:
  friend class BlockCache;

  HANDLE handle_ = INVALID_HANDLE_VALUE;
  DWORD last_error_ = 0;
  std::uint32_t value_ = 0;
  std::uint32_t number_ = 0;  // identifies the binding in the hash of a block
  std::optional<std::uint32_t> length_;
  std::int32_t pinned_ = -1;
  std::int32_t first_[2] = {-1, -1};  // heads of the lists of its clean and its dirty blocks
  BlockKeeper* keeper_ = nullptr;
  bool lost_is_zero_ = false, has_lost_ = false;
};

class BlockCache {
 public:
  static constexpr std::uint32_t kBlockSize = 4096;
  static constexpr unsigned kBlocks = 4096;

  explicit BlockCache(unsigned blocks = kBlocks, Disk& disk = SystemDisk());
  BlockCache(const BlockCache&) = delete;
  BlockCache& operator=(const BlockCache&) = delete;

  // The engine lock, recursive. Taken after a file object's own lock and held for one call only.
  std::recursive_mutex& lock() { return lock_; }
  Disk& disk() { return disk_; }

  // Asked after every failed disk call, with the engine lock held: true repeats the call.
  using RetryPrompt = std::function<bool(EngineFileBlock&, DWORD error)>;
  void SetRetryPrompt(RetryPrompt prompt);
  bool EngineRetryPrompt(EngineFileBlock& file, DWORD error);
  // Records the error in the file block and returns false.
  bool Fail(EngineFileBlock& file, DWORD error);

  void EngineBindFile(EngineFileBlock& file, HANDLE handle, std::uint32_t value);
  // For a file that is being salvaged: what the disk can't read any more counts as zeros, and nobody is asked.
  void SetLostIsZero(EngineFileBlock& file);
  [[nodiscard]] bool EngineFlushFile(EngineFileBlock& file);
  bool EngineHasChanges(const EngineFileBlock& file);  // that a flush would write
  // Drops the file's cached blocks and length. Unless `discard` is set, the file must have been flushed.
  void EngineCloseFile(EngineFileBlock& file, bool discard);

  [[nodiscard]] std::optional<std::uint32_t> EngineFileLength(EngineFileBlock& file);
  // Makes the file exactly that long, on disk too; what it gains is zero.
  [[nodiscard]] bool EngineSetLength(EngineFileBlock& file, std::uint32_t length);

  // Reads exactly `count` bytes or fails.
  [[nodiscard]] bool EngineRead(EngineFileBlock& file, std::uint32_t position, void* buffer, std::uint32_t count);
  // Bypasses the cache and reads what is on disk.
  [[nodiscard]] bool EngineReadDirect(EngineFileBlock& file, std::uint32_t position, void* buffer, std::uint32_t count);
  [[nodiscard]] bool EngineWrite(EngineFileBlock& file, std::uint32_t position, const void* buffer,
                                 std::uint32_t count);

  // The bytes from position to the end of its block or of the file; empty on failure. They stay valid until
  // EngineUnmap or the next call for this file.
  [[nodiscard]] std::span<const char> EngineMapAt(EngineFileBlock& file, std::uint32_t position);
  void EngineUnmap(EngineFileBlock& file);

  // The keeper is called before blocks are written to disk. Null removes it.
  void SetKeeper(EngineFileBlock& file, BlockKeeper* keeper);

 private:
  struct Block : UsageLinks {
    EngineFileBlock* owner = nullptr;
    std::uint32_t position = 0;
    bool changed = false;
    std::int32_t next_in_chain = -1;  // also links the free blocks
    std::int32_t next_of_file = -1, previous_of_file = -1;
  };

  char* Data(std::int32_t index) { return data_.get() + std::size_t(index) * kBlockSize; }
  std::int32_t& Chain(const EngineFileBlock& file, std::uint32_t position);
  std::int32_t Find(const EngineFileBlock& file, std::uint32_t position);
  // The block, filled from disk unless it is about to be overwritten whole; -1 on failure.
  std::int32_t Load(EngineFileBlock& file, std::uint32_t position, bool fill);
  std::int32_t OldestUnpinned() const;  // -1 for none
  std::int32_t Obtain(EngineFileBlock& file);
  void Release(std::int32_t index);

  void LinkToFile(std::int32_t index, bool changed);
  void UnlinkFromFile(std::int32_t index);
  void MarkChanged(std::int32_t index);

  bool WriteBack(std::int32_t index);
  bool KeepOld(EngineFileBlock& file, std::span<const std::uint32_t> positions);
  std::vector<std::int32_t> ChangedBlocks(const EngineFileBlock& file) const;
  template <typename Call>
  bool OnDisk(EngineFileBlock& file, Call call);
  bool ReadFromDisk(EngineFileBlock& file, std::uint32_t position, void* buffer, std::uint32_t count, DWORD* done);

  std::recursive_mutex lock_;
  Disk& disk_;
  RetryPrompt retry_prompt_;
  unsigned limit_;
  std::vector<Block> blocks_;
  std::unique_ptr<char[]> data_;  // The system commits its pages as they are used.
  std::vector<std::int32_t> chains_;
  std::int32_t free_ = -1;
  unsigned used_ = 0;  // blocks that were ever in use
  UsageOrder<std::vector<Block>> usage_{blocks_};
  std::uint32_t bindings_ = 0;
};

// Returns the cache that all files of the process share.
BlockCache& SharedBlockCache();

}  // namespace core
