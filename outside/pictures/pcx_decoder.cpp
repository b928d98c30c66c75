/*
 * Turns a PCX file in memory into opaque 32-bit pixels. The header is checked first, and what it
 * promises about planes and row length keeps the later steps within their buffers. Decoding then
 * builds a palette, unpacks one row of all planes at a time and looks up each pixel in it. The row
 * reader carries an unfinished run over to the next row, so rows must be read in order and none
 * left out. Data that ends too early gives no picture at all.
 */
#include "outside/pictures/pcx_decoder.h"

#include <algorithm>
#include <array>
#include <vector>

namespace outside {
namespace {

constexpr std::size_t kHeaderSize = 128, kSmallPalette = 16, kLargePaletteSize = 1 + 256 * 3;
constexpr char kMagic = 10, kLargePaletteMark = 12;
constexpr unsigned kRunMark = 0xC0;
constexpr std::uint32_t kOpaque = 0xFF000000, kWhite = 0xFFFFFFFF;

using Palette = std::array<std::uint32_t, 256>;

unsigned Byte(std::string_view bytes, std::size_t at) { return static_cast<unsigned char>(bytes[at]); }
int Word(std::string_view bytes, std::size_t at) { return int(Byte(bytes, at) | Byte(bytes, at + 1) << 8); }
std::uint32_t Colour(unsigned red, unsigned green, unsigned blue) { return kOpaque | red << 16 | green << 8 | blue; }

// Made only by Read, once 128 bytes are known to be there, as the constructor reads fixed offsets
// unchecked. The edges belong to the picture: left 0 and right 33 make a width of 34.
struct Header {
  explicit Header(std::string_view bytes)
      : is_packed(bytes[2] != 0),
        bits(Byte(bytes, 3)),
        width(Word(bytes, 8) - Word(bytes, 4) + 1),
        height(Word(bytes, 10) - Word(bytes, 6) + 1),
        planes(Byte(bytes, 65)),
        stride(std::size_t(Word(bytes, 66))) {}

  static std::optional<Header> Read(std::string_view bytes) {
    if (bytes.size() < kHeaderSize || bytes[0] != kMagic) return std::nullopt;
    const Header header(bytes);
    return header.IsValid() ? std::optional(header) : std::nullopt;
  }

  bool IsTrueColour() const { return bits == 8 && (planes == 3 || planes == 4); }
  bool IsValid() const {
    // With a palette, several planes are allowed only at one bit each, or else 1, 2, 4 or 8 bits
    // in a single plane. So an index never exceeds 255. Testing bits > 0 first avoids a division
    // by zero.
    const bool has_palette = (bits == 1 && planes >= 1 && planes <= 4) || (planes == 1 && bits > 0 && 8 % bits == 0);
    // The last term keeps PixelAt inside the row: 34 pixels of one bit need a stride of at least 5
    // bytes.
    return width > 0 && height > 0 && (has_palette || IsTrueColour()) && stride * 8 >= std::size_t(width) * bits;
  }

  bool is_packed;
  unsigned bits;
  int width, height;
  unsigned planes;
  std::size_t stride;
};

Palette ReadPalette(std::string_view bytes, const Header& header) {
  Palette palette;
  // A grey ramp stands in where the file brings no 256 colours of its own.
  for (unsigned i = 0; i < palette.size(); ++i) palette[i] = Colour(i, i, i);
  std::string_view colours = bytes.substr(kSmallPalette, 16 * 3);
  if (header.bits == 8) {
    const bool is_given =
        bytes.size() >= kHeaderSize + kLargePaletteSize && bytes[bytes.size() - kLargePaletteSize] == kLargePaletteMark;
    colours = is_given ? bytes.substr(bytes.size() - kLargePaletteSize + 1) : std::string_view();
  }
  for (std::size_t i = 0; i < colours.size(); i += 3)
    palette[i / 3] = Colour(Byte(colours, i), Byte(colours, i + 1), Byte(colours, i + 2));
  // Most files of two colours leave them open.
  if (header.bits * header.planes == 1 && palette[0] == palette[1]) palette = {kOpaque, kWhite};
  return palette;
}

// A run may go on in the next row.
class RowReader {
 public:
  RowReader(std::string_view bytes, bool is_packed) : bytes_(bytes), is_packed_(is_packed) {}

  [[nodiscard]] bool Read(std::vector<std::uint8_t>& row) {
    for (std::uint8_t& byte : row) {
      // A loop, not a test, since a byte of 0xC0 starts a run of length zero, which must be passed
      // over.
      while (left_ == 0)
        if (!NextRun()) return false;
      byte = value_;
      --left_;
    }
    return true;
  }

 private:
  bool NextRun() {
    if (at_ == bytes_.size()) return false;
    left_ = 1;
    // 0xC5 0x07 gives five bytes of 7. A file that ends between the two has no value to repeat, so
    // reading fails.
    if (is_packed_ && Byte(bytes_, at_) >= kRunMark) {
      left_ = Byte(bytes_, at_++) - kRunMark;
      if (at_ == bytes_.size()) return false;
    }
    value_ = std::uint8_t(bytes_[at_++]);
    return true;
  }

  std::string_view bytes_;
  bool is_packed_;
  std::size_t at_ = 0;
  unsigned left_ = 0;
  std::uint8_t value_ = 0;
};

std::uint32_t PixelAt(const std::vector<std::uint8_t>& row, std::size_t x, const Header& header,
                      const Palette& palette) {
  if (header.IsTrueColour()) return Colour(row[x], row[header.stride + x], row[2 * header.stride + x]);
  // With 2 bits a pixel, pixel 5 starts at bit 10: byte 1, shifted right by 8 - 2 - 2 = 4 and
  // masked with 3. With several planes, each adds one bit to the index, the first plane the
  // lowest.
  const std::size_t bit = x * header.bits;
  unsigned index = 0;
  for (unsigned plane = 0; plane < header.planes; ++plane) {
    const unsigned byte = row[plane * header.stride + bit / 8];
    index |= (byte >> (8 - header.bits - bit % 8) & ((1u << header.bits) - 1)) << plane;
  }
  return palette[index];
}

}  // namespace

std::optional<PictureSize> ReadPcxSize(std::string_view bytes) {
  const std::optional<Header> header = Header::Read(bytes);
  return header ? std::optional(PictureSize{header->width, header->height}) : std::nullopt;
}

std::optional<DecodedPicture> DecodePcx(std::string_view bytes) {
  const std::optional<Header> known = Header::Read(bytes);
  if (!known) return std::nullopt;
  const Header& header = *known;
  const Palette palette = ReadPalette(bytes, header);
  const auto pixels = std::make_shared<std::vector<std::uint32_t>>();
  // The header alone decides how much is reserved, before any row is read. PictureReader::Read
  // checks the size first; another caller has to do so too.
  pixels->reserve(std::size_t(header.width) * std::size_t(header.height));
  RowReader reader(bytes.substr(kHeaderSize), header.is_packed);
  std::vector<std::uint8_t> row(header.stride * header.planes);
  for (int y = 0; y < header.height; ++y) {
    if (!reader.Read(row)) return std::nullopt;
    for (std::size_t x = 0; x < std::size_t(header.width); ++x) pixels->push_back(PixelAt(row, x, header, palette));
  }
  return DecodedPicture{.width = header.width,
                        .height = header.height,
                        .pixels = *pixels,
                        .owner = pixels,
                        .full_size = {header.width, header.height},
                        .is_black_and_white = header.bits * header.planes == 1};
}

}  // namespace outside
