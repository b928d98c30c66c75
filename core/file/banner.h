// The block that opens every indexed file, spool and bundle, and names and versions it.
//
//    0  90   title, zero-padded
//   90  u8   0x1A, so that a listing of the file ends here
//   91  u16  kind of the file
//   93  u16  its version
//   95  32   zero
//  127  u8   checksum: the sum of all bytes before it
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace core {

class FileBanner {
 public:
  static constexpr std::size_t kSize = 128;

  FileBanner() = default;
  FileBanner(std::string_view title, std::uint16_t kind, std::uint16_t version);

  std::string title() const;
  std::uint16_t kind() const;
  std::uint16_t version() const;
  bool IsSound() const;  // by its checksum

  std::array<char, kSize>& bytes() { return bytes_; }

 private:
  std::uint8_t BannerChecksum() const;

  std::array<char, kSize> bytes_{};
};

}  // namespace core
