// Pictures from strangers: whatever their bytes say, reading them ends soon and touches no foreign memory.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "outside/pictures/picture_decoder.h"
#include "outside/pictures/testing/made_pictures.h"
#include "testkit/processor_time.h"

namespace outside {
namespace {

constexpr std::size_t kMostPixels = 4 << 20;  // Many pictures are larger, or say so, and are then scaled.

// The reader is gone when this returns, but the picture stays readable, since its owner holds the
// pixels.
std::optional<DecodedPicture> Decode(std::string_view bytes, PictureFormat format) {
  return PictureReader(bytes, format).Read(0, kMostPixels);
}

// Lays the number's bytes, as they stand in memory, over as many bytes of the file, whose length
// stays the same. That many must be left from `at` on, or the string would grow.
template <class Number>
void Overwrite(std::string& bytes, std::size_t at, Number number) {
  bytes.replace(at, sizeof number, reinterpret_cast<const char*>(&number), sizeof number);
}

TEST(HostilePictures, HaveNoEndlessSide) {
  constexpr std::size_t kWidthAt = 18, kHeightAt = 22;
  // None has more than the 67,108,864 pixels of the largest page: they come to 40,000,000 or
  // 60,000,000. So the limit on pixels lets them pass, and the one of 65,536 for a side must
  // refuse them.
  for (const auto& [width, height] : {std::pair{40'000'000, 1}, {1, 40'000'000}, {100'000, 600}}) {
    std::string bytes = MakePicture("-size 9x9 xc:red bmp3");
    Overwrite(bytes, kWidthAt, width);
    Overwrite(bytes, kHeightAt, height);
    EXPECT_FALSE(Decode(bytes, PictureFormat::kBmp)) << width;
  }
}

TEST(HostilePictures, SurviveMutations) {
  constexpr std::size_t kHeader = 200;
  constexpr std::uint32_t kOddNumbers[] = {0, 1, 0x7F, 0xFF, 0xFFFF, 0x10000, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
  // The seed is fixed, so a failure comes back on the next run with the same bytes.
  std::mt19937 random(1);
  for (const auto& [format, options] : {std::pair{PictureFormat::kBmp, "bmp3"},
                                        {PictureFormat::kBmp, "-type Palette -compress RLE bmp3"},
                                        {PictureFormat::kJpeg, "jpeg"},
                                        {PictureFormat::kJpeg, "-interlace JPEG jpeg"},
                                        {PictureFormat::kPcx, "-type TrueColor pcx"},
                                        {PictureFormat::kPcx, "-monochrome pcx"},
                                        {PictureFormat::kPng, "png"},
                                        {PictureFormat::kPng, "-interlace PNG png64"},
                                        {PictureFormat::kTiff, "-endian MSB tiff"},
                                        {PictureFormat::kTiff, "-monochrome -compress Group4 tiff"}}) {
    const std::string sound = MakePicture("-size 34x16 gradient:red-blue " + std::string(options));
    for (int round = 0; round < 200; ++round) {
      std::string bytes = sound;
      for (std::size_t changes = 1 + random() % 4; changes > 0; --changes) {
        // Stops short of the last four bytes, so that a number fits, and stays within the first
        // 200 to aim at sizes and offsets rather than pixels.
        const std::size_t at = random() % std::min(bytes.size() - sizeof *kOddNumbers, kHeader);
        if (random() % 2)
          Overwrite(bytes, at, kOddNumbers[random() % std::size(kOddNumbers)]);
        else
          bytes[at] = char(random());
      }
      // Every fourth file is also cut, to a length from zero to one byte less than it had.
      if (round % 4 == 0) bytes.resize(random() % bytes.size());
      if (const auto picture = Decode(bytes, format)) {
        ASSERT_EQ(picture->pixels.size(), std::size_t(picture->width) * std::size_t(picture->height));
        ASSERT_LE(picture->pixels.size(), kMostPixels);
      }
    }
  }
}

// Each would take many seconds, and the texts gigabytes.
TEST(HostilePictures, DontUnpackToMuch) {
  const std::string png = MakePicture("-size 10x10 xc:red png");
  const std::string jpeg = MakePicture("-size 4000x4000 xc:gray -colorspace Gray -interlace JPEG jpeg");
  // FF DA starts a scan, and the last two bytes are the mark that ends the file. What lies between
  // can be repeated once that mark is cut off.
  const std::size_t last_scan = jpeg.rfind("\xFF\xDA"), jpeg_end = jpeg.size() - 2;
  // The texts are dropped before decoding, so the first picture must still be shown; the other
  // three must be refused. The strips name the same 500,000 bytes 50,000 times: 25 GB to read from
  // a file of less than one megabyte.
  for (const auto& [format, bytes, is_shown] : {
           std::tuple{PictureFormat::kPng, InsertPngChunks(png, "zTXt", std::string("k\0\0", 3) + PackZeros(7), 40),
                      true},
           {PictureFormat::kPng, InsertPngChunks(png, "IDAT", PackZeros(5'000)), false},
           {PictureFormat::kJpeg,
            jpeg.substr(0, jpeg_end) + Repeat(jpeg.substr(last_scan, jpeg_end - last_scan), 1'000), false},
           {PictureFormat::kTiff, MakeRepeatedStrips(50'000, std::string(500'000, '\x80')), false},
       }) {
    bool has_shown = false;
    EXPECT_LT(testkit::ProcessorSeconds([&] { has_shown = Decode(bytes, format).has_value(); }), 2) << bytes.size();
    EXPECT_EQ(has_shown, is_shown) << bytes.size();
  }
}

// A letter may bring hundreds for which there is no room on the screen.
TEST(HostilePictures, TellTheirSizeBeforeTheyAreUnpacked) {
  const std::string png = MakePicture("-size 4000x4000 xc:red png64");
  // Each round makes a new reader, so nothing is kept from the one before. Two seconds for a
  // hundred leave 20 ms for each.
  EXPECT_LT(testkit::ProcessorSeconds([&] {
              for (int i = 0; i < 100; ++i)
                EXPECT_EQ(PictureReader(png, PictureFormat::kPng).SizeOf(0)->pixels(), 16'000'000u);
            }),
            2);
}

}  // namespace
}  // namespace outside
