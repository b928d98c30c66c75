/*
 * Checks unit conversion, scroll bar arithmetic and the row layout with numbers that can be
 * followed by hand. Surface is a fake view that clamps positions as the layout expects, and the
 * RowLayout fixture starts with 50 rows already applied. Its Refresh runs one whole cycle: flags,
 * Apply, then the dirty rectangle.
 */
#include "uikit/views/scroll_layout.h"

#include <gtest/gtest.h>

#include "uikit/views/doc_units.h"
#include "uikit/views/scroll_axis.h"

namespace uikit {
namespace {

TEST(DocUnits, ConvertsBothWays) {
  const DocUnits tenths({.mode = MM_LOMETRIC}, {96, 96});
  // An inch is 254 tenths of a millimetre and 96 dots, so one dot is 2.65 units, which rounds to
  // 3.
  EXPECT_EQ(tenths.XToDevice(254), 96);
  EXPECT_EQ(tenths.XToDoc(1), 3);
  EXPECT_EQ(tenths.XToDevice(-3), 0) << "-1.1 dots, and half a dot more";
  // InvalidateRows uses this value as a right edge without end, so it must pass through without
  // overflowing.
  EXPECT_EQ(tenths.XToDevice(std::numeric_limits<int>::max()), std::numeric_limits<int>::max());

  const DocUnits turned({MM_ANISOTROPIC, {100, -100}, {50, 200}}, {96, 96});
  // Down it is 10 * 200 / -100 = -20; half a dot more, cut off towards zero, gives -19.
  EXPECT_EQ(turned.ToDevice(POINT{10, 10}), (POINT{5, -19}));
  // 2 units a dot one way, 1 unit a dot the other: 144 units an inch on both.
  const DocUnits square({MM_ISOTROPIC, {200, 100}, {100, 100}}, {96, 96});
  EXPECT_EQ(square.ToDevice(POINT{144, 144}), (POINT{96, 96}));
}

TEST(ScrollAxis, SharesALongDocumentOut) {
  ScrollAxis axis{.total = 100'000, .page = 400, .line = 16, .maximum = 99'600};
  EXPECT_EQ(axis.range(), 16384);
  EXPECT_EQ(axis.BarPosition(1), 1) << "only the ends are at the ends";
  EXPECT_EQ(axis.BarPosition(99'599), 16383);
  EXPECT_EQ(axis.BarPosition(99'600), 16384);
  // 8192 is half of the bar's range and so stands for half of the maximum of 99,600.
  EXPECT_EQ(axis.Target(SB_THUMBTRACK, 8192), 49'800);
  axis.position = 500;
  EXPECT_EQ(axis.Target(SB_LINEUP, 0), 484);
  EXPECT_EQ(axis.Target(SB_PAGEDOWN, 0), 900);
}

TEST(ScrollAxis, ABarMayNeedAnother) {
  constexpr SIZE kWindow{200, 100}, kBars{16, 16};
  EXPECT_EQ(FitScrollBars({200, 100}, kWindow, kBars), (SIZE{0, 0}));
  EXPECT_EQ(FitScrollBars({180, 300}, kWindow, kBars), (SIZE{0, 216 - 16}));
  // The upright bar leaves 184 of the 200, so a width of 190 lacks 6. The second bar this calls
  // for leaves 84 of the height, and 300 - 84 is 216.
  EXPECT_EQ(FitScrollBars({190, 300}, kWindow, kBars), (SIZE{6, 216}));
  EXPECT_EQ(FitScrollBars({201, 90}, kWindow, kBars), (SIZE{17, 6}));
}

// A window of 200 by 100 dots with rows of 10.
struct Surface : ScrollSurface {
  POINT GetScrollPosition() const override { return position; }
  void ScrollToPoint(POINT point) override { position = {0, std::clamp(point.y, 0, std::max(total.cy - 100, 0))}; }
  void SetScrollSizes(SIZE size, SIZE, SIZE) override {
    total = size;
    // A smaller total must pull the position back: at a height of 200, a position of 400 becomes
    // 100.
    ScrollToPoint(position);
  }
  RECT GetClientRectDoc() const override { return {0, position.y, 200, position.y + 100}; }
  std::optional<TEXTMETRIC> MeasureFont() override { return TEXTMETRIC{.tmHeight = 10, .tmMaxCharWidth = 8}; }
  POINT position;
  SIZE total;
};

class RowLayout : public testing::Test {
 protected:
  RowLayout() {
    layout.Attach();
    layout.SetRowCount(50);
    Refresh();
  }
  RECT Refresh() {
    layout.Apply(layout.GetApplyFlags());
    return layout.TakeDirtyRect();
  }
  Surface surface;
  RowScrollLayout layout{surface, true};
};

TEST_F(RowLayout, ScrollsAsLittleAsItMust) {
  EXPECT_EQ(surface.total, (SIZE{0, 500}));
  // Row 9 spans 90 to 100 and just fits into the first 100.
  EXPECT_FALSE(layout.EnsureRowVisible(9));
  EXPECT_TRUE(layout.EnsureRowVisible(12));
  EXPECT_EQ(Refresh().top, 120);
  EXPECT_EQ(surface.position.y, 30) << "at the lower edge";
  EXPECT_TRUE(layout.IsRowVisible(3));
  EXPECT_TRUE(layout.EnsureRowVisible(1));
  Refresh();
  EXPECT_EQ(surface.position.y, 10) << "at the upper edge";
}

TEST_F(RowLayout, StaysWhenTheLastRowsGo) {
  layout.EnsureRowVisible(49);
  Refresh();
  ASSERT_EQ(surface.position.y, 400);
  layout.SetRowCountKeep(47, false);
  Refresh();
  EXPECT_EQ(surface.position.y, 400) << "three empty rows below";
  layout.SetRowCountKeep(20, false);
  Refresh();
  EXPECT_EQ(surface.position.y, 100);
}

TEST_F(RowLayout, GathersWhatIsToBeDrawn) {
  layout.InvalidateRows(3, 1);
  layout.InvalidateRows(7, 2);
  const RECT dirty = Refresh();
  EXPECT_EQ(dirty.top, 30);
  // The rows between are included, since one rectangle covers row 3 and rows 7 and 8.
  EXPECT_EQ(dirty.bottom, 90);
  EXPECT_TRUE(IsRectEmpty(Refresh()));
}

}  // namespace
}  // namespace uikit
