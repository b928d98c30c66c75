// The page that opens every indexed file, right behind its 128-byte banner.
//
//    0  u32      change counter: moves each time a writer begins; other processes reread the file when it does
//    4  u8       a writer is at work; a file found so was left in the middle of a change
//    5  u8       the header differs from the stored one; says what changed last
//    6  u32      not used on disk
//   11  u8       number of index descriptors kept in a record, for indexes added to an older file
//   12  u32      that record, or 0
//   16  u32      where the header page ends in the file
//   20  u32      end of used space
//   24  u32      length to which the file was extended
//   28  u32      bytes in free extents and bytes given up
//   32  u8       number of reserve pages
//   33  13 u32   reserve pages, highest first: empty key pages, so that an index can grow without asking for space
//   85  u8       number n of index descriptors here
//   86  9 n      index descriptors; 0 and 1 hold the free space, by size and by position
//       ...      the fields of the file's own kind
//  end  u8       sum of all bytes before it
#pragma once

#include <cassert>
#include <cstdint>

#include "core/base/little_endian.h"
#include "core/file/block_cache.h"

namespace core {

// The descriptor of one index.
//
//   0  u32  root page, 0 while the index is empty
//   4  u8   level of the root page; leaves are level 0
//   5  u8   number of the index
//   6  u16  length of a key
//   8  u8   2: adding a key that is there does nothing, instead of failing
class IndexDescriptor : public RecordView {
 public:
  static constexpr std::size_t kSize = 9;
  static constexpr std::uint8_t kIgnoreRepeated = 2;

  IndexDescriptor() = default;
  explicit IndexDescriptor(char* data) : RecordView(data, kSize) {}
  auto root() const { return At<std::uint32_t>(0); }
  auto height() const { return At<std::uint8_t>(4); }
  auto number() const { return At<std::uint8_t>(5); }
  auto key_length() const { return At<std::uint16_t>(6); }
  auto flags() const { return At<std::uint8_t>(8); }
};

class HeaderPage : public RecordView {
 public:
  static constexpr std::uint32_t kPosition = 128;    // in the file
  static constexpr std::uint32_t kFixedLength = 86;  // without the descriptors
  static constexpr unsigned kReservePages = 13;

  enum Change : std::uint8_t {
    kOther = 0x01,
    kReservePut = 0x42,
    kReserveTaken = 0x43,
    kExtentRemoved = 0x44,
    kExtentAdded = 0x45,
    kGrown = 0x46,
    kTrimmed = 0x47,
    kRootChanged = 0x48,
  };

  HeaderPage() = default;
  HeaderPage(char* data, std::size_t size) : RecordView(data, size), data_(data) {}  // of a file that isn't open
  HeaderPage(char* data, std::size_t size, EngineFileBlock& file) : RecordView(data, size), data_(data), file_(&file) {}

  EngineFileBlock& file() const { return *file_; }

  auto change_counter() const { return At<std::uint32_t>(0); }
  auto writing() const { return At<std::uint8_t>(4); }
  auto changed() const { return At<std::uint8_t>(5); }
  auto further_count() const { return At<std::uint8_t>(11); }
  auto further_record() const { return At<std::uint32_t>(12); }
  auto header_end() const { return At<std::uint32_t>(16); }
  auto used_end() const { return At<std::uint32_t>(20); }
  auto physical_length() const { return At<std::uint32_t>(24); }
  auto waste() const { return At<std::uint32_t>(28); }
  auto reserve_count() const { return At<std::uint8_t>(32); }
  auto reserve(unsigned i) const { return At<std::uint32_t>(33 + 4 * i); }
  auto index_count() const { return At<std::uint8_t>(85); }
  IndexDescriptor index(unsigned i) const {
    assert(Holds(kFixedLength + IndexDescriptor::kSize * i, IndexDescriptor::kSize));
    return IndexDescriptor(data_ + kFixedLength + IndexDescriptor::kSize * i);
  }
  void SetCheckByte() { At<std::uint8_t>(size() - 1) = Sum(); }
  bool HasSoundCheckByte() const { return At<std::uint8_t>(size() - 1) == Sum(); }
  IndexDescriptor by_size() const { return index(0); }
  IndexDescriptor by_position() const { return index(1); }

 private:
  std::uint8_t Sum() const {
    std::uint8_t sum = 0;
    for (std::size_t i = 0; i + 1 < size(); ++i) sum = static_cast<std::uint8_t>(sum + data_[i]);
    return sum;
  }

  char* data_ = nullptr;
  EngineFileBlock* file_ = nullptr;
};

}  // namespace core
