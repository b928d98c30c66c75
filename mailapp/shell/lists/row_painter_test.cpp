/*
 * Draws a number with a large list font into a 40 by 40 bitmap and scans the pixels to see that it
 * keeps within the height of a glyph, here rows 13 to 26.
 */
#include "mailapp/shell/lists/row_painter.h"

#include <gtest/gtest.h>

namespace mailapp {
namespace {

TEST(RowPainter, ANumberStaysOnItsGlyphInALargeFont) {
  constexpr int kSize = 40;
  constexpr COLORREF kWhite = RGB(255, 255, 255);
  const HDC dc = CreateCompatibleDC(nullptr);
  const HBITMAP bitmap = CreateCompatibleBitmap(nullptr, kSize, kSize);
  const HFONT font = CreateFontIndirect({.lfHeight = -24, .lfFaceName = "Arial"});
  SelectObject(dc, bitmap);
  SelectObject(dc, font);
  FillSolidRect(dc, {0, 0, kSize, kSize}, kWhite);
  // If nothing is drawn, these stay at 40 and 0; the last check then fails, though the first two
  // would pass.
  int first = kSize, last = 0;
  {
    uikit::PaintContext context{uikit::DrawContext(dc, uikit::DocUnits())};
    context.row = {0, 0, kSize, kSize};
    RowPainter painter(context, {});
    painter.DrawNumber(35, kSize / 2);
    for (int y = 0; y < kSize; ++y)
      for (int x = 0; x < kSize; ++x)
        if (GetPixel(dc, x, y) != kWhite) first = std::min(first, y), last = y;
    EXPECT_GE(first, painter.glyph_top());
    EXPECT_LT(last, painter.glyph_top() + RowPainter::kGlyphHeight);
    EXPECT_GT(last, first);
  }
  // The DC goes first, as GDI objects shouldn't be deleted while selected in one.
  DeleteDC(dc);
  DeleteObject(bitmap);
  DeleteObject(font);
}

}  // namespace
}  // namespace mailapp
