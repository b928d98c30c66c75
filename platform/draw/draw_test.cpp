#include <gtest/gtest.h>

#include <QImage>
#include <cstdlib>

#include "platform/draw/gdi.h"

namespace {

// A memory context with a bitmap of its own.
struct Sheet {
  Sheet(int width, int height, bool monochrome = false)
      : dc(CreateCompatibleDC(nullptr)),
        bitmap(monochrome ? CreateMonochromeBitmap(width, height) : CreateCompatibleBitmap(nullptr, width, height)) {
    SelectObject(dc, bitmap);
    FillSolidRect(dc, {0, 0, width, height}, RGB(255, 255, 255));
  }
  ~Sheet() {
    DeleteDC(dc);
    DeleteObject(bitmap);
  }
  HDC dc;
  HBITMAP bitmap;
};

}  // namespace

TEST(Draw, LinesLeaveOutTheirLastPixel) {
  Sheet sheet(20, 20);
  for (POINT to : {POINT{15, 10}, {5, 10}, {10, 15}, {10, 5}, {15, 15}, {5, 5}, {13, 4}}) {
    FillSolidRect(sheet.dc, {0, 0, 20, 20}, RGB(255, 255, 255));
    MoveTo(sheet.dc, 10, 10);
    LineTo(sheet.dc, to.x, to.y);
    EXPECT_EQ(GetPixel(sheet.dc, 10, 10), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(sheet.dc, to.x, to.y), RGB(255, 255, 255)) << to.x << "," << to.y;
  }
}
