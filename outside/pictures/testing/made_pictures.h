// For tests: picture files as another program writes them.
#pragma once

#include <zlib.h>

#include <cstdint>
#include <cstdio>
#include <iterator>
#include <string>
#include <utility>

namespace outside {

// The arguments of ImageMagick's "convert", up to the name of the format: "-size 4x2 xc:red png".
inline std::string MakePicture(const std::string& arguments) {
  std::string bytes;
  // The shell reads the arguments, so a colour such as '#00000080' needs its quotes. "png:-" makes
  // convert write to its output. If it can't run, the result is empty.
  FILE* pipe = popen(("convert " + arguments + ":-").c_str(), "r");
  char block[4096];
  for (std::size_t got; pipe && (got = std::fread(block, 1, sizeof block, pipe)) > 0;) bytes.append(block, got);
  if (pipe) pclose(pipe);
  return bytes;
}

inline std::string Repeat(const std::string& text, int times) {
  std::string all;
  for (all.reserve(text.size() * std::size_t(times)); times > 0; --times) all += text;
  return all;
}

// As PNG files pack their data and texts.
inline std::string PackZeros(int megabytes) {
  const std::string zeros(1 << 20, '\0');
  std::string packed(zeros.size(), '\0');
  z_stream stream{};
  // Negative window bits leave out the zlib header, which must stand only once, before all the
  // copies.
  deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY);
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(zeros.data()));
  stream.avail_in = uInt(zeros.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = uInt(packed.size());
  // A full flush ends on a whole byte and lets nothing later refer back, so each copy unpacks by
  // itself to one megabyte.
  deflate(&stream, Z_FULL_FLUSH);  // so that it can be repeated
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  // The two bytes are the zlib header. No final block or checksum follows, so the stream just
  // stops.
  return "\x78\xDA" + Repeat(packed, megabytes);
}

inline std::string InsertPngChunks(std::string png, const std::string& type, const std::string& data, int times = 1) {
  // The signature has 8 bytes, and the IHDR chunk 25: length, type, 13 bytes of data and checksum.
  constexpr std::size_t kBehindHeader = 33;
  const auto number = [](std::size_t value) {
    return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
  };
  const std::string body = type + data;
  // The checksum covers the type and the data, but not the length before them.
  const uLong sum = crc32(0, reinterpret_cast<const Bytef*>(body.data()), uInt(body.size()));
  return png.insert(kBehindHeader, Repeat(number(data.size()) + body + number(sum), times));
}

// Three pages of 1728 x 1100 pixels.
inline std::string MakeFax() {
  // Group4 packs only one-bit images, hence -monochrome. The density is what the reader should
  // report as resolution.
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
  // Rows are filled up to whole bytes: 34 x 16 pixels take 5 x 16 = 80.
  const std::uint32_t size = std::uint32_t((width + 7) / 8 * height);
  put(std::uint32_t{8});
  for (const char page : pages) {
    const std::pair<int, std::uint32_t> entries[] = {{256, width}, {257, height}, {258, 1},      {259, 1},   {262, 1},
                                                     {273, 0},     {277, 1},      {278, height}, {279, size}};
    // The pixels follow their directory, which takes 2 + 12 * 9 + 4 = 122 - 8 bytes. Those of the
    // first page therefore begin at 122.
    const auto data = std::uint32_t(file.size() + 2 + 12 * std::size(entries) + 4);
    put(std::uint16_t(std::size(entries)));
    for (const auto& [tag, value] : entries) {
      put(std::uint16_t(tag));
      // Type 4 is a 32-bit number, so every value fits into its entry.
      put(std::uint16_t{4});
      put(std::uint32_t{1});
      put(tag == 273 ? data : value);
    }
    put(&page == &pages.back() ? std::uint32_t{} : data + size);
    file.append(size, page == '0' ? '\0' : '\xFF');
  }
  return file;
}

// A TIFF file, one pixel wide and packed, whose strips are all the same bytes.
inline std::string MakeRepeatedStrips(std::uint32_t count, const std::string& strip) {
  std::string file("II*\0", 4);
  const auto put = [&](auto value) {
    for (std::size_t i = 0; i < sizeof value; ++i) file += char(value >> 8 * i);
  };
  // Tags must rise. Each row is a strip of its own, packed with PackBits (32773), so there are as
  // many strips as rows.
  const std::pair<int, std::uint32_t> entries[] = {{256, 1}, {257, count}, {258, 8}, {259, 32773}, {262, 1},
                                                   {273, 0}, {277, 1},     {278, 1}, {279, 0}};
  // The two arrays follow the directory at 122. With 50,000 strips each takes 200,000 bytes, and
  // the strip itself begins at 400,122. Count must be above 1, as a single value would have to
  // stand in the entry itself.
  const auto arrays = std::uint32_t(8 + 2 + 12 * std::size(entries) + 4), array_size = 4 * count;
  put(std::uint32_t{8});
  put(std::uint16_t(std::size(entries)));
  for (const auto& [tag, value] : entries) {
    const bool is_array = tag == 273 || tag == 279;
    put(std::uint16_t(tag));
    put(std::uint16_t{4});
    put(is_array ? count : 1);
    put(tag == 273 ? arrays : tag == 279 ? arrays + array_size : value);
  }
  put(std::uint32_t{0});
  // First the place of the strip, count times, then its size as often.
  for (const std::size_t value : {std::size_t{arrays + 2 * array_size}, strip.size()})
    for (std::uint32_t i = 0; i < count; ++i) put(std::uint32_t(value));
  return file + strip;
}

}  // namespace outside
