/*
 * Checks what a whole drag does to a format, from the press to the drop, without a window.
 */
#include "mailapp/editor/view/ruler/ruler_drag.h"

#include <gtest/gtest.h>

namespace mailapp {
namespace {

using enum MarkerKind;
using Tabs = std::vector<RulerMarker>;

// None for `to` drops the marker off the ruler.
std::optional<RulerFormat> Drag(int from, std::optional<int> to, bool prefer_indent = false) {
  // Left margin and indent both lie at 0, the right margin at 400 and one tab at 96. With a grid
  // of 8, a drop at 201 snaps to 200.
  RulerFormat format;
  format.Init({.grid = 8, .interval = 64, .right = 400});
  format.AddTab(96, kLeftTab);
  RulerDrag drag(format, from, prefer_indent);
  to ? drag.DragTo(*to) : drag.DragOff();
  return drag.EndDrag();
}

TEST(RulerDrag, SetsMovesAndRemovesTabStops) {
  EXPECT_EQ(Drag(160, 160)->tabs(), (Tabs{{kLeftTab, 96}, {kLeftTab, 160}}));
  EXPECT_EQ(Drag(96, 201)->tabs(), (Tabs{{kLeftTab, 200}}));
  EXPECT_EQ(Drag(96, {})->tabs(), Tabs{});
}

TEST(RulerDrag, MovesAMarginButNeverLosesOne) {
  EXPECT_EQ(Drag(0, 40)->left(), 40);
  // Both left markers share position 0, so prefer_indent decides which one is grabbed.
  EXPECT_EQ(Drag(0, 40, true)->indent(), 40);
  EXPECT_EQ(Drag(400, 320)->right(), 320);
  EXPECT_FALSE(Drag(400, {}));
  EXPECT_FALSE(Drag(400, 400));
}

}  // namespace
}  // namespace mailapp
