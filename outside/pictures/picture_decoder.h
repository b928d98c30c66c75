// Decodes the pictures that messages carry, from memory. The bytes come from anywhere: a damaged file gives no picture,
// and one that would be too large is refused before it is unpacked.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

namespace outside {

enum class PictureFormat { kBmp, kJpeg, kPcx, kPng, kTiff };

struct DecodedPicture {
  int width = 0, height = 0;
  std::span<const std::uint32_t> pixels;   // 0xFFRRGGBB, row by row from the top; what was transparent is white
  std::shared_ptr<const void> owner;       // of the pixels
  int x_resolution = 0, y_resolution = 0;  // dots per inch of a TIFF page; 0: not given
  int page_count = 1;
  bool is_black_and_white = false;
};

// Pages count from 0. The bytes are taken for the given format only.
std::optional<DecodedPicture> DecodePicture(std::string_view bytes, PictureFormat format, int page,
                                            std::size_t most_pixels);

}  // namespace outside
