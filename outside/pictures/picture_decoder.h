// Decodes the pictures that messages carry, from memory. The bytes come from anywhere: a damaged file gives no picture,
// and one that would be too large, or take far longer than its pixels do, is refused before it is unpacked.
//
//   PictureReader reader(bytes, PictureFormat::kTiff);
//   for (int page = 0; page < reader.page_count(); ++page)
//     if (const auto picture = reader.Read(page, kMostPixels)) Show(*picture);
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

namespace outside {

enum class PictureFormat { kBmp, kJpeg, kPcx, kPng, kTiff };

struct PictureSize {
  int width = 0, height = 0;
  std::size_t pixels() const { return std::size_t(width) * std::size_t(height); }
};

struct DecodedPicture {
  int width = 0, height = 0;
  std::span<const std::uint32_t> pixels;   // 0xFFRRGGBB, row by row from the top; what was transparent is white
  std::shared_ptr<const void> owner;       // of the pixels
  PictureSize full_size;                   // in the file; the picture may be a reduced one
  int x_resolution = 0, y_resolution = 0;  // dots per inch of a TIFF page; 0: not given
  bool is_black_and_white = false;
};

// The bytes are taken for the given format only, and must outlive the reader.
class PictureReader {
 public:
  static constexpr std::size_t kLargestPage = 64 << 20;  // in pixels

  PictureReader(std::string_view bytes, PictureFormat format);
  ~PictureReader();

  int page_count() const { return page_count_; }
  // Pages count from 0. None for a page that can't be read, or is larger than the largest.
  std::optional<PictureSize> SizeOf(int page);
  // A page with more pixels than that is reduced.
  std::optional<DecodedPicture> Read(int page, std::size_t most_pixels);

 private:
  struct Source;

  std::string_view bytes_;
  PictureFormat format_;
  std::unique_ptr<Source> source_;  // null for a format that is decoded here
  int page_count_ = 1;
};

}  // namespace outside
