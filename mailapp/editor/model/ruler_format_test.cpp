/*
 * Pins down how the ruler treats positions: snapping to the grid, the gap between margins, which
 * tabs a moved margin removes, and which default stops follow the last set tab. Most tests start
 * from Ruler(), whose default stops lie 50 apart and whose right margin is at 400; a larger grid
 * is passed where rounding or units matter.
 */
#include "mailapp/editor/model/ruler_format.h"

#include <gtest/gtest.h>

namespace mailapp {
namespace {

using enum MarkerKind;

RulerFormat Ruler(int grid = 1) {
  RulerFormat ruler;
  ruler.Init({.grid = grid, .interval = 50, .right = 400});
  return ruler;
}

TEST(RulerFormat, SnapsToTheNearestGridLine) {
  EXPECT_EQ(Ruler(8).Snap(11), 8);
  // 12 lies halfway between 8 and 16, and a tie goes up.
  EXPECT_EQ(Ruler(8).Snap(12), 16);
  EXPECT_EQ(Ruler(1).Snap(11), 11);
}

TEST(RulerFormat, MarginsKeepApartAndSweepTabsAway) {
  RulerFormat ruler = Ruler();
  for (const int x : {300, 100, 200}) EXPECT_TRUE(ruler.AddTab(x, kLeftTab));
  EXPECT_FALSE(ruler.AddTab(390, kLeftTab));
  EXPECT_TRUE(ruler.SetLeft(120));
  EXPECT_EQ(ruler.tabs().size(), 3u);  // The indent is still further left.
  EXPECT_TRUE(ruler.SetIndent(120));
  EXPECT_TRUE(ruler.SetRight(310));
  // The tab at 100 went once both left margin and indent had passed it. The one at 300 went
  // although it lies inside 310, because tabs keep more than 10 away from the right margin, just
  // as 390 was refused at 400.
  EXPECT_EQ(ruler.tabs(), (std::vector<RulerMarker>{{kLeftTab, 200}}));
  // With the left margin at 120, a gap of 10 is refused and 11 is accepted.
  EXPECT_FALSE(ruler.SetRight(130));
  EXPECT_TRUE(ruler.SetRight(131));
}

TEST(RulerFormat, DefaultStopsFollowTheLastSetOne) {
  RulerFormat ruler = Ruler();
  ruler.AddTab(120, kRightTab);
  ruler.SetIndent(30);
  EXPECT_EQ(ruler.NextStop(1), (RulerMarker{kIndent, 30}));
  EXPECT_EQ(ruler.NextStop(31), (RulerMarker{kRightTab, 120}));
  EXPECT_EQ(ruler.NextStop(121).position, 150);
  // 350 is the last stop: the next multiple of 50 is the right margin itself.
  EXPECT_EQ(ruler.NextStop(350).position, 350);
  EXPECT_FALSE(ruler.NextStop(351));
  EXPECT_EQ(ruler.MarkerAt(205, false), (RulerMarker{kDefaultTab, 200}));
  EXPECT_EQ(ruler.MarkerAt(386, false).kind, kRightMargin);
  EXPECT_FALSE(ruler.MarkerAt(414, false));
}

TEST(RulerSpec, MayLieBeyondTheOldRightMargin) {
  RulerFormat ruler = Ruler(8);
  // A spec counts in grid units, so with a grid of 8 the left margin lands at 480 and the tab at
  // 560. Both lie beyond the starting right margin of 400, which must not limit them.
  RulerSpec{60, 100, 62, {{kLeftTab, 70}}}.ApplyTo(ruler);
  const RulerSpec spec = RulerSpec::Of(ruler);
  EXPECT_EQ(std::tuple(spec.left, spec.right, spec.indent), std::tuple(60, 100, 62));
  EXPECT_EQ(ruler.tabs(), (std::vector<RulerMarker>{{kLeftTab, 560}}));
}

}  // namespace
}  // namespace mailapp
