/*
 * Finds pictures that would take far more work to decode than their size suggests, and strips a
 * PNG to the chunks its pixels need. For a PNG the data is unpacked piece by piece and measured
 * against the most that the header allows; for a JPEG the scans are counted; for a TIFF the bytes
 * that its directories ask for are added up against a multiple of the file's size. Numbers are
 * read through NumberAt, so a file that is cut short ends the walks with a 0 rather than a read
 * beyond its end.
 */
#include "outside/pictures/costly_pictures.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>

#include "outside/pictures/picture_decoder.h"

namespace outside {
namespace {

enum class ByteOrder { kBigEndian, kLittleEndian };

// 0 beyond the end.
std::uint64_t NumberAt(std::string_view bytes, std::uint64_t at, std::size_t size, ByteOrder order) {
  // Compares by subtraction, as at + size could wrap for an offset taken from the file.
  if (at > bytes.size() || size > bytes.size() - at) return 0;
  std::uint64_t number = 0;
  // The bytes 01 02 give 258 as big endian and 513 as little endian.
  for (std::size_t i = 0; i < size; ++i)
    number = number << 8 | std::uint8_t(bytes[at + (order == ByteOrder::kBigEndian ? i : size - 1 - i)]);
  return number;
}

// ---- PNG

constexpr std::size_t kPngSignature = 8, kChunkHead = 8, kChunkSum = 4;
constexpr std::string_view kHeaderChunk = "IHDR", kDataChunk = "IDAT", kEndChunk = "IEND";
constexpr std::string_view kPixelChunks[] = {kHeaderChunk, "PLTE", "tRNS", kDataChunk, kEndChunk};

struct PngChunk {
  std::string_view type, data, whole;
};

// Removes the first chunk from the bytes. None behind the last one.
std::optional<PngChunk> TakeChunk(std::string_view& png) {
  if (png.size() < kChunkHead) return std::nullopt;
  // The length can claim more than there is; substr then ends the views at the end of the input,
  // and whole.size() stays within it.
  const std::uint64_t length = NumberAt(png, 0, 4, ByteOrder::kBigEndian);
  const PngChunk chunk{png.substr(4, 4), png.substr(kChunkHead, length),
                       png.substr(0, kChunkHead + length + kChunkSum)};
  png = chunk.type == kEndChunk ? std::string_view() : png.substr(chunk.whole.size());
  return chunk;
}

// The most bytes that the rows can take, with a filter byte for each row of each of the seven passes.
std::uint64_t MostUnpacked(std::string_view header) {
  constexpr std::uint64_t kMostSamples = 4, kPasses = 7, kBytesOfPixel = 8;
  const std::uint64_t width = NumberAt(header, 0, 4, ByteOrder::kBigEndian),
                      height = NumberAt(header, 4, 4, ByteOrder::kBigEndian),
                      bits = NumberAt(header, 8, 1, ByteOrder::kBigEndian);
  // For 100 by 50 pixels of 8 bits this is (400 + 14) * 50 = 20700 bytes. The header's colour type
  // is not looked at, so four samples are assumed.
  return std::min((width * bits * kMostSamples / 8 + 2 * kPasses) * height,
                  PictureReader::kLargestPage * kBytesOfPixel);
}

// Unpacks the pixels' data without keeping it.
class DataMeter {
 public:
  explicit DataMeter(std::uint64_t most) : left_(most) { is_open_ = inflateInit(&stream_) == Z_OK; }
  ~DataMeter() { inflateEnd(&stream_); }
  DataMeter(const DataMeter&) = delete;
  DataMeter& operator=(const DataMeter&) = delete;

  // False once there is too much.
  [[nodiscard]] bool Add(std::string_view packed) {
    // zlib does not write to its input. The stream goes on from one data chunk to the next, as
    // together they hold a single one.
    stream_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream_.avail_in = uInt(packed.size());
    while (is_open_) {
      stream_.next_out = unpacked_.data();
      stream_.avail_out = uInt(unpacked_.size());
      const int result = inflate(&stream_, Z_NO_FLUSH);
      // The end of the stream and damaged data both close it, and what comes later is not counted
      // as too much.
      is_open_ = result == Z_OK || result == Z_BUF_ERROR;  // the latter wants more data
      const std::size_t got = unpacked_.size() - stream_.avail_out;
      if (got > left_) return false;
      left_ -= got;
      if (stream_.avail_out > 0) break;
    }
    return true;
  }

 private:
  z_stream stream_{};
  std::array<Bytef, 1 << 15> unpacked_;
  std::uint64_t left_;
  bool is_open_;
};

// ---- JPEG

constexpr char kMarkerStart = '\xFF';
enum JpegMarker : std::uint8_t {
  kStuffed = 0x00,
  kTemporary = 0x01,
  kFirstRestart = 0xD0,
  kStartOfImage = 0xD8,
  kEndOfImage = 0xD9,
  kStartOfScan = 0xDA,
  kFill = 0xFF,
};

bool HasLength(std::uint8_t marker) {
  return marker != kStuffed && marker != kTemporary && marker != kFill &&
         (marker < kFirstRestart || marker > kStartOfImage);
}

// ---- TIFF

enum TiffTag : std::uint16_t {
  kStripOffsets = 273,
  kStripByteCounts = 279,
  kTileOffsets = 324,
  kTileByteCounts = 325,
};

// Where a directory's parts lie, in files with 32 and with 64 bits.
struct TiffLayout {
  std::size_t first, count_size, entry_size, offset_size;
};
// In kTiff the first directory's offset lies at byte 4, a count takes 2 bytes, an entry 12 and an
// offset 4.
constexpr TiffLayout kTiff{4, 2, 12, 4}, kBigTiff{8, 8, 20, 8};
constexpr std::uint64_t kBigTiffVersion = 43;

std::size_t TypeSize(std::uint64_t type) {
  constexpr std::size_t kSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 0, 0, 8, 8, 8};
  return type < std::size(kSizes) ? kSizes[type] : 0;
}

class TiffFile {
 public:
  explicit TiffFile(std::string_view bytes)
      : bytes_(bytes),
        order_(bytes.starts_with('M') ? ByteOrder::kBigEndian : ByteOrder::kLittleEndian),
        layout_(Number(2, 2) == kBigTiffVersion ? kBigTiff : kTiff) {}

