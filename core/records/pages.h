// The key pages in use, of all files: 239 buffers in front of the block cache.
#pragma once

#include <array>
#include <cstdint>

#include "core/file/block_cache.h"
#include "core/records/key_page.h"

namespace core {

class PagePool {
 public:
  static constexpr int kPages = 239;

  struct Page : KeyPage, UsageLinks {
    EngineFileBlock* file = nullptr;
    std::uint32_t position = 0;  // in the file
    bool changed = false;

   private:
    friend class PagePool;
    std::int16_t next_in_chain = -1;  // also links free pages
  };

  explicit PagePool(BlockCache& cache);

  // Null on failure, with the error in the file block. A page stays in its buffer until 239 others were asked for,
  // far more than one step on an index touches.
  Page* Load(EngineFileBlock& file, std::uint32_t position);
  // Empty, not read from the file, and marked changed.
  Page* New(EngineFileBlock& file, std::uint32_t position, unsigned level, unsigned index_number);
  void Drop(EngineFileBlock& file, std::uint32_t position);

  // Writes the changed pages to the block cache, in ascending order.
  [[nodiscard]] bool WriteBack(EngineFileBlock& file);
  bool HasChanges(const EngineFileBlock& file) const;
  // Drops the file's pages, including unwritten changes.
  void Forget(EngineFileBlock& file);

 private:
  std::int16_t& Chain(const EngineFileBlock& file, std::uint32_t position);
  std::int16_t Find(const EngineFileBlock& file, std::uint32_t position);
  std::int16_t Obtain(EngineFileBlock& file, std::uint32_t position);
  void Release(std::int16_t index);

  BlockCache& cache_;
  std::array<Page, kPages> pages_;
  std::array<std::int16_t, 512> chains_;
  std::int16_t free_ = 0;
  UsageOrder<std::array<Page, kPages>> usage_{pages_};
};

}  // namespace core
