/*
 * Decodes pictures made for the test and checks their sizes on screen and paper, the limits on
 * pixels and pages, and the colour in the top left corner after drawing. That corner tells how a
 * picture is turned, and whether a page whose bitmap was dropped is decoded again.
 */
#include "mailapp/display/pictures/picture_image.h"

#include <gtest/gtest.h>

#include "outside/pictures/testing/made_pictures.h"
#include "testkit/processor_time.h"

namespace mailapp {
namespace {

PicturePages Decode(const std::string& bytes, message::ContentKind kind, std::size_t most_pixels = kAnyPixels) {
  const auto data = std::make_shared<message::PartData>();
  data->Append(bytes);
  return CreatePicture(data, kind, most_pixels);
}

// 400 x 100 pixels: red on the left, blue on the right.
std::shared_ptr<PictureImage> Flag() {
  return Decode(outside::MakePicture("-size 200x100 xc:red xc:blue +append png"), message::KindPng).pages.at(0);
}

COLORREF TopLeftColour(const PictureImage& picture) {
  const HDC dc = CreateCompatibleDC(nullptr);
  const HBITMAP bitmap = CreateCompatibleBitmap(dc, 4, 4);
  SelectObject(dc, bitmap);
  // The picture is drawn in its full size, of which the small bitmap takes in the top left corner.
  picture.Draw(dc, {}, picture.DisplaySize());
  const COLORREF colour = GetPixel(dc, 1, 1);
  DeleteDC(dc);
  DeleteObject(bitmap);
  return colour;
}

TEST(PictureImage, ShowsAFaxInItsTrueShape) {
  const PicturePages fax = Decode(outside::MakeFax(), message::KindTiff);
  ASSERT_EQ(fax.pages.size(), 3u);
  // The 1728 x 1100 pixels count as 200 dots per inch both ways, on a screen taken for 100: 1728 *
  // 100 / 200 = 864 and 1100 * 100 / 200 = 550.
  EXPECT_EQ(fax.pages[2]->DisplaySize(), (SIZE{864, 550}));
  fax.pages[2]->RotateBy(90);
  EXPECT_EQ(fax.pages[2]->DisplaySize(), (SIZE{550, 864}));
  EXPECT_EQ(fax.pages[0]->PrintSize({600, 600}, {6000, 6000}), (SIZE{5184, 3300}));
  EXPECT_EQ(fax.pages[0]->PrintSize({600, 600}, {6000, 1650}), (SIZE{2592, 1650}));
}

TEST(PictureImage, ComesWholeOrNotAtAllWithinALimit) {
  const std::string fax = outside::MakeFax();
  // Exactly the pixels of the three pages, which is still within the limit. With one less, not
  // even the first page comes.
  EXPECT_EQ(Decode(fax, message::KindTiff, 3 * 1728 * 1100).pages.size(), 3u);
  const PicturePages none = Decode(fax, message::KindTiff, 3 * 1728 * 1100 - 1);
  EXPECT_TRUE(none.pages.empty());
  EXPECT_EQ(none.page_count, 3);
  EXPECT_EQ(none.pixels, 0u) << "nothing was decoded in vain";
}

// More pages than stay decoded.
TEST(PictureImage, DrawsEachPageOfALongFax) {
  // A page has 7,603,200 pixels, so four of the seven fit into kMostDecoded. The first three have
  // been dropped by now, and Draw must decode them again.
  const PicturePages fax = Decode(outside::MakeScan(3456, 2200, "0111110"), message::KindTiff);
  ASSERT_EQ(fax.pages.size(), 7u);
  for (const auto& page : fax.pages)
    EXPECT_EQ(TopLeftColour(*page), page == fax.pages.front() || page == fax.pages.back() ? 0 : RGB(255, 255, 255));
  fax.pages.front()->RotateBy(90);
  EXPECT_EQ(TopLeftColour(*fax.pages.front()), COLORREF{0});
}

// Only the pages are counted, and that once.
TEST(PictureImage, LeavesAFileOfThousandsOfPagesAlone) {
  // The first 1000 pages have just 8000 pixels, so it is the number of pages that ends the
  // counting. The time is compared with that of opening the file, which makes the speed of the
  // machine matter less.
  const std::string scan = outside::MakeScan(8, 1, std::string(8000, '1'));
  const double counting =
      testkit::ProcessorSeconds([&] { outside::PictureReader(scan, outside::PictureFormat::kTiff); });
  EXPECT_LT(testkit::ProcessorSeconds([&] { Decode(scan, message::KindTiff, 1 << 20); }), 50 * counting);
}

TEST(PictureImage, ShowsAHugePhotoInItsFullSize) {
  // These 35,000,000 pixels are more than kMostDecoded, so DisplaySize must not go by the bitmap.
  // JPEG may change the red a little.
  const PicturePages photo = Decode(outside::MakePicture("-size 7000x5000 xc:red jpeg"), message::KindJpeg);
  ASSERT_EQ(photo.pages.size(), 1u);
  EXPECT_EQ(photo.pages[0]->DisplaySize(), (SIZE{7000, 5000}));
  EXPECT_GE(GetRValue(TopLeftColour(*photo.pages[0])), 250);
}

TEST(PictureImage, TurnsCounterClockwiseAndBack) {
  constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);
  const auto picture = Flag();
  // The first quarter turn brings the blue right edge to the top, the second to the left; then red
  // follows in the same way.
  for (const auto& [width, colour] : {std::pair{100, kBlue}, {400, kBlue}, {100, kRed}, {400, kRed}}) {
    picture->RotateBy(90);
    EXPECT_EQ(picture->DisplaySize().cx, width);
    EXPECT_EQ(TopLeftColour(*picture), colour);
  }
  EXPECT_FALSE(picture->IsTransformed());
}

TEST(PictureImage, KeepsItsZoomWithinBounds) {
  const auto picture = Flag();
  // Five doublings lead from 100 to the largest zoom, 3200, and the others must change nothing.
  for (int i = 0; i < 40; ++i) picture->ZoomBy(200);
  EXPECT_EQ(picture->DisplaySize().cx, 400 * 32);
  for (int i = 0; i < 40; ++i) picture->ZoomBy(50);
  // At the smallest zoom, 400 * 1 / 100 = 4.
  EXPECT_EQ(picture->DisplaySize().cx, 4);
  picture->ZoomBy(150);
  EXPECT_GT(picture->DisplaySize().cx, 4);
  picture->ZoomToWidth(200);
  EXPECT_EQ(picture->DisplaySize(), (SIZE{200, 50}));
  picture->RotateBy(270);
  picture->ResetTransform();
  EXPECT_EQ(picture->DisplaySize(), (SIZE{400, 100}));
}

}  // namespace
}  // namespace mailapp
