// For tests: picture files as another program writes them.
#pragma once

#include <cstdint>
#include <cstdio>
#include <iterator>
#include <string>
#include <utility>

namespace outside {

// The arguments of ImageMagick's "convert", up to the name of the format: "-size 4x2 xc:red png".
inline std::string MakePicture(const std::string& arguments) {
  std::string bytes;
  FILE* pipe = popen(("convert " + arguments + ":-").c_str(), "r");
  char block[4096];
  for (std::size_t got; pipe && (got = std::fread(block, 1, sizeof block, pipe)) > 0;) bytes.append(block, got);
  if (pipe) pclose(pipe);
  return bytes;
}

// Three pages of 1728 x 1100 pixels.
inline std::string MakeFax() {
  return MakePicture(
      "-size 1728x1100 xc:white xc:black pattern:checkerboard -monochrome -units PixelsPerInch -density 204x196 "
      "-compress Group4 tiff");
}

// A TIFF file of black (0) and white (1) pages, not compressed.
inline std::string MakeScan(int width, int height, const std::string& pages) {
  std::string file("II*\0", 4);
  const auto put = [&](auto value) {
    for (std::size_t i = 0; i < sizeof value; ++i) file += char(value >> 8 * i);
  };
  const std::uint32_t size = std::uint32_t((width + 7) / 8 * height);
  put(std::uint32_t{8});
  for (const char page : pages) {
    const std::pair<int, std::uint32_t> entries[] = {{256, width}, {257, height}, {258, 1},      {259, 1},   {262, 1},
                                                     {273, 0},     {277, 1},      {278, height}, {279, size}};
    const auto data = std::uint32_t(file.size() + 2 + 12 * std::size(entries) + 4);
    put(std::uint16_t(std::size(entries)));
    for (const auto& [tag, value] : entries) {
      put(std::uint16_t(tag));
      put(std::uint16_t{4});
      put(std::uint32_t{1});
      put(tag == 273 ? data : value);
    }
    put(&page == &pages.back() ? std::uint32_t{} : data + size);
    file.append(size, page == '0' ? '\0' : '\xFF');
  }
  return file;
}

}  // namespace outside
