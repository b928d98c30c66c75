/*
 * Holds key pages in 239 buffers and finds them by file and position through 512 hash chains. Load
 * and New get a buffer from Obtain, which takes a free one or, when none is left, the one unused
 * longest. A buffer is either in one chain and the usage order, or in the free list; chains and
 * free list share next_in_chain. The pool takes no lock itself, so callers must hold one.
 */
#include "core/records/pages.h"

#include <algorithm>

namespace core {

PagePool::PagePool(BlockCache& cache) : cache_(cache) {
  chains_.fill(-1);
  for (int i = 0; i < kPages; ++i) pages_[i].next_in_chain = static_cast<std::int16_t>(i + 1 < kPages ? i + 1 : -1);
}

std::int16_t& PagePool::Chain(const EngineFileBlock& file, std::uint32_t position) {
  // Neighbouring pages differ by 1 here, and the multiplication spreads them: hashes 1 and 2 lead
  // to chains 316 and 120. The shift leaves 9 bits, 0 to 511, so it must change together with the
  // size of chains_.
  auto hash = static_cast<std::uint32_t>(position / kPageSize + (reinterpret_cast<std::uintptr_t>(&file) >> 4));
  return chains_[hash * 0x9E3779B1u >> 23];
}

std::int16_t PagePool::Find(const EngineFileBlock& file, std::uint32_t position) {
  std::int16_t index = Chain(file, position);
  while (index >= 0 && (pages_[index].position != position || pages_[index].file != &file))
    index = pages_[index].next_in_chain;
  return index;
}

PagePool::Page* PagePool::Load(EngineFileBlock& file, std::uint32_t position) {
  std::int16_t index = Find(file, position);
  if (index >= 0) {
    usage_.Touch(index);
    return &pages_[index];
  }
  index = Obtain(file, position);
  if (index < 0) return nullptr;
  if (!cache_.EngineRead(file, position, pages_[index].at(0), kPageSize)) {
    Release(index);
    return nullptr;
  }
  return &pages_[index];
}

PagePool::Page* PagePool::New(EngineFileBlock& file, std::uint32_t position, unsigned level, unsigned index_number) {
  // An old copy must go first, or two buffers would stand for one position; its unwritten changes
  // are lost with it.
  Drop(file, position);
  std::int16_t index = Obtain(file, position);
  if (index < 0) return nullptr;
  pages_[index].Clear(level, index_number);
  pages_[index].changed = true;
  return &pages_[index];
}

void PagePool::Drop(EngineFileBlock& file, std::uint32_t position) {
  std::int16_t index = Find(file, position);
  if (index >= 0) Release(index);
}

std::int16_t PagePool::Obtain(EngineFileBlock& file, std::uint32_t position) {
  if (free_ < 0) {
    const auto index = static_cast<std::int16_t>(usage_.oldest());
    Page& oldest = pages_[index];
    // Writes all changed pages of that file, not just this one, so later evictions from it need no
    // writing. On failure the buffer keeps its page and its change.
    if (oldest.changed && !WriteBack(*oldest.file)) {
      cache_.Fail(file, oldest.file->last_error());  // it may be another file's
      return -1;
    }
    Release(index);
  }
  std::int16_t index = free_;
  Page& page = pages_[index];
  free_ = page.next_in_chain;
  page.file = &file;
  page.position = position;
  page.changed = false;
  std::int16_t& chain = Chain(file, position);
  page.next_in_chain = chain;
  chain = index;
  usage_.Add(index);
  return index;
}

void PagePool::Release(std::int16_t index) {
  Page& page = pages_[index];
  // The chain is found by file and position, so both must still be set here.
  std::int16_t* link = &Chain(*page.file, page.position);
  while (*link != index) link = &pages_[*link].next_in_chain;
  *link = page.next_in_chain;
  usage_.Remove(index);
  page.file = nullptr;
  page.changed = false;
  page.next_in_chain = free_;
  free_ = index;
}

bool PagePool::WriteBack(EngineFileBlock& file) {
  std::array<Page*, kPages> changed;
  auto end = changed.begin();
  for (Page& page : pages_)
    if (page.changed && page.file == &file) *end++ = &page;
  std::sort(changed.begin(), end, [](Page* a, Page* b) { return a->position < b->position; });
  for (auto page = changed.begin(); page != end; ++page) {
    // A page changed without a new Seal fails here, before it can reach the block cache. Pages
    // written earlier in the loop are already unmarked; the rest stay changed.
    if (!(*page)->IsSound()) return cache_.Fail(file, kDamagedPage);
    if (!cache_.EngineWrite(file, (*page)->position, (*page)->at(0), kPageSize)) return false;
    (*page)->changed = false;
  }
  return true;
}

bool PagePool::HasChanges(const EngineFileBlock& file) const {
  return std::ranges::any_of(pages_, [&](const Page& page) { return page.changed && page.file == &file; });
}

void PagePool::Forget(EngineFileBlock& file) {
  for (int i = 0; i < kPages; ++i)
    if (pages_[i].file == &file) Release(static_cast<std::int16_t>(i));
}

}  // namespace core
