#include "message/body/part_store.h"

#include <algorithm>

#include "core/base/memory.h"
#include "platform/base/file.h"

namespace message {
namespace {

constexpr std::size_t kLoadsBetweenChecks = 64;

std::int64_t PositionOf(std::uint32_t slot) { return std::int64_t(slot) * std::int64_t(kBlockSize); }

}  // namespace

PartStore& PartStore::Shared() {
  static PartStore store;
  return store;
}

PartStore::PartStore() : budget_(TotalMemory() / 16), limit_(budget_) {}

std::size_t PartStore::MemoryInUse() {
  std::lock_guard guard(lock_);
  return in_memory_.size() * kBlockSize;
}

void PartStore::SetBudget(std::size_t bytes) {
  std::lock_guard guard(lock_);
  budget_ = limit_ = bytes;
}

bool PartStore::Load(Block& block) {
  if (block.bytes) {
    in_memory_.splice(in_memory_.end(), in_memory_, block.place);
    return true;
  }
  if (loads_until_check_-- == 0) {
    loads_until_check_ = kLoadsBetweenChecks;
    limit_ = std::min<std::size_t>(budget_, in_memory_.size() * kBlockSize + MemoryHeadroom());
  }
  Trim(limit_ > kBlockSize ? limit_ - kBlockSize : 0);
  Bytes bytes(new char[kBlockSize]);
  DWORD done = kBlockSize;
  if (block.slot && !ReadFileAt(file_, PositionOf(*block.slot), bytes.get(), kBlockSize, &done)) return false;
  if (done != kBlockSize) return false;
  block.bytes = std::move(bytes);
  block.place = in_memory_.insert(in_memory_.end(), &block);
  return true;
}

PartStore::Bytes PartStore::Read(Block& block) {
  std::lock_guard guard(lock_);
  return Load(block) ? block.bytes : nullptr;
}

bool PartStore::Write(Block& block, std::size_t offset, std::string_view bytes) {
  std::lock_guard guard(lock_);
  if (!Load(block)) return false;
  FreeSlot(block);
  bytes.copy(block.bytes.get() + offset, kBlockSize - offset);
  return true;
}

void PartStore::Free(Block& block) {
  std::lock_guard guard(lock_);
  if (block.bytes) in_memory_.erase(block.place);
  block.bytes.reset();
  FreeSlot(block);
}

void PartStore::TrimAll() {
  std::lock_guard guard(lock_);
  Trim(0);
}

// Blocks that can't be written out stay in memory.
void PartStore::Trim(std::size_t bytes) {
  while (in_memory_.size() * kBlockSize > bytes && WriteOut(*in_memory_.front())) {
    in_memory_.front()->bytes.reset();
    in_memory_.pop_front();
  }
}

bool PartStore::WriteOut(Block& block) {
  if (block.slot) return true;
  if (file_ == INVALID_HANDLE_VALUE) {
    const std::string path = GetTempFileName(GetTempPath(), "QX");
    if (path.empty()) return false;
    file_ = CreateFile(path, GENERIC_READ | GENERIC_WRITE, 0, OPEN_EXISTING, FILE_FLAG_DELETE_ON_CLOSE);
    if (file_ == INVALID_HANDLE_VALUE) {
      DeleteFile(path);
      return false;
    }
  }
  const std::uint32_t slot = free_slots_.empty() ? slots_ : free_slots_.back();
  DWORD done = 0;
  if (!WriteFileAt(file_, PositionOf(slot), block.bytes.get(), kBlockSize, &done) || done != kBlockSize) return false;
  if (slot == slots_)
    ++slots_;
  else
    free_slots_.pop_back();
  block.slot = slot;
  return true;
}

void PartStore::FreeSlot(Block& block) {
  if (!block.slot) return;
  free_slots_.push_back(*block.slot);
  block.slot.reset();
  if (free_slots_.size() == slots_) CloseFile();
}

void PartStore::CloseFile() {
  if (file_ != INVALID_HANDLE_VALUE) CloseHandle(file_);
  file_ = INVALID_HANDLE_VALUE;
  free_slots_.clear();
  slots_ = 0;
}

}  // namespace message
