#include "outside/pictures/picture_decoder.h"

#include <gtest/gtest.h>

#include <random>

#include "outside/pictures/testing/made_pictures.h"

namespace outside {
namespace {

constexpr std::size_t kRoomy = 1 << 24;

// 34 x 16 pixels: the left half in one colour, the right one white.
std::string Halves(const std::string& colour, const std::string& format) {
  return MakePicture("-size 17x16 xc:" + colour + " xc:white +append " + format);
}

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
    {PictureFormat::kPng, "lime", "png", 0xFF00FF00},
    {PictureFormat::kPng, "'#00000080'", "png32", 0xFF7F7F7F},
    {PictureFormat::kTiff, "red", "tiff", 0xFFFF0000},
    {PictureFormat::kPcx, "'#c1d2e3'", "-type TrueColor pcx", 0xFFC1D2E3},
    {PictureFormat::kPcx, "'#c1d2e3'", "-type Palette pcx", 0xFFC1D2E3},
    {PictureFormat::kPcx, "black", "-monochrome pcx", 0xFF000000},
};

TEST(DecodePicture, ReadsWhatAnotherProgramWrites) {
  for (const Sample& sample : kSamples) {
    SCOPED_TRACE(sample.options);
    const auto picture = DecodePicture(Halves(sample.colour, sample.options), sample.format, 0, kRoomy);
    ASSERT_TRUE(picture);
    ASSERT_EQ(picture->width, 34);
    ASSERT_EQ(picture->height, 16);
    EXPECT_PRED2(IsNear, picture->pixels[15 * 34 + 1], sample.pixel);
    EXPECT_PRED2(IsNear, picture->pixels.back(), 0xFFFFFFFF);
    EXPECT_EQ(picture->x_resolution, 0);
  }
}

TEST(DecodePicture, ReadsEachPageOfAFax) {
  const std::string fax = MakeFax();
  for (const auto& [page, pixel] : {std::pair{0, 0xFFFFFFFF}, std::pair{1, 0xFF000000}}) {
    const auto picture = DecodePicture(fax, PictureFormat::kTiff, page, kRoomy);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->page_count, 3);
    EXPECT_EQ(picture->x_resolution, 204);
    EXPECT_EQ(picture->y_resolution, 196);
    EXPECT_TRUE(picture->is_black_and_white);
    EXPECT_EQ(picture->pixels[0], pixel);
  }
  EXPECT_FALSE(DecodePicture(fax, PictureFormat::kTiff, 3, kRoomy));
}

TEST(DecodePicture, RefusesWhatIsTooLargeOrOfAnotherFormat) {
  for (const Sample& sample : kSamples)
    EXPECT_FALSE(DecodePicture(Halves(sample.colour, sample.options), sample.format, 0, 34 * 16 - 1)) << sample.options;
  EXPECT_FALSE(DecodePicture(Halves("red", "png"), PictureFormat::kJpeg, 0, kRoomy));
  EXPECT_FALSE(
      DecodePicture("<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>", PictureFormat::kPng, 0, kRoomy));
}

TEST(DecodePicture, SurvivesDamagedFiles) {
  std::mt19937 random(1);
  for (const Sample& sample : kSamples) {
    const std::string sound = Halves(sample.colour, sample.options);
    for (int round = 0; round < 200; ++round) {
      std::string bytes = sound;
      for (int i = 0; i < 3; ++i) bytes[random() % std::min<std::size_t>(bytes.size(), 160)] = char(random());
      if (round % 4 == 0) bytes.resize(random() % bytes.size());
      if (const auto picture = DecodePicture(bytes, sample.format, 0, 1 << 16)) {
        ASSERT_EQ(picture->pixels.size(), std::size_t(picture->width) * std::size_t(picture->height));
        ASSERT_LE(picture->pixels.size(), 1u << 16);
      }
    }
  }
}

}  // namespace
}  // namespace outside
