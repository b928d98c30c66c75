/*
 * Checks the decoder on files that ImageMagick writes: colours, pages, resolution, reduction and
 * refusal. One table of samples serves both the full and the reduced size, and each sample has a
 * known colour on the left and white on the right, so a few pixels show whether rows, planes and
 * channels were read in the right order.
 */
#include "outside/pictures/picture_decoder.h"

#include <gtest/gtest.h>

#include "outside/pictures/testing/made_pictures.h"

namespace outside {
namespace {

std::optional<DecodedPicture> Decode(std::string_view bytes, PictureFormat format, int page = 0,
                                     std::size_t most_pixels = 1 << 24) {
  return PictureReader(bytes, format).Read(page, most_pixels);
}

// 34 x 16 pixels: the left half in one colour, the right one white.
std::string Halves(const std::string& colour, const std::string& format) {
  // At 17 pixels the border falls inside a byte of a one-bit row, not between two.
  return MakePicture("-size 17x16 xc:" + colour + " xc:white +append " + format);
}

// Compares all four bytes, alpha included, and allows each to be off by 8, since JPEG doesn't keep
// colours exactly.
bool IsNear(std::uint32_t pixel, std::uint32_t wanted) {
  for (int shift = 0; shift < 32; shift += 8)
    if (std::abs(int(pixel >> shift & 255) - int(wanted >> shift & 255)) > 8) return false;
  return true;
}

struct Sample {
  PictureFormat format;
  const char *colour, *options;
  std::uint32_t pixel;
};
constexpr Sample kSamples[] = {
    {PictureFormat::kBmp, "red", "bmp3", 0xFFFF0000},
    {PictureFormat::kJpeg, "blue", "jpeg", 0xFF0000FF},
    {PictureFormat::kJpeg, "blue", "-interlace JPEG jpeg", 0xFF0000FF},
    {PictureFormat::kPng, "lime", "png", 0xFF00FF00},
    {PictureFormat::kPng, "lime", "-interlace PNG png64", 0xFF00FF00},
    {PictureFormat::kPng, "'#00000080'", "png32", 0xFF7F7F7F},
    {PictureFormat::kTiff, "red", "tiff", 0xFFFF0000},
    {PictureFormat::kTiff, "red", "-endian MSB -define tiff:rows-per-strip=1 tiff", 0xFFFF0000},
    {PictureFormat::kPcx, "'#c1d2e3'", "-type TrueColor pcx", 0xFFC1D2E3},
    {PictureFormat::kPcx, "'#c1d2e3'", "-type Palette pcx", 0xFFC1D2E3},
    {PictureFormat::kPcx, "black", "-monochrome pcx", 0xFF000000},
};

TEST(PictureReader, ReadsWhatAnotherProgramWrites) {
  for (const Sample& sample : kSamples) {
    SCOPED_TRACE(sample.options);
    const auto picture = Decode(Halves(sample.colour, sample.options), sample.format);
    ASSERT_TRUE(picture);
    ASSERT_EQ(picture->width, 34);
    ASSERT_EQ(picture->height, 16);
    // The second pixel of the last row. Going wrong in any row before it would likely show here.
    EXPECT_PRED2(IsNear, picture->pixels[15 * 34 + 1], sample.pixel);
    EXPECT_PRED2(IsNear, picture->pixels.back(), 0xFFFFFFFF);
    EXPECT_EQ(picture->x_resolution, 0);
  }
}

TEST(PictureReader, ReadsEachPageOfAFax) {
  // Exactly the pixels of one page, so nothing is reduced and black and white stay pure.
  constexpr std::size_t kFaxPage = 1728 * 1100;
  const std::string fax = MakeFax();
  PictureReader reader(fax, PictureFormat::kTiff);
  EXPECT_EQ(reader.page_count(), 3);
  // Page 0 comes again after page 1: the reader must be able to go back.
  for (const auto& [page, pixel] : {std::pair{0, 0xFFFFFFFF}, {1, 0xFF000000}, {0, 0xFFFFFFFF}}) {
    const auto picture = reader.Read(page, kFaxPage);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->x_resolution, 204);
    EXPECT_EQ(picture->y_resolution, 196);
    EXPECT_TRUE(picture->is_black_and_white);
    EXPECT_EQ(picture->pixels[0], pixel);
  }
  EXPECT_FALSE(reader.Read(3, kFaxPage));
}

TEST(PictureReader, ReducesWhatIsLarge) {
  for (const Sample& sample : kSamples) {
    if (sample.format == PictureFormat::kPcx) continue;
    // 136 pixels are a quarter of 544, so each side is halved, to 17 x 8.
    const auto picture = Decode(Halves(sample.colour, sample.options), sample.format, 0, 34 * 16 / 4);
    ASSERT_TRUE(picture) << sample.options;
    EXPECT_EQ(picture->width, 17) << sample.options;
    EXPECT_EQ(picture->full_size.width, 34) << sample.options;
    // Close to the left edge, away from the border where reducing mixes the two colours.
    EXPECT_PRED2(IsNear, picture->pixels[1], sample.pixel) << sample.options;
  }
}

TEST(PictureReader, RefusesWhatIsHugeOrOfAnotherFormat) {
  std::string huge = Halves("red", "bmp3");
  // These are the third bytes of width and height: 34 becomes 65,570, just over the longest side
  // allowed.
  huge[20] = huge[24] = 1;  // 65,536 more pixels each way
  EXPECT_FALSE(Decode(huge, PictureFormat::kBmp));
  huge = Halves("black", "-monochrome pcx");
  // The high bytes of right and bottom. Both sides pass 32,000 pixels, which is allowed for a
  // side, but the bytes given for a row can't hold that many.
  huge[9] = huge[11] = '\x7F';
  EXPECT_FALSE(Decode(huge, PictureFormat::kPcx));
  // The format given counts, not what the bytes look like: a sound PNG file is no JPEG.
  EXPECT_FALSE(Decode(Halves("red", "png"), PictureFormat::kJpeg));
  EXPECT_FALSE(Decode("<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>", PictureFormat::kPng));
}

}  // namespace
}  // namespace outside
