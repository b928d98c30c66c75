// Keys of the store's indexes, with the operations that seek and step through an index.
//
//   IndexKey key(box_id);                             keys are ordered by their last field first
//   Found found = key.SeekEqual(file, 21);
//   if (found == Found::kFound) Use(key.record());
//   if (found == Found::kFailed) return false;
#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "core/records/indexed_file.h"
#include "store/namespace.h"

namespace store {

using Found = IndexedFile::KeyResult;  // kFailed, kNone, kFound

template <std::size_t length>
class StoredKey {
 public:
  static constexpr std::size_t kLength = length;

  StoredKey() = default;
  explicit StoredKey(std::span<const char> bytes) {
    std::copy_n(bytes.begin(), std::min(bytes.size(), length), bytes_.begin());
  }
  std::span<const char> bytes() const { return bytes_; }
  bool operator==(const StoredKey&) const = default;

  // The first key that is not below this one.
  [[nodiscard]] Found Seek(IndexedFile& file, unsigned index) { return file.SeekKey(index, bytes_); }
  [[nodiscard]] Found First(IndexedFile& file, unsigned index) { return file.FirstKey(index, bytes_); }
  [[nodiscard]] Found Last(IndexedFile& file, unsigned index) { return file.LastKey(index, bytes_); }
  [[nodiscard]] Found Next(IndexedFile& file, unsigned index) { return file.NextKey(index, bytes_); }
  [[nodiscard]] Found Prev(IndexedFile& file, unsigned index) { return file.PrevKey(index, bytes_); }
  [[nodiscard]] bool Add(IndexedFile& file, unsigned index) const { return file.AddKey(index, bytes_); }
  [[nodiscard]] bool Delete(IndexedFile& file, unsigned index) const { return file.DeleteKey(index, bytes_); }

 protected:
  template <RecordValue T>
  T Get(std::size_t offset) const {
    return LoadLittle<T>(bytes_.data() + offset);
  }
  template <RecordValue T>
  void Set(std::size_t offset, T value) {
    StoreLittle(bytes_.data() + offset, value);
  }
  // Runs `step`, and returns kNone if the key that it finds differs from this one in the bytes from `offset` on.
  template <typename Step>
  Found WithEqualEnd(std::size_t offset, Step step) {
    std::array<char, length> before = bytes_;
    Found found = step();
    bool equal = std::equal(before.begin() + offset, before.end(), bytes_.begin() + offset);
    return found == Found::kFound && !equal ? Found::kNone : found;
  }

 private:
  std::array<char, length> bytes_{};
};

// A record number, then the value under which the record is found.
template <RecordValue T>
class ValueKey : public StoredKey<4 + sizeof(T)> {
 public:
  explicit ValueKey(T value = {}, std::uint32_t record = 0) {
    this->Set(0, record);
    this->Set(4, value);
  }
  std::uint32_t record() const { return this->template Get<std::uint32_t>(0); }
  T value() const { return this->template Get<T>(4); }

  [[nodiscard]] Found SeekEqual(IndexedFile& file, unsigned index) {
    return this->WithEqualEnd(4, [&] { return this->Seek(file, index); });
  }
  [[nodiscard]] Found PrevEqual(IndexedFile& file, unsigned index) {
    return this->WithEqualEnd(4, [&] { return this->Prev(file, index); });
  }
};

using IndexKey = ValueKey<std::uint32_t>;
using ShortIndexKey = ValueKey<std::uint16_t>;

}  // namespace store