  // The bytes that are read for all pages, or more than `most`.
  std::uint64_t CountReading(std::uint64_t most) const {
    std::uint64_t total = 0, directory = Number(layout_.first, layout_.offset_size);
    // Directories that lead back to an earlier one would go on for ever.
    for (std::uint64_t left = bytes_.size() / layout_.entry_size; directory != 0 && left > 0 && total <= most; --left) {
      const std::uint64_t count = Number(directory, layout_.count_size), entries = directory + layout_.count_size;
      // A count that the file cannot hold ends the walk, which also keeps the products below
      // small.
      if (count == 0 || count > bytes_.size() / layout_.entry_size) break;
      total += count * layout_.entry_size + CountStrips(entries, count, most);
      directory = Number(entries + count * layout_.entry_size, layout_.offset_size);
    }
    return total;
  }

 private:
  std::uint64_t Number(std::uint64_t at, std::size_t size) const { return NumberAt(bytes_, at, size, order_); }

  // A strip without a size is taken to reach to the end of the file.
  std::uint64_t CountStrips(std::uint64_t entries, std::uint64_t count, std::uint64_t most) const {
    std::uint64_t strips = 0, total = 0;
    bool has_sizes = false;
    for (std::uint64_t at = entries; at < entries + count * layout_.entry_size; at += layout_.entry_size) {
      const std::uint64_t tag = Number(at, 2), values = Number(at + 4, layout_.offset_size);
      if (tag == kStripOffsets || tag == kTileOffsets) strips = std::max(strips, values);
      if (tag != kStripByteCounts && tag != kTileByteCounts) continue;
      has_sizes = true;
      const std::size_t size = TypeSize(Number(at + 2, 2)), inline_at = 4 + layout_.offset_size;
      std::uint64_t value = at + inline_at;
      // An unknown type, or more values than the file can hold, counts as too much at once.
      if (size == 0 || values > bytes_.size() / size) return most + 1;
      // Values that fit into the offset's place stand there themselves: in kTiff two of 2 bytes
      // do, three do not.
      if (size * values > layout_.offset_size) value = Number(value, layout_.offset_size);
      for (std::uint64_t i = 0; i < values && total <= most; ++i) {
        const std::uint64_t strip = Number(value + i * size, size);
        const bool is_open = strip == 0 && values == 1;
        total += size + (is_open ? bytes_.size() : std::min<std::uint64_t>(strip, bytes_.size()));
      }
    }
    return has_sizes ? total : std::min(strips, most) * bytes_.size();
  }

  // bytes_ and order_ have to stay before layout_, whose initial value is read through them.
  std::string_view bytes_;
  ByteOrder order_;
  TiffLayout layout_;
};

}  // namespace

bool HasTooManyScans(std::string_view jpeg) {
  constexpr int kMostScans = 50;  // Usual files have up to about ten.
  int scans = 0;
  // The bound leaves a byte behind the marker's start for ++at. For empty input size() - 1 wraps
  // to the value of npos, so the loop does not begin.
  for (std::size_t at = jpeg.find(kMarkerStart); at < jpeg.size() - 1; at = jpeg.find(kMarkerStart, at)) {
    const auto marker = std::uint8_t(jpeg[++at]);
    if (marker == kEndOfImage) break;
    if (marker == kStartOfScan && ++scans > kMostScans) return true;
    // The length counts its own two bytes: a marker at 3 with length 16 leads to 20, the first
    // byte behind its segment.
    if (HasLength(marker)) at += 1 + NumberAt(jpeg, at + 1, 2, ByteOrder::kBigEndian);
  }
  return false;
}

bool HasRepeatedStrips(std::string_view tiff) {
  constexpr std::uint64_t kMostTimes = 100;  // Some faxes lack the sizes of their strips, one for each page.
  // A file of 1000 bytes may ask for 100000, since directories can name the same strip again and
  // again.
  const std::uint64_t most = kMostTimes * tiff.size();
  return TiffFile(tiff).CountReading(most) > most;
}

std::string KeepPixelChunks(std::string_view png) {
  std::string kept(png.substr(0, kPngSignature));
  png.remove_prefix(kept.size());
  // Kept chunks are copied whole with their sums, which thus stay right.
  while (const std::optional<PngChunk> chunk = TakeChunk(png))
    if (std::ranges::find(kPixelChunks, chunk->type) != std::end(kPixelChunks)) kept += chunk->whole;
  return kept;
}

bool HasSurplusPixels(std::string_view png) {
  constexpr std::uint64_t kUsualSurplus = 1 << 12;
  std::optional<DataMeter> meter;
  png.remove_prefix(std::min(kPngSignature, png.size()));
  while (const std::optional<PngChunk> chunk = TakeChunk(png)) {
    // The first header sets the limit, and data in front of it is not measured.
    if (chunk->type == kHeaderChunk && !meter) meter.emplace(MostUnpacked(chunk->data) + kUsualSurplus);
    if (chunk->type == kDataChunk && meter && !meter->Add(chunk->data)) return true;
  }
  return false;
}

}  // namespace outside
