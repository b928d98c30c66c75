/*
 * Keeps file contents in a fixed pool of blocks, so that reads, writes and mappings work on
 * memory. A block is found by a hash of file and position, hangs in its file's clean or changed
 * list, and is ranked by its last use; Load sets up these links and Release undoes them. When the
 * pool is full, Obtain gives up the oldest unpinned block, which WriteBack first saves if it was
 * changed. Disk calls made through OnDisk can be repeated after an error. The private methods rely
 * on their callers for the lock.
 */
#include "core/file/block_cache.h"

#include <algorithm>
#include <cstring>

#include "core/file/file_errors.h"
#include "platform/base/fault.h"

namespace core {
namespace {

// The codes of fatal errors.
constexpr DWORD kNoFreeBlock = 0xE000C190, kClosedWithChanges = 0xE000C193, kBlockPastEnd = 0xE000C198;
// The record engine refuses to grow its files first, with an error of its own: this one is for all others.
constexpr DWORD kFileTooLarge = 223;  // the system's number
constexpr std::uint32_t kBlockSize = BlockCache::kBlockSize;
constexpr unsigned kSpareBlocks = 64;  // for more files mapped at once than there are blocks

// Works because the block size is a power of two: 5000 gives 4096, 4095 gives 0.
std::uint32_t BlockStart(std::uint32_t position) { return position & ~(kBlockSize - 1); }

// The cache's own lists are broken: going on would write wrong data.
[[noreturn]] void FatalError(DWORD code) { FailProgram(ErrorText(code).text); }

}  // namespace

BlockCache::BlockCache(unsigned blocks, Disk& disk)
    : disk_(disk),
      limit_(blocks),
      blocks_(blocks + kSpareBlocks),
      data_(std::make_unique_for_overwrite<char[]>(blocks_.size() * kBlockSize)) {
  // Chain masks with the size minus one, so it must be a power of two. The default 4096 + 64
  // blocks need at least 8320 chains and get 16384.
  std::size_t chains = 64;
  while (chains < 2 * blocks_.size()) chains *= 2;
  chains_.assign(chains, -1);
}

void BlockCache::SetRetryPrompt(RetryPrompt prompt) {
  std::lock_guard lock(lock_);
  retry_prompt_ = std::move(prompt);
}

bool BlockCache::EngineRetryPrompt(EngineFileBlock& file, DWORD error) {
  file.last_error_ = error;
  return retry_prompt_ && retry_prompt_(file, error);
}

bool BlockCache::Fail(EngineFileBlock& file, DWORD error) {
  file.last_error_ = error;
  return false;
}

template <typename Call>
bool BlockCache::OnDisk(EngineFileBlock& file, Call call) {
  while (DWORD error = call())
    if (!EngineRetryPrompt(file, error)) return Fail(file, error);
  return true;
}

bool BlockCache::ReadFromDisk(EngineFileBlock& file, std::uint32_t position, void* buffer, std::uint32_t count,
                              DWORD* done) {
  return OnDisk(file, [&] {
    const DWORD error = disk_.Read(file.handle_, position, buffer, count, done);
    // On a salvaged file the whole requested range becomes zeros and counts as read, even if only
    // a part of it was lost. Other errors still go to the prompt.
    if (error != ERROR_GEN_FAILURE || !file.lost_is_zero_) return error;
    file.has_lost_ = true;
    std::memset(buffer, 0, count);
    *done = count;
    return DWORD{ERROR_SUCCESS};
  });
}

void BlockCache::EngineBindFile(EngineFileBlock& file, HANDLE handle, std::uint32_t value) {
  std::lock_guard lock(lock_);
  // Blocks are matched by the address of the file block, so any left from an earlier binding would
  // pass for the new file's. Their unsaved changes are dropped.
  if (file.first_[0] >= 0 || file.first_[1] >= 0) EngineCloseFile(file, true);
  file.handle_ = handle;
  file.value_ = value;
  file.number_ = ++bindings_;
  file.last_error_ = 0;
  file.length_.reset();
  file.pinned_ = -1;
  file.keeper_ = nullptr;
  file.lost_is_zero_ = file.has_lost_ = false;
}

void BlockCache::SetLostIsZero(EngineFileBlock& file) {
  std::lock_guard lock(lock_);
  file.lost_is_zero_ = true;
}

void BlockCache::SetKeeper(EngineFileBlock& file, BlockKeeper* keeper) {
  std::lock_guard lock(lock_);
  // The pointer is only borrowed: the keeper must live until it is replaced or the file is bound
  // again. Closing the file does not remove it.
  file.keeper_ = keeper;
}

// Gives a copy, because WriteBack moves blocks between the lists while EngineFlushFile goes
// through them.
std::vector<std::int32_t> BlockCache::ChangedBlocks(const EngineFileBlock& file) const {
  std::vector<std::int32_t> changed;
  for (std::int32_t i = file.first_[true]; i >= 0; i = blocks_[i].next_of_file) changed.push_back(i);
  std::ranges::sort(changed, {}, [this](std::int32_t i) { return blocks_[i].position; });
  return changed;
}

bool BlockCache::KeepOld(EngineFileBlock& file, std::span<const std::uint32_t> positions) {
  return OnDisk(file, [&] { return file.keeper_->Keep(positions); });
}

// If this block's old content isn't saved yet, saves that of all changed blocks, so that a keeper which must sync does
// so once for many blocks.
bool BlockCache::WriteBack(std::int32_t index) {
  Block& block = blocks_[index];
  EngineFileBlock& file = *block.owner;
  if (!file.length_ || block.position >= *file.length_) FatalError(kBlockPastEnd);
  if (file.keeper_ && !file.keeper_->HasKept(block.position)) {
    std::vector<std::uint32_t> positions;
    for (std::int32_t i : ChangedBlocks(file)) positions.push_back(blocks_[i].position);
    if (!KeepOld(file, positions)) return false;
  }
  // The last block is written only up to the logical end: with a length of 4100, the block at 4096
  // gives 4 bytes.
  std::uint32_t count = std::min(kBlockSize, *file.length_ - block.position);
  if (!OnDisk(file, [&] { return disk_.Write(file.handle_, block.position, Data(index), count); })) return false;
  // Only now is the block clean; after an error it stays in the changed list and can be tried
  // again.
  UnlinkFromFile(index);
  LinkToFile(index, false);
  return true;
}

bool BlockCache::EngineFlushFile(EngineFileBlock& file) {
  std::lock_guard lock(lock_);
  if (file.first_[true] < 0) return true;
  return std::ranges::all_of(ChangedBlocks(file), [this](std::int32_t i) { return WriteBack(i); });
}

bool BlockCache::EngineHasChanges(const EngineFileBlock& file) {
  std::lock_guard lock(lock_);
  return file.first_[true] >= 0;
}

// The handle and the keeper stay in the file block, so a later call can use the file again and
// asks the disk for its length anew.
void BlockCache::EngineCloseFile(EngineFileBlock& file, bool discard) {
  std::lock_guard lock(lock_);
  if (!discard && file.first_[true] >= 0) FatalError(kClosedWithChanges);
  for (bool changed : {false, true})
    while (file.first_[changed] >= 0) Release(file.first_[changed]);
  file.length_.reset();
  file.pinned_ = -1;
}

std::optional<std::uint32_t> BlockCache::EngineFileLength(EngineFileBlock& file) {
  std::lock_guard lock(lock_);
  if (!file.length_) {
    std::uint64_t length = 0;
    if (!OnDisk(file, [&] { return disk_.GetLength(file.handle_, &length); })) return std::nullopt;
    if (length > UINT32_MAX) {
      Fail(file, kFileTooLarge);
      return std::nullopt;
    }
    file.length_ = static_cast<std::uint32_t>(length);
  }
  return file.length_;
}

bool BlockCache::EngineSetLength(EngineFileBlock& file, std::uint32_t length) {
  std::lock_guard lock(lock_);
  std::optional<std::uint32_t> old_length = EngineFileLength(file);
  if (!old_length) return false;
  if (file.keeper_ && length < *old_length) {
    std::vector<std::uint32_t> positions;
    // Saves what the cut destroys, from the block that holds the new end: 12000 cut to 5000 gives
    // 4096 and 8192. The 64-bit counter can't wrap to 0 when the old length is near 4 GB.
    for (std::uint64_t position = BlockStart(length); position < *old_length; position += kBlockSize)
      if (!file.keeper_->HasKept(static_cast<std::uint32_t>(position)))
        positions.push_back(static_cast<std::uint32_t>(position));
    if (!positions.empty() && !KeepOld(file, positions)) return false;
  }
  // Blocks past the new end go without being written, changed or not. In the block that is cut,
  // the tail becomes zero, so that old bytes don't come back if the file grows: with 5000, the
  // block at 4096 keeps 904 bytes.
  for (bool changed : {false, true}) {
    for (std::int32_t i = file.first_[changed], next; i >= 0; i = next) {
      next = blocks_[i].next_of_file;
      std::uint32_t position = blocks_[i].position;
      if (position >= length)
        Release(i);
      else if (length - position < kBlockSize)
        std::memset(Data(i) + (length - position), 0, kBlockSize - (length - position));
    }
  }
  file.pinned_ = -1;
  file.length_ = length;
  return OnDisk(file, [&] { return disk_.SetLength(file.handle_, length); });
}

bool BlockCache::EngineRead(EngineFileBlock& file, std::uint32_t position, void* buffer, std::uint32_t count) {
  std::lock_guard lock(lock_);
  std::optional<std::uint32_t> length = EngineFileLength(file);
  if (!length) return false;
  // The sum is taken in 64 bits, as it could wrap in 32. Zero bytes at the very end are allowed.
  if (std::uint64_t{position} + count > *length) return Fail(file, kPastEnd);
  char* to = static_cast<char*>(buffer);
  while (count > 0) {
    std::int32_t index = Load(file, BlockStart(position), true);
    if (index < 0) return false;
    std::uint32_t offset = position % kBlockSize;
    std::uint32_t part = std::min(count, kBlockSize - offset);
    std::memcpy(to, Data(index) + offset, part);
    to += part;
    position += part;
    count -= part;
  }
  return true;
}

bool BlockCache::EngineReadDirect(EngineFileBlock& file, std::uint32_t position, void* buffer, std::uint32_t count) {
  std::lock_guard lock(lock_);
  DWORD done = 0;
  if (!ReadFromDisk(file, position, buffer, count, &done)) return false;
  return done == count || Fail(file, kShortRead);
}

bool BlockCache::EngineWrite(EngineFileBlock& file, std::uint32_t position, const void* buffer, std::uint32_t count) {
  std::lock_guard lock(lock_);
  std::optional<std::uint32_t> length = EngineFileLength(file);
  if (!length) return false;
  if (std::uint64_t{position} + count > UINT32_MAX) return Fail(file, kFileTooLarge);
  const char* from = static_cast<const char*>(buffer);
  while (count > 0) {
    std::uint32_t offset = position % kBlockSize;
    std::uint32_t part = std::min(count, kBlockSize - offset);
    // Key pages come back long after their blocks have left a small cache: reading those again would double the work.
    // If the disk refuses that, they wait in the cache like all others.
    if (part < kBlockSize && position + part <= *length && Find(file, BlockStart(position)) < 0 && used_ >= limit_ &&
        (!file.keeper_ || file.keeper_->HasKept(BlockStart(position))) &&
        !disk_.Write(file.handle_, position, from, part)) {
      // The part lay inside the file and no block held a copy of it, so neither the length nor the
      // cache needs a change.
      from += part;
      position += part;
      count -= part;
      continue;
    }
    std::int32_t index = Load(file, BlockStart(position), part < kBlockSize);
    if (index < 0) return false;
    std::memcpy(Data(index) + offset, from, part);
    MarkChanged(index);
    from += part;
    position += part;
    count -= part;
    // Raised part by part, so that the length covers each changed block, as WriteBack demands,
    // even if a later part fails.
    file.length_ = std::max(*file.length_, position);
  }
  return true;
}

std::span<const char> BlockCache::EngineMapAt(EngineFileBlock& file, std::uint32_t position) {
  std::lock_guard lock(lock_);
  std::optional<std::uint32_t> length = EngineFileLength(file);
  if (!length) return {};
  if (position >= *length) {
    Fail(file, kPastEnd);
    return {};
  }
  std::int32_t index = Load(file, BlockStart(position), true);
  if (index < 0) return {};
  file.pinned_ = index;
  std::uint32_t offset = position % kBlockSize;
  return {Data(index) + offset, std::min(kBlockSize - offset, *length - position)};
}

void BlockCache::EngineUnmap(EngineFileBlock& file) {
  std::lock_guard lock(lock_);
  file.pinned_ = -1;
}

std::int32_t& BlockCache::Chain(const EngineFileBlock& file, std::uint32_t position) {
  // The binding number sets the same positions of different files apart. The shift brings high
  // bits down to those the mask keeps.
  std::uint32_t hash = (position / kBlockSize + file.number_ * 0x9E3779B1u) * 0x85EBCA6Bu;
  return chains_[(hash ^ hash >> 15) & (chains_.size() - 1)];
}

std::int32_t BlockCache::Find(const EngineFileBlock& file, std::uint32_t position) {
  std::int32_t index = Chain(file, position);
  while (index >= 0 && (blocks_[index].owner != &file || blocks_[index].position != position))
    index = blocks_[index].next_in_chain;
  return index;
}

std::int32_t BlockCache::Load(EngineFileBlock& file, std::uint32_t position, bool fill) {
  std::int32_t index = Find(file, position);
  if (index >= 0) {
    usage_.Touch(index);
    return index;
  }
  index = Obtain(file);
  if (index < 0) return -1;
  char* data = Data(index);
  DWORD done = 0;
  // Callers have fetched the length before, so it is set here. A block that starts past the end is
  // not read but zeroed.
  if (fill && position < *file.length_ && !ReadFromDisk(file, position, data, kBlockSize, &done)) {
    // The block is in no chain or list yet, so it goes straight back to the free ones; Release
    // would look for it in vain.
    blocks_[index].next_in_chain = free_;
    free_ = index;
    return -1;
  }
  // On disk the file may still be longer than its logical length says.
  done = std::min(done, position < *file.length_ ? *file.length_ - position : 0);
  // Bytes past the logical end are kept zero, so that a write beyond it leaves a gap of zeros.
  std::memset(data + done, 0, kBlockSize - done);

  Block& block = blocks_[index];
  std::int32_t& chain = Chain(file, position);
  block.owner = &file;
  block.position = position;
  block.next_in_chain = chain;
  chain = index;
  usage_.Add(index);
  LinkToFile(index, false);
  return index;
}

std::int32_t BlockCache::OldestUnpinned() const {
  std::int32_t index = usage_.oldest();
  while (index >= 0 && blocks_[index].owner->pinned_ == index) index = blocks_[index].newer;
  return index;
}

// Returns an unused block: a free one, a new one up to the limit, or the least recently used one after writing it back.
std::int32_t BlockCache::Obtain(EngineFileBlock& file) {
  if (free_ < 0 && used_ >= limit_) {
    std::int32_t index = OldestUnpinned();
    const EngineFileBlock* stuck = nullptr;  // the first file that can't be written
    while (index >= 0 && blocks_[index].changed && !WriteBack(index)) {
      // The changes of a unit can wait in memory, so that other files don't suffer. They are tried again after all
      // other blocks. Of a plain file, the user has just been told.
      const EngineFileBlock& owner = *blocks_[index].owner;
      if (!stuck) stuck = &owner;
      if (owner.keeper_) {
        // Touching makes them the newest, so the next candidate is a block that hasn't been tried,
        // as long as there is one.
        for (std::int32_t changed : ChangedBlocks(owner)) usage_.Touch(changed);
        index = OldestUnpinned();
      }
      // Meeting a changed block of the first stuck file again means that the other candidates have
      // been tried as well.
      if (!owner.keeper_ || (blocks_[index].changed && blocks_[index].owner == stuck)) {
        // The caller looks at its own file block, so the error is copied there from the owner's.
        Fail(file, owner.last_error_);
        return -1;
      }
    }
    // A negative index means that every block in use is pinned. Then one of the spare blocks is
    // taken beyond the limit, until they run out too.
    if (index >= 0)
      Release(index);
    else if (used_ == blocks_.size())
      FatalError(kNoFreeBlock);
  }
  if (free_ < 0) return static_cast<std::int32_t>(used_++);
  std::int32_t index = free_;
  free_ = blocks_[index].next_in_chain;
  return index;
}

// Drops the content without writing it, so callers save changes first or mean to lose them. The
// owner is cleared only after the unlinking, as the chain and the file's list are found through
// it.
void BlockCache::Release(std::int32_t index) {
  Block& block = blocks_[index];
  std::int32_t* link = &Chain(*block.owner, block.position);
  while (*link != index) link = &blocks_[*link].next_in_chain;
  *link = block.next_in_chain;
  usage_.Remove(index);
  UnlinkFromFile(index);
  block.owner = nullptr;
  block.next_in_chain = free_;
  free_ = index;
}

void BlockCache::LinkToFile(std::int32_t index, bool changed) {
  Block& block = blocks_[index];
  std::int32_t& first = block.owner->first_[changed];
  // The flag must name the list the block hangs in, since UnlinkFromFile uses it to find the head.
  // So a block is unlinked before it is linked with another flag.
  block.changed = changed;
  block.previous_of_file = -1;
  block.next_of_file = first;
  if (first >= 0) blocks_[first].previous_of_file = index;
  first = index;
}

void BlockCache::UnlinkFromFile(std::int32_t index) {
  Block& block = blocks_[index];
  (block.previous_of_file >= 0 ? blocks_[block.previous_of_file].next_of_file : block.owner->first_[block.changed]) =
      block.next_of_file;
  if (block.next_of_file >= 0) blocks_[block.next_of_file].previous_of_file = block.previous_of_file;
}

void BlockCache::MarkChanged(std::int32_t index) {
  if (blocks_[index].changed) return;
  UnlinkFromFile(index);
  LinkToFile(index, true);
}

BlockCache& SharedBlockCache() {
  // Lives as long as the process: files may be closed while it ends.
  static BlockCache& cache = *new BlockCache;
  return cache;
}

}  // namespace core
