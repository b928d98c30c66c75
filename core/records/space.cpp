/*
 * Hands out room for records and key pages and takes it back. Free extents stand in two key trees,
 * one sorted by size to find the smallest that fits, the other by position to find neighbours to
 * join. The trees need pages themselves, so the header keeps a reserve of them, which Balance
 * brings to its due size before an extent is taken or added. Pieces left over from cutting a page
 * wait in deferred_ until the reserve is full again. Errors can come halfway, with the header in
 * memory already changed.
 */
#include "core/records/space.h"

#include <algorithm>
#include <iterator>

namespace core {
namespace {

constexpr std::uint32_t kGrowth = 1024;  // the file's length moves in these steps
constexpr std::uint8_t kFreeMark = 0xFE;
// The worst gap begins one byte after a page boundary: kPageSize - 1 bytes are lost up to the next
// one, and a whole page must follow.
constexpr std::uint32_t kSurelyHoldsPage = 2 * kPageSize - 1;  // wherever the gap lies
constexpr int kMostGapsTried = 16;

// Rounds 1025 up to 2048 in units of 1024 and leaves 1024 as it is. position + unit - 1 has to fit
// in 32 bits.
std::uint32_t RoundUp(std::uint32_t position, std::uint32_t unit) { return (position + unit - 1) / unit * unit; }

// The second of a key's two numbers is the more significant.
struct ExtentKey {
  std::uint8_t bytes[8];
  ExtentKey(std::uint32_t low, std::uint32_t high) {
    StoreLittle(bytes, low);
    StoreLittle(bytes + 4, high);
  }
  std::uint32_t low() const { return LoadLittle<std::uint32_t>(bytes); }
  std::uint32_t high() const { return LoadLittle<std::uint32_t>(bytes + 4); }
};

// Sorted by size and then by position, so a seek from {0, size} finds the smallest extent that is
// large enough, and the lowest of equal ones.
ExtentKey BySize(Extent extent) { return {extent.position, extent.size}; }
ExtentKey ByPosition(Extent extent) { return {extent.size, extent.position}; }
Extent FromSize(const ExtentKey& key) { return {key.low(), key.high()}; }
Extent FromPosition(const ExtentKey& key) { return {key.high(), key.low()}; }

bool HoldsPage(Extent extent) {
  // The first test keeps the subtraction in the second from wrapping. What is left beside a page
  // must cover the way to the next page boundary.
  return extent.size >= kPageSize && extent.size - kPageSize >= RoundUp(extent.position, kPageSize) - extent.position;
}

// 0 and 1 are answers of the tree, not errors, and both become 0.
DWORD Error(DWORD status) { return status > 1 ? status : 0; }

}  // namespace

// Overwrites the start of the extent, so that a record that lay there no longer begins with its
// 0xFF. An extent shorter than five bytes has no room for mark and size and gets zeros only.
DWORD Space::Mark(HeaderPage& header, Extent extent) {
  std::uint8_t mark[5] = {};
  if (extent.size >= sizeof mark) {
    mark[0] = kFreeMark;
    StoreLittle(mark + 1, extent.size);
  }
  std::uint32_t count = std::min<std::uint32_t>(extent.size, sizeof mark);
  return cache_.EngineWrite(header.file(), extent.position, mark, count) ? 0 : header.file().last_error();
}

DWORD Space::Grow(HeaderPage& header, std::uint32_t size, Extent* extent) {
  *extent = {header.used_end(), size};
  // Compared by subtraction, since the sum could wrap. A refusal leaves the header as it was.
  if (extent->position > kLastEnd || size > kLastEnd - extent->position) return kFileTooLong;
  header.used_end() = extent->end();
  header.changed() = HeaderPage::kGrown;
  if (extent->end() >= header.physical_length()) {
    header.physical_length() = RoundUp(extent->end(), kGrowth);
    // One byte at the new end makes the file that long. If the extent ends at 2049, the length
    // becomes 3072 and the byte goes to 3071.
    if (!cache_.EngineWrite(header.file(), header.physical_length() - 1, "*", 1)) return header.file().last_error();
  }
  return Mark(header, *extent);
}

// The extent must stand in both indexes exactly as given. If either lacks it, they contradict each
// other, and that is reported as damage.
DWORD Space::Remove(HeaderPage& header, Extent extent) {
  DWORD by_size = tree_.Delete(header, header.by_size(), BySize(extent).bytes);
  if (by_size != 1) return by_size ? by_size : DWORD{kDamagedPage};
  DWORD by_position = tree_.Delete(header, header.by_position(), ByPosition(extent).bytes);
  if (by_position != 1) return by_position ? by_position : DWORD{kDamagedPage};
  header.waste() -= extent.size;
  header.changed() = HeaderPage::kExtentRemoved;
  return 0;
}

// For an extent that is not in the indexes: a free one that ends where it begins is taken out and
// added to its front. With 50 bytes free at 100, an extent of 30 at 150 becomes one of 80 at 100.
DWORD Space::JoinPrevious(HeaderPage& header, Extent* extent) {
  ExtentKey key = ByPosition(*extent);
  DWORD status = tree_.Previous(header, header.by_position(), key.bytes);
  Extent previous = FromPosition(key);
  if (status != 1 || previous.end() != extent->position) return Error(status);
  *extent = {previous.position, previous.size + extent->size};
  return Remove(header, previous);
}

DWORD Space::Insert(HeaderPage& header, Extent extent) {
  ExtentKey key = ByPosition(extent);
  DWORD status = tree_.Next(header, header.by_position(), key.bytes);
  if (status > 1) return status;
  if (Extent next = FromPosition(key); status == 1 && next.position == extent.end()) {
    if (DWORD error = Remove(header, next)) return error;
    extent.size += next.size;
  }
  if (DWORD error = JoinPrevious(header, &extent)) return error;
  // Remove has taken the joined neighbours off, so the whole sum is added: 30 bytes freed beside
  // 50 give -50 + 80.
  header.waste() += extent.size;
  header.changed() = HeaderPage::kExtentAdded;
  for (const auto& [index, entry] :
       {std::pair{header.by_size(), BySize(extent)}, std::pair{header.by_position(), ByPosition(extent)}}) {
    // After kMadeRoom the key is not in yet and has to be tried again.
    do status = tree_.TryAdd(header, index, entry.bytes);
    while (status == KeyTree::kMadeRoom);
    if (status > 1) return status;
  }
  return 0;
}

DWORD Space::Allocate(HeaderPage& header, std::uint32_t size, Extent* extent) {
  if (DWORD error = Balance(header, Change::kAdd)) return error;
  ExtentKey key = BySize({0, size});
  DWORD status = tree_.Seek(header, header.by_size(), key.bytes);
  if (status > 1) return status;
  if (status == 1) {
    *extent = FromSize(key);
    // The whole gap is handed over, even if it is larger than asked for; the caller has to go by
    // the extent's own size.
    return Remove(header, *extent);
  }
  if (DWORD error = Grow(header, size, extent)) return error;
  // A gap at the old end that was too small by itself is used too, so the extent can begin before
  // that end and be larger than asked for.
  return JoinPrevious(header, extent);
}

DWORD Space::Free(HeaderPage& header, Extent extent) {
  // Comes before any change to the indexes, so a failed write leaves them as they were.
  if (DWORD error = Mark(header, extent)) return error;
  if (DWORD error = Balance(header, Change::kDelete)) return error;
  return Insert(header, extent);
}

DWORD Space::Trim(HeaderPage& header) {
  // Balancing may take back what a pass has gained, so only the whole pass counts.
  for (std::uint32_t end = UINT32_MAX; header.used_end() < end;) {
    end = header.used_end();
    ExtentKey key(0, 0);
    DWORD status = tree_.Last(header, header.by_position(), key.bytes);
    if (status > 1) return status;
    if (Extent last = FromPosition(key); status == 1 && last.end() >= end) {
      header.used_end() = last.position;
      if (DWORD error = Remove(header, last)) return error;
      header.changed() = HeaderPage::kTrimmed;
    }
    // The reserve's first page is its highest; 0 stands for an empty reserve.
    std::uint32_t page = header.reserve_count() ? header.reserve(0).value() : 0;
    if (page && page + kPageSize >= header.used_end()) {
      TakeHighestReservePage(header);
      header.used_end() = page;
      header.changed() = HeaderPage::kTrimmed;
      // Replaces the page just cut off. If no gap can hold one, the file grows again, and the loop
      // ends once a pass brings no lower end.
      if (DWORD error = Balance(header, Change::kDelete)) return error;
    }
  }
  return 0;
}

DWORD Space::Balance(HeaderPage& header, Change change) {
  // Pieces may be left from a call that ended with an error.
  deferred_.clear();
  // A page that is given back can split the indexes of free space, and they need more pages then; taking those out can
  // join the indexes again. So nothing is given back once the reserve was refilled, or that could go on for ever.
  bool was_refilled = false;
  for (;;) {
    // Worked out anew in each round, since the insertions below can change the heights. Heights of
    // 2 and 2 ask for 8 pages, if the header has room for so many.
    unsigned target =
        std::min<unsigned>(header.by_size().height() + header.by_position().height() + 4, HeaderPage::kReservePages);
    if (header.reserve_count() > target && !was_refilled) {
      Extent page{TakeHighestReservePage(header), kPageSize};
      if (DWORD error = Mark(header, page)) return error;
      if (DWORD error = Insert(header, page)) return error;
      continue;
    }
    while (header.reserve_count() < target) {
      was_refilled = true;
      const DWORD error = ObtainReservePage(header);
      // Deleting goes on with a smaller reserve, or a file at its greatest length could never be
      // emptied.
      if (error == kFileTooLong && change == Change::kDelete) break;
      if (error) return error;
    }
    if (deferred_.empty()) return 0;
    // One piece at a time: putting it into the indexes can use up reserve pages, so the next round
    // checks the reserve first.
    Extent extent = deferred_.back();
    deferred_.pop_back();
    if (DWORD error = Insert(header, extent)) return error;
  }
}

DWORD Space::ObtainReservePage(HeaderPage& header) {
  // Pieces that wait are not in the indexes, so using one costs no change to the trees.
  auto deferred = std::find_if(deferred_.rbegin(), deferred_.rend(), HoldsPage);
  if (deferred != deferred_.rend()) {
    Extent extent = *deferred;
    deferred_.erase(std::next(deferred).base());
    return Carve(header, extent);
  }
  ExtentKey key = BySize({0, kPageSize});
  DWORD status = tree_.Seek(header, header.by_size(), key.bytes);
  // A file can have very many gaps that are long enough but lie askew, so only a few are tried.
  for (int tried = 1; status == 1 && !HoldsPage(FromSize(key)); ++tried) {
    if (tried < kMostGapsTried) {
      status = tree_.Next(header, header.by_size(), key.bytes);
    } else {
      // After 16 gaps that lie askew, the search jumps to a size that holds a page at any
      // position, which ends the loop either way.
      key = BySize({0, kSurelyHoldsPage});
      status = tree_.Seek(header, header.by_size(), key.bytes);
    }
  }
  if (status > 1) return status;
  Extent extent = FromSize(key);
  if (status == 1) {
    if (DWORD error = Remove(header, extent)) return error;
  } else {
    std::uint32_t end = header.used_end();
    // Takes the way to the next page boundary and a page: from an end 100 bytes past a boundary,
    // that is 2 * kPageSize - 100.
    if (DWORD error = Grow(header, RoundUp(end, kPageSize) - end + kPageSize, &extent)) return error;
  }
  return Carve(header, extent);
}

// The extent must hold a page and be out of the indexes. What lies before and after the page is
// only put aside, because inserting it now could need pages from the very reserve that is being
// filled.
DWORD Space::Carve(HeaderPage& header, Extent extent) {
  Extent page{RoundUp(extent.position, kPageSize), kPageSize};
  if (DWORD error = Mark(header, page)) return error;
  PutReservePage(header, page.position);
  for (Extent part :
       {Extent{extent.position, page.position - extent.position}, Extent{page.end(), extent.end() - page.end()}}) {
    if (part.size == 0) continue;
    if (DWORD error = Mark(header, part)) return error;
    deferred_.push_back(part);
  }
  return 0;
}

}  // namespace core
