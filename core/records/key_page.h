// One page of an index: 256 bytes of the file, at a multiple of 256.
//
//     0  u8   used length n, this byte included
//     1  ...  leaf:  K K K ...
//             inner: P K P K ... P    all keys below K lie under the P before it
//     n  ...  filler, '-'
//   254  u8   level and number of the index, mixed
//   255  u8   sum of bytes 0 to n-1 and 254
//
// A key K compares as a number with its lowest byte first; a pointer P is a page's position / 256 in three bytes.
#pragma once

#include <cstdint>
#include <cstring>

namespace core {

constexpr unsigned kPageSize = 256;
constexpr unsigned kMaxPageLevel = 10;
constexpr unsigned kMaxKeyLength = 50;

class KeyPage {
 public:
  unsigned used() const { return bytes_[0]; }
  std::uint8_t* at(unsigned offset) { return bytes_ + offset; }
  const std::uint8_t* at(unsigned offset) const { return bytes_ + offset; }

  void Clear(unsigned level, unsigned index) {
    bytes_[0] = 1;
    Seal(level, index);
  }
  // Call it after every change.
  void Seal(unsigned level, unsigned index) {
    std::memset(bytes_ + used(), '-', kTag - used());
    bytes_[kTag] = Tag(level, index);
    bytes_[kCheck] = Check();
  }
  bool IsSound(unsigned level, unsigned index) const { return bytes_[kTag] == Tag(level, index) && IsSound(); }
  bool IsSound() const {
    return used() >= 1 && used() <= kTag && bytes_[kCheck] == Check() &&
           std::memcmp(bytes_ + used(), Filler(), kTag - used()) == 0;
  }

  static std::uint8_t Tag(unsigned level, unsigned index) {
    return static_cast<std::uint8_t>(((level >> 3 | level << 5) & 0xE1) | index);
  }

 private:
  static constexpr unsigned kTag = 254, kCheck = 255;

  // Eight bytes at a time; what lies past the used ones is masked away.
  std::uint8_t Check() const {
    constexpr std::uint64_t kEven = 0x00FF00FF00FF00FF;
    std::uint64_t sums = 0;
    unsigned i = 0;
    for (; i + 8 <= used(); i += 8) {
      std::uint64_t word;
      std::memcpy(&word, bytes_ + i, 8);
      sums += (word & kEven) + (word >> 8 & kEven);
    }
    unsigned sum = bytes_[kTag];
    for (; i < used(); ++i) sum += bytes_[i];
    return static_cast<std::uint8_t>(sum + sums + (sums >> 16) + (sums >> 32) + (sums >> 48));
  }
  static const char* Filler() {
    static constexpr struct Bytes {
      char bytes[kPageSize];
      constexpr Bytes() : bytes() {
        for (char& byte : bytes) byte = '-';
      }
    } kFiller;
    return kFiller.bytes;
  }

  std::uint8_t bytes_[kPageSize];
};

}  // namespace core
