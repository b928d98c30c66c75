#include <gtest/gtest.h>

#include "uikit/draw/draw_image.h"
#include "uikit/draw/glyphs.h"
#include "uikit/draw/tab_stops.h"

namespace uikit {
namespace {

class Drawing : public testing::Test {
 protected:
  Drawing() : dc_(CreateCompatibleDC(nullptr)), bitmap_(CreateCompatibleBitmap(dc_, 200, 40)) {
    SelectObject(dc_, bitmap_);
    SelectObject(dc_, GetStockObject(DEFAULT_GUI_FONT));
    FillSolidRect(dc_, {0, 0, 200, 40}, kBack);
  }
  ~Drawing() override {
    DeleteDC(dc_);
    DeleteObject(bitmap_);
  }
  static constexpr COLORREF kBack = RGB(1, 2, 3);
  HDC dc_;
  HBITMAP bitmap_;
};

TEST_F(Drawing, CutsColumnsToTheirWidth) {
  TabStops stops;
  stops.Set(std::vector{60, 120}, false);
  const std::string row = "short\ta text that is much too long\tlast\tone";
  EXPECT_EQ(stops.ColumnText(0, row, dc_)->text, "short");
  const auto cut = stops.ColumnText(1, row, dc_);
  EXPECT_EQ(cut->position, 60);
  EXPECT_TRUE(cut->text.starts_with("a te") && cut->text.ends_with("...")) << cut->text;
  EXPECT_LE(GetTextExtent(dc_, cut->text).cx, 60);
  EXPECT_EQ(stops.ColumnText(2, row, dc_)->text, "last one");
  EXPECT_FALSE(stops.ColumnText(3, row, dc_));
}

TEST_F(Drawing, LeavesWhatIsBehindAGlyph) {
  const DrawImage dot(1643);
  const RECT place = dot.DrawInRect(dc_, {0, 0, 100, 40}, kAlignCenter | kAlignMiddle);
  EXPECT_EQ(place, (RECT{41, 13, 59, 27}));
  EXPECT_EQ(GetPixel(dc_, place.left, place.top), kBack);
  EXPECT_NE(GetPixel(dc_, 50, 20), kBack);
}

TEST_F(Drawing, CutsTheLastCopyOfAWave) {
  const COLORREF red = RGB(255, 0, 0);
  DrawImage(3560).DrawRepeated(dc_, 10, 10, 20, {0, 0, 14, 8}, red);
  EXPECT_EQ(GetPixel(dc_, 17, 17), red);
  EXPECT_EQ(GetPixel(dc_, 24, 10), red);
  EXPECT_EQ(GetPixel(dc_, 31, 17), kBack);
}

// The drawing and its table are edited by hand.
TEST(Glyphs, StandWhereTheTableSays) {
  int found = 0;
  for (unsigned id = 1; id <= 8000; id++) {
    const DrawImage image(id);
    if (!FindGlyph(id)) continue;
    found++;
    ASSERT_TRUE(image) << id << " lies outside of the drawing";
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateCompatibleBitmap(dc, image.size().cx, image.size().cy);
    SelectObject(dc, bitmap);
    FillSolidRect(dc, {0, 0, image.size().cx, image.size().cy}, RGB(1, 2, 3));
    image.Draw(dc, 0, 0);
    int drawn = 0;
    for (int y = 0; y < image.size().cy; y++)
      for (int x = 0; x < image.size().cx; x++) drawn += GetPixel(dc, x, y) != RGB(1, 2, 3);
    EXPECT_GT(drawn, 0) << id << " is empty";
    DeleteDC(dc);
    DeleteObject(bitmap);
  }
  EXPECT_GT(found, 90);
}

}  // namespace
}  // namespace uikit
