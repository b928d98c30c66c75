#include "outside/pictures/picture_decoder.h"

#include <QBuffer>
#include <QImage>
#include <QImageReader>
#include <algorithm>
#include <cmath>

#include "outside/pictures/pcx_decoder.h"

namespace outside {
namespace {

constexpr double kMetresPerInch = 0.0254;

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

void TakeResolution(const QImage& image, DecodedPicture& picture) {
  // An image whose file names no resolution has that of every new one.
  const QImage plain(1, 1, QImage::Format_Mono);
  if (image.dotsPerMeterX() == plain.dotsPerMeterX() && image.dotsPerMeterY() == plain.dotsPerMeterY()) return;
  picture.x_resolution = std::max(0, int(std::lround(image.dotsPerMeterX() * kMetresPerInch)));
  picture.y_resolution = std::max(0, int(std::lround(image.dotsPerMeterY() * kMetresPerInch)));
}

void MakeOpaque(QImage& image) {
  if (!image.hasAlphaChannel()) return image.convertTo(QImage::Format_RGB32);
  image.convertTo(QImage::Format_ARGB32_Premultiplied);
  auto* const pixels = reinterpret_cast<std::uint32_t*>(image.bits());
  for (std::uint32_t& pixel : std::span(pixels, std::size_t(image.sizeInBytes()) / sizeof *pixels)) {
    const int white = 255 - qAlpha(pixel);
    pixel = qRgb(qRed(pixel) + white, qGreen(pixel) + white, qBlue(pixel) + white);
  }
}

}  // namespace

std::optional<DecodedPicture> DecodePicture(std::string_view bytes, PictureFormat format, int page,
                                            std::size_t most_pixels) {
  if (format == PictureFormat::kPcx) return page == 0 ? DecodePcx(bytes, most_pixels) : std::nullopt;

  QByteArray array = QByteArray::fromRawData(bytes.data(), qsizetype(bytes.size()));
  QBuffer buffer(&array);
  buffer.open(QIODevice::ReadOnly);
  QImageReader reader(&buffer, NameOf(format));
  reader.setAutoDetectImageFormat(false);

  DecodedPicture picture;
  // The pages must be counted before anything else is read.
  if (format == PictureFormat::kTiff) picture.page_count = std::max(reader.imageCount(), 1);
  if (page < 0 || page >= picture.page_count || (page > 0 && !reader.jumpToImage(page))) return std::nullopt;
  const QSize size = reader.size();
  if (size.isEmpty() || std::size_t(size.width()) * std::size_t(size.height()) > most_pixels) return std::nullopt;

  const auto image = std::make_shared<QImage>();
  if (!reader.read(image.get())) return std::nullopt;
  picture.is_black_and_white = image->depth() == 1;
  if (format == PictureFormat::kTiff) TakeResolution(*image, picture);
  MakeOpaque(*image);
  if (image->isNull()) return std::nullopt;

  picture.width = image->width();
  picture.height = image->height();
  picture.pixels = {reinterpret_cast<const std::uint32_t*>(image->constBits()),
                    std::size_t(picture.width) * std::size_t(picture.height)};
  picture.owner = image;
  return picture;
}

}  // namespace outside
