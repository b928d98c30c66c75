/*
 * Decodes one page of a picture into opaque 32-bit pixels, through Qt or, for PCX, the decoder of
 * this program. Files that cost too much are emptied or stripped before Qt gets them, so they fail
 * as damaged ones do. Read begins with SizeOf, which checks the limits and moves the Qt reader to
 * the page; only then are pixels unpacked, reduced if there are too many, and laid on white. The
 * result points into an image that it keeps alive itself.
 */
#include "outside/pictures/picture_decoder.h"

#include <QBuffer>
#include <QImage>
#include <QImageReader>
#include <algorithm>
#include <cmath>

#include "outside/pictures/costly_pictures.h"
#include "outside/pictures/pcx_decoder.h"

namespace outside {
namespace {

constexpr double kMetresPerInch = 0.0254;
constexpr int kLongestSide = 1 << 16;  // Scaling computes with numbers that would overflow.

const char* NameOf(PictureFormat format) {
  switch (format) {
    case PictureFormat::kBmp:
      return "bmp";
    case PictureFormat::kJpeg:
      return "jpeg";
    case PictureFormat::kPng:
      return "png";
    default:
      return "tiff";
  }
}

// None of a file that would take too long.
QByteArray BytesToDecode(std::string_view bytes, PictureFormat format) {
  if (format == PictureFormat::kPng) return QByteArray::fromStdString(KeepPixelChunks(bytes));
  if (format == PictureFormat::kJpeg && HasTooManyScans(bytes)) return {};
  if (format == PictureFormat::kTiff && HasRepeatedStrips(bytes)) return {};
  // Not a copy: the caller's bytes must stay in place as long as the reader uses them.
  return QByteArray::fromRawData(bytes.data(), qsizetype(bytes.size()));
}

void TakeResolution(const QImage& image, DecodedPicture& picture) {
  // An image whose file names no resolution has that of every new one.
  const QImage plain(1, 1, QImage::Format_Mono);
  if (image.dotsPerMeterX() == plain.dotsPerMeterX() && image.dotsPerMeterY() == plain.dotsPerMeterY()) return;
  // Qt keeps whole dots per metre, so the product is rounded: 8,031 gives 203.99, which must
  // become 204 and not 203.
  picture.x_resolution = std::max(0, int(std::lround(image.dotsPerMeterX() * kMetresPerInch)));
  picture.y_resolution = std::max(0, int(std::lround(image.dotsPerMeterY() * kMetresPerInch)));
}

void MakeOpaque(QImage& image) {
  if (!image.hasAlphaChannel()) return image.convertTo(QImage::Format_RGB32);
  image.convertTo(QImage::Format_ARGB32_Premultiplied);
  auto* const pixels = reinterpret_cast<std::uint32_t*>(image.bits());
  for (std::uint32_t& pixel : std::span(pixels, std::size_t(image.sizeInBytes()) / sizeof *pixels)) {
    // Premultiplied colours never exceed their alpha, so adding the missing part can't pass 255.
    // Black with an alpha of 128 becomes 127 in each colour, and qRgb makes it opaque.
    const int white = 255 - qAlpha(pixel);
    pixel = qRgb(qRed(pixel) + white, qGreen(pixel) + white, qBlue(pixel) + white);
  }
}

// Keeps the proportions and never exceeds most_pixels, which must be at least 1. 34 x 16 with room
// for 136 has a share of 0.5 and becomes 17 x 8. 65,536 x 1 with room for 1,024 is clamped to
// 1,024 x 1.
QSize ReducedSize(QSize size, std::size_t most_pixels) {
  const double share = std::sqrt(double(most_pixels) / (double(size.width()) * size.height()));
  const auto most = int(most_pixels);
  const int width = std::clamp(int(size.width() * share), 1, most);  // It may be a single row or column.
  return {width, std::clamp(int(size.height() * share), 1, most / width)};
}

}  // namespace

struct PictureReader::Source {
  Source(std::string_view data, PictureFormat format)
      : bytes(BytesToDecode(data, format)), reader(&buffer, NameOf(format)) {
    // 64 Mi pixels of 4 bytes: 256. Qt keeps this limit for the whole process, not for one reader.
    constexpr int kMegabytes = PictureReader::kLargestPage * sizeof(std::uint32_t) >> 20;
    QImageReader::setAllocationLimit(kMegabytes);
    buffer.open(QIODevice::ReadOnly);
    reader.setAutoDetectImageFormat(false);
  }

  // The order matters: the buffer points to the bytes and the reader to the buffer, so they are
  // made in this order and destroyed in reverse.
  QByteArray bytes;
  QBuffer buffer{&bytes};
  QImageReader reader;
};

PictureReader::PictureReader(std::string_view bytes, PictureFormat format) : bytes_(bytes), format_(format) {
  if (format == PictureFormat::kPcx) return;
  source_ = std::make_unique<Source>(bytes, format);
  // Counting takes time for a file of many pages, and must come before anything else is read.
  if (format == PictureFormat::kTiff) page_count_ = std::max(source_->reader.imageCount(), 1);
}

// Defined here because the unique_ptr needs the complete Source to delete it.
PictureReader::~PictureReader() = default;

std::optional<PictureSize> PictureReader::SizeOf(int page) {
  if (page < 0 || page >= page_count_) return std::nullopt;
  std::optional<PictureSize> size;
  if (!source_) {
    size = ReadPcxSize(bytes_);
  } else if (format_ != PictureFormat::kTiff || source_->reader.jumpToImage(page)) {
    const QSize written = source_->reader.size();
    if (!written.isEmpty()) size = {written.width(), written.height()};
  }
  if (!size || std::max(size->width, size->height) > kLongestSide || size->pixels() > kLargestPage) return std::nullopt;
  return size;
}

std::optional<DecodedPicture> PictureReader::Read(int page, std::size_t most_pixels) {
  const std::optional<PictureSize> size = SizeOf(page);
  if (!size) return std::nullopt;
  // The PCX decoder can't reduce, so a picture with too many pixels is refused.
  if (!source_) return size->pixels() <= most_pixels ? DecodePcx(bytes_) : std::nullopt;
  if (format_ == PictureFormat::kPng && HasSurplusPixels(bytes_)) return std::nullopt;

  QImageReader& reader = source_->reader;
  const QSize full(size->width, size->height);
  // An empty size takes back the reduction that an earlier page may have set.
  reader.setScaledSize(size->pixels() > most_pixels ? ReducedSize(full, most_pixels) : QSize());
  DecodedPicture picture{.full_size = *size};
  // Asked before reading, since a reduced image may no longer have one bit for a pixel.
  picture.is_black_and_white = reader.imageFormat() == QImage::Format_Mono;
  const auto image = std::make_shared<QImage>();
  if (!reader.read(image.get())) return std::nullopt;
  picture.is_black_and_white |= image->depth() == 1;
  if (format_ == PictureFormat::kTiff) TakeResolution(*image, picture);
  MakeOpaque(*image);
  // A conversion that finds no memory leaves a null image.
  if (image->isNull()) return std::nullopt;

  picture.width = image->width();
  picture.height = image->height();
  picture.pixels = {reinterpret_cast<const std::uint32_t*>(image->constBits()),
                    std::size_t(picture.width) * std::size_t(picture.height)};
  picture.owner = image;
  return picture;
}

}  // namespace outside
