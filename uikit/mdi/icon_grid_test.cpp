/*
 * Checks the grid's arithmetic on fixed sizes, without a window. At gives the expected corner of
 * an icon in a cell, worked out independently of IconGrid, and the tests compare slots, moves and
 * packing order with it.
 */
#include "uikit/mdi/icon_grid.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "platform/draw/region.h"

namespace uikit {
namespace {

const IconGrid kGrid{{300, 200}, {75, 75}, {36, 36}};  // 4 columns, 2 rows and something above

// An icon 36 wide in a cell of 75 has 39 / 2 = 19 pixels on its left, and it stands at the cell's
// top: At(0, 0) is {19, 125}.
POINT At(int column, int row) { return {column * 75 + 19, 200 - (row + 1) * 75}; }

TEST(IconGrid, FillsItsSlotsFromTheLowerLeft) {
  std::vector<POINT> icons;
  const auto taken = [&](const RECT& cell) {
    return std::ranges::any_of(icons, [&](POINT p) { return PtInRect(cell, p); });
  };
  const auto spot_taken = [&](POINT p) { return std::ranges::find(icons, p) != icons.end(); };
  for (POINT expected : {At(0, 0), At(1, 0), At(2, 0), At(3, 0), At(0, 1), At(1, 1), At(2, 1), At(3, 1)}) {
    icons.push_back(kGrid.FreeSlot(taken, spot_taken).value());
    EXPECT_EQ(icons.back(), expected);
  }
  // All are taken: the next ones stand a little beside the first ones, never on top of another.
  for (int i = 0; i < 20; i++) {
    // With the eight slots full, these 20 take shifts 8 and 16 at all slots and shift 24 at the
    // first four.
    const auto place = kGrid.FreeSlot(taken, spot_taken);
    ASSERT_TRUE(place);
    EXPECT_FALSE(spot_taken(*place));
    icons.push_back(*place);
  }
  EXPECT_EQ(icons[8], (POINT{At(0, 0).x + 8, At(0, 0).y - 8}));
}

TEST(IconGrid, HasNoSlotWhereNoIconFits) {
  // One pixel too narrow for a cell, one too low, and empty. Even then LinedUp must return a place
  // for each icon.
  for (SIZE area : {SIZE{74, 200}, SIZE{300, 74}, SIZE{0, 0}}) {
    const IconGrid small{area, {75, 75}, {36, 36}};
    EXPECT_FALSE(small.Slot(0));
    EXPECT_FALSE(small.FreeSlot([](const RECT&) { return false; }, [](POINT) { return false; }));
    EXPECT_EQ(small.LinedUp({{5, 5}, {5, 5}}).size(), 2u);
  }
}

TEST(IconGrid, LinesIconsUpWithShortMoves) {
  struct Case {
    const char* name;
    std::vector<POINT> before, after;
  };
  // The four icons on one spot follow the walk in NearestFree: right first, then above, then the
  // upper right corner. Those from outside are clamped to the closest corner cell before the
  // search.
  for (const Case& c : {
           Case{"one in its place stays", {At(2, 1)}, {At(2, 1)}},
           Case{"a little off", {{At(1, 0).x + 20, At(1, 0).y - 15}}, {At(1, 0)}},
           Case{"the first of two keeps the cell", {At(1, 0), At(1, 0)}, {At(1, 0), At(2, 0)}},
           Case{"then the next ones around it",
                {At(0, 0), At(0, 0), At(0, 0), At(0, 0)},
                {At(0, 0), At(1, 0), At(0, 1), At(1, 1)}},
           Case{"from outside", {{-200, 500}, {900, -100}}, {At(0, 0), At(3, 1)}},
       })
    EXPECT_EQ(kGrid.LinedUp(c.before), c.after) << c.name;
}

TEST(IconGrid, PacksRowByRow) {
  // Icon 2 stands 30 pixels low but its centre is still in row 0, so it comes before icon 1 by its
  // x.
  EXPECT_EQ(kGrid.PackingOrder({At(1, 1), At(2, 0), {At(0, 0).x, At(0, 0).y + 30}, At(0, 1)}),
            (std::vector{2, 1, 3, 0}));
  // 9 % 4 is column 1 and 9 / 4 is row 2, whose top is at y = -25.
  EXPECT_EQ(kGrid.Slot(9), At(1, 2)) << "what doesn't fit goes on above";
}

}  // namespace
}  // namespace uikit
