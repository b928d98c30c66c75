// The space behind a file's header page: every byte belongs to a record, a free extent, a key page or the waste.
//
// Free extents stand in two of the file's own indexes, by size for the best fit and by position for the neighbours.
// Such an index may need a key page itself, so a few empty ones are kept in reserve; Balance refills the reserve
// between the changes to an index, never in their midst.
//
// On disk a free extent begins with 0xFE and its size, or is all zeros when it is too short for that.
#pragma once

#include <cstdint>
#include <vector>

#include "core/records/btree.h"

namespace core {

struct Extent {
  std::uint32_t position = 0, size = 0;
  std::uint32_t end() const { return position + size; }
  bool operator==(const Extent&) const = default;
};

// Every call returns 0 or an error number.
class Space {
 public:
  static constexpr std::uint32_t kLastEnd = 0xFFFE0000;  // of any file: the lock bytes lie above it

  Space(BlockCache& cache, KeyTree& tree) : cache_(cache), tree_(tree) {}

  // Allocates at least `size` bytes. The caller frees what it doesn't need.
  DWORD Allocate(HeaderPage& header, std::uint32_t size, Extent* extent);
  DWORD Free(HeaderPage& header, Extent extent);
  // Lowers the end of used space when nothing lies before it.
  DWORD Trim(HeaderPage& header);
  enum class Change { kAdd, kDelete };
  // Before a change to an index. In a file that can't grow any more, a deletion makes do with a short reserve.
  DWORD Balance(HeaderPage& header, Change change);

 private:
  DWORD Mark(HeaderPage& header, Extent extent);
  DWORD Grow(HeaderPage& header, std::uint32_t size, Extent* extent);
  DWORD Remove(HeaderPage& header, Extent extent);
  DWORD JoinPrevious(HeaderPage& header, Extent* extent);
  DWORD Insert(HeaderPage& header, Extent extent);  // joined with its neighbours
  DWORD ObtainReservePage(HeaderPage& header);
  DWORD Carve(HeaderPage& header, Extent extent);

  BlockCache& cache_;
  KeyTree& tree_;
  std::vector<Extent> deferred_;  // what carving left over, until Balance can free it
};

}  // namespace core
