// Holds the data of all open message parts in blocks of 16 KB. The most recently used blocks stay in memory; the others
// go to one temporary file, which is deleted when its last block is freed.
#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <string_view>
#include <vector>

#include "message/namespace.h"
#include "platform/base/types.h"

namespace message {

constexpr std::size_t kBlockSize = 16384;

class PartStore {
 public:
  using Bytes = std::shared_ptr<char[]>;

  // The caller owns a block, but only the store touches its fields.
  struct Block {
    Bytes bytes;                        // null while it lies in the file only
    std::optional<std::uint32_t> slot;  // the block's place in the file, if what stands there is up to date
    std::list<Block*>::iterator place;  // among those in memory
  };

  static PartStore& Shared();
  ~PartStore() { CloseFile(); }

  // Returns the block's bytes, reading them from the file if necessary, or null after a failure. They are valid as long
  // as the pointer is held.
  Bytes Read(Block& block);
  // Returns false if the block couldn't be read back.
  [[nodiscard]] bool Write(Block& block, std::size_t offset, std::string_view bytes);
  void Free(Block& block);

  void TrimAll();  // Moves as many blocks as possible to the file.
  std::size_t MemoryInUse();
  void SetBudget(std::size_t bytes);  // a sixteenth of the machine's memory until set

 private:
  PartStore();
  bool Load(Block& block);
  void Trim(std::size_t bytes);
  bool WriteOut(Block& block);
  void FreeSlot(Block& block);
  void CloseFile();

  std::mutex lock_;
  std::size_t budget_;
  std::size_t limit_;  // the budget, or less while the machine is short of memory
  std::size_t loads_until_check_ = 0;
  std::list<Block*> in_memory_;  // the one used last at the end
  HANDLE file_ = INVALID_HANDLE_VALUE;
  std::uint32_t slots_ = 0;
  std::vector<std::uint32_t> free_slots_;
};

}  // namespace message
