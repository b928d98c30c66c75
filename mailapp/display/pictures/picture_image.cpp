/*
 * Decodes the pages of an attached picture and draws them zoomed and rotated. CreatePicture makes
 * a PictureImage of each page it can read, whose bitmap joins the shared list of decoded pages.
 * When these have too many pixels together, the bitmaps drawn longest ago are dropped, and Draw
 * decodes such a page again from the data that its source still holds. Sizes are derived from the
 * page's full pixel count and not from the bitmap, which may be smaller.
 */
#include "mailapp/display/pictures/picture_image.h"

#include <algorithm>
#include <list>
#include <optional>
#include <utility>

namespace mailapp {
namespace {

using outside::PictureFormat;

constexpr int kScreenResolution = 96;
constexpr int kFaxScreenResolution = 100;  // so that the pixels of a standard fax are merged evenly
constexpr int kLeastFaxResolution = 50;    // With less, a few pixels would fill the window many times over.
constexpr int kQuarterTurn = 90, kHalfTurn = 180, kFullTurn = 360;
constexpr int kMostPages = 1000;

std::optional<PictureFormat> FormatOf(message::ContentKind kind) {
  switch (kind) {
    case message::KindBmp:
      return PictureFormat::kBmp;
    case message::KindJpeg:
      return PictureFormat::kJpeg;
    case message::KindPcx:
      return PictureFormat::kPcx;
    case message::KindPng:
      return PictureFormat::kPng;
    case message::KindTiff:
      return PictureFormat::kTiff;
    default:
      return std::nullopt;
  }
}

std::string BytesOf(message::PartData& data) {
  std::string bytes(data.size(), 0);
  data.Seek(0);
  bytes.resize(data.Read(bytes.data(), bytes.size()));
  return bytes;
}

// A fax of 204 x 98 dots per inch becomes 200 x 100, and one of 204 x 196 becomes 200 x 200. A
// value that isn't listed stays as it is.
int RoundFaxResolution(int resolution) {
  for (const auto& [exact, round] : {std::pair{98, 100}, {196, 200}, {204, 200}, {391, 400}, {408, 400}})
    if (resolution == exact) return round;
  return resolution;
}

bool IsStandardFax(SIZE resolution) {
  const auto is_round = [](int value, int least) { return value % 100 == 0 && value >= least && value <= 400; };
  return is_round(resolution.cx, 200) && is_round(resolution.cy, 100);
}

HBITMAP MakeRotated(const outside::DecodedPicture& picture, int degrees) {
  if (degrees == 0) return CreateBitmapFromPixels(picture.width, picture.height, picture.pixels);
  if (degrees == kHalfTurn)
    return CreateBitmapFromPixels(picture.width, picture.height,
                                  std::vector(picture.pixels.rbegin(), picture.pixels.rend()));
  const auto width = std::size_t(picture.width), height = std::size_t(picture.height);
  // A quarter turn sends the pixel (x, y) to row width - 1 - x and column y. Of 400 x 100 pixels,
  // the top right one, (399, 0), comes to the top left, so the right edge becomes the top. Three
  // quarters send it to row x and column height - 1 - y.
  std::vector<std::uint32_t> turned(picture.pixels.size());
  for (std::size_t y = 0; y < height; ++y)
    for (std::size_t x = 0; x < width; ++x)
      turned[degrees == kQuarterTurn ? (width - 1 - x) * height + y : x * height + (height - 1 - y)] =
          picture.pixels[y * width + x];
  return CreateBitmapFromPixels(picture.height, picture.width, turned);
}

// None if a page can't be read, or there are too many.
std::optional<std::size_t> CountPixels(outside::PictureReader& reader, std::size_t most) {
  std::size_t pixels = 0;
  for (int page = 0; page < reader.page_count(); ++page) {
    // The page limit is checked first, so that a file with too many pages costs no more than
    // kMostPages sizes.
    const std::optional<outside::PictureSize> size = page < kMostPages ? reader.SizeOf(page) : std::nullopt;
    if (!size || (pixels += size->pixels()) > most) return std::nullopt;
  }
  return pixels;
}

// The pages that are decoded, the one drawn last at the end.
struct DecodedPages {
  // A list, because the place_ of each picture must stay valid while others are erased or moved.
  std::list<const PictureImage*> pages;
  std::size_t pixels = 0;
} kept;

std::size_t PixelsOf(SIZE size) { return std::size_t(size.cx) * std::size_t(size.cy); }

// At least 1, since PrintSize and ZoomToWidth divide by such lengths.
int Dots(double length) {
  constexpr double kLongest = 1 << 20;
  return int(std::clamp(length, 1.0, kLongest));
}

}  // namespace

bool IsPictureKind(message::ContentKind kind) { return FormatOf(kind).has_value(); }

PictureImage::PictureImage(Source source, const outside::DecodedPicture& decoded)
    : source_(std::move(source)),
      pixels_{decoded.full_size.width, decoded.full_size.height},
      resolution_{decoded.x_resolution, decoded.y_resolution} {
  Keep(decoded);
  if (resolution_.cx == 0 || resolution_.cy == 0) resolution_ = {};
  // Compared before rounding: 204 x 196 makes a fax, though both become 200 below.
  if (!decoded.is_black_and_white || resolution_.cx == resolution_.cy ||
      std::min(resolution_.cx, resolution_.cy) < kLeastFaxResolution)
    return;
  resolution_ = {RoundFaxResolution(resolution_.cx), RoundFaxResolution(resolution_.cy)};
  const int screen = IsStandardFax(resolution_) ? kFaxScreenResolution : kScreenResolution;
  fax_screen_ = {screen, screen};
}

PictureImage::~PictureImage() { Drop(); }

// The picture's old entry goes first, or its pixels would be counted twice. The new one joins at
// the end, and others are dropped from the front until the sum fits. This picture stays even when
// it is too large alone.
void PictureImage::Keep(const outside::DecodedPicture& decoded) const {
  Drop();
  bitmap_ = MakeRotated(decoded, rotation_);
  bitmap_size_ = Turned({decoded.width, decoded.height});
  place_ = kept.pages.insert(kept.pages.end(), this);
  kept.pixels += PixelsOf(bitmap_size_);
  while (kept.pixels > kMostDecoded && kept.pages.front() != this) kept.pages.front()->Drop();
}

void PictureImage::Drop() const {
  if (!bitmap_) return;
  DeleteObject(std::exchange(bitmap_, nullptr));
  kept.pages.erase(place_);
  kept.pixels -= PixelsOf(bitmap_size_);
}

SIZE PictureImage::Turned(SIZE size) const { return rotation_ % kHalfTurn == 0 ? size : SIZE{size.cy, size.cx}; }

// The size, zoomed and rotated, on a device of one resolution when the pixels have the other.
SIZE PictureImage::Scaled(SIZE to, SIZE from) const {
  const SIZE pixels = Turned(pixels_);
  // The picture's resolution turns with its pixels, so that each value stays with its own side of
  // the page. That of the device doesn't turn.
  from = Turned(from);
  return {Dots(double(pixels.cx) * to.cx * zoom_ / (double(from.cx) * kActualSize)),
          Dots(double(pixels.cy) * to.cy * zoom_ / (double(from.cy) * kActualSize))};
}

SIZE PictureImage::DisplaySize() const {
  return fax_screen_.cx ? Scaled(fax_screen_, resolution_) : Scaled({1, 1}, {1, 1});
}

SIZE PictureImage::PrintSize(SIZE dots_per_inch, SIZE page) const {
  const SIZE size = Scaled(dots_per_inch, resolution_.cx ? resolution_ : SIZE{kScreenResolution, kScreenResolution});
  if (page.cx <= 0 || page.cy <= 0) return size;
  // The smallest share fits both sides and never enlarges: 5184 x 3300 dots on a page of 6000 x
  // 1650 give min(1, 1.16, 0.5), so 2592 x 1650.
  const double share = std::min({1.0, double(page.cx) / size.cx, double(page.cy) / size.cy});
  return {Dots(size.cx * share), Dots(size.cy * share)};
}

void PictureImage::Draw(HDC dc, POINT corner, SIZE size) const {
  if (!bitmap_) {
    const std::string bytes = BytesOf(*source_.data);
    const auto decoded = outside::PictureReader(bytes, source_.format).Read(source_.page, kMostDecoded);
    if (!decoded) return;
    Keep(*decoded);
  }
  // Drawn last, so dropped last. Moving the entry within the list keeps place_ valid.
  kept.pages.splice(kept.pages.end(), kept.pages, place_);
  const HDC source = CreateCompatibleDC(dc);
  SelectObject(source, bitmap_);
  StretchBlt(dc, corner.x, corner.y, size.cx, size.cy, source, 0, 0, bitmap_size_.cx, bitmap_size_.cy, SRCCOPY);
  // GDI doesn't delete a bitmap that is selected into a DC, so the DC must be gone before Drop is
  // called.
  DeleteDC(source);
}

void PictureImage::SetZoom(std::int64_t zoom) {
  zoom_ = int(std::clamp<std::int64_t>(zoom, kSmallestZoom, kLargestZoom));
}

// Magnifying rounds up, or the smallest zoom would never grow.
void PictureImage::ZoomBy(int percent) {
  // From 1 by 150 percent: (150 + 99) / 100 = 2, where 150 / 100 would stay at 1.
  SetZoom((std::int64_t{zoom_} * percent + (percent > kActualSize ? kActualSize - 1 : 0)) / kActualSize);
}

void PictureImage::ZoomToWidth(int width) {
  // DisplaySize includes the zoom, so that is set back first. A picture 400 wide then gets 200 *
  // 100 / 400 = 50 for a width of 200.
  zoom_ = kActualSize;
  SetZoom(std::int64_t{width} * kActualSize / DisplaySize().cx);
}

void PictureImage::RotateBy(int degrees) {
  const int rotation = (rotation_ + degrees) % kFullTurn;
  if (rotation == rotation_) return;
  // The bitmap is stored as rotated, so the next Draw has to make a new one.
  Drop();
  rotation_ = rotation;
}

void PictureImage::ResetTransform() {
  zoom_ = kActualSize;
  // From 270, another 90 leads to 0. From 0, the full turn changes nothing and the bitmap is kept.
  RotateBy(kFullTurn - rotation_);
}

PicturePages CreatePicture(const std::shared_ptr<message::PartData>& data, message::ContentKind kind,
                           std::size_t most_pixels, core::Progress* progress) {
  const std::optional<PictureFormat> format = FormatOf(kind);
  if (!format) return {};
  const std::string bytes = BytesOf(*data);
  outside::PictureReader reader(bytes, *format);
  PicturePages picture{.page_count = reader.page_count()};
  // Checked before any page is decoded. Past the limit, the caller gets the page count alone.
  if (most_pixels != kAnyPixels) {
    const std::optional<std::size_t> pixels = CountPixels(reader, most_pixels);
    if (!pixels) return picture;
    picture.pixels = *pixels;
  }
  for (int page = 0; page < std::min(picture.page_count, kMostPages); ++page) {
    const auto decoded = reader.Read(page, PictureImage::kMostDecoded);
    // The pages before an unreadable one are kept, so page_count can be larger than their number.
    if (!decoded) break;
    picture.pages.push_back(std::make_shared<PictureImage>(PictureImage::Source{data, *format, page}, *decoded));
    if (progress) progress->SetDone(picture.pages.size(), std::size_t(picture.page_count));
    if (progress && progress->IsCancelled()) return {};
  }
  return picture;
}

}  // namespace mailapp
