/*
 * Drives a real splitter with two stacked panes through resizes and mouse drags in turn, each drag
 * starting from the bar position the last step left.
 */
#include "uikit/mdi/xsplitter_wnd.h"

#include <gtest/gtest.h>

#include "testkit/windows.h"

namespace uikit {
namespace {

TEST(XSplitterWnd, KeepsTheLowerPaneInSight) {
  const HWND top = CreateWindowEx({.class_name = "Static", .style = WS_POPUP | WS_VISIBLE, .cx = 200, .cy = 300});
  XSplitterWnd splitter;
  ASSERT_TRUE(splitter.CreateStatic(top, 2, 1));
  for (int row = 0; row < 2; row++)
    CreateWindowEx({.class_name = "Static",
                    .style = WS_CHILD | WS_VISIBLE,
                    .parent = splitter,
                    .id = splitter.IdFromRowCol(row, 0)});
  splitter.SetPaneLimits(120, 20);
  const auto heights = [&] {
    testkit::WaitUntilIdle();
    return std::pair{Height(GetClientRect(splitter.GetPane(0, 0))), Height(GetClientRect(splitter.GetPane(1, 0)))};
  };
  const auto resize = [&](int height) {
    splitter.MoveWindow({0, 0, 200, height});
    return heights();
  };
  const auto drag = [&](int from, int to) {
    inject::PressMouse(splitter.ClientToScreen({50, from}));
    inject::MoveMouse(splitter.ClientToScreen({50, to}));
    inject::ReleaseMouse(splitter.ClientToScreen({50, to}));
    return heights();
  };
  // The bar takes 5 of the 300 pixels: 300 - 120 - 5 = 175.
  EXPECT_EQ(resize(300), std::pair(120, 175));
  EXPECT_EQ(resize(100), std::pair(75, 20));
  EXPECT_EQ(resize(300), std::pair(120, 175)) << "the height comes back";
  // The press lands 2 pixels into the bar at 120, so releasing at 152 puts its edge at 150.
  EXPECT_EQ(drag(122, 152), std::pair(150, 145));
  EXPECT_EQ(splitter.GetFirstRowHeight(), 150);
  EXPECT_EQ(drag(152, 299).second, 20);
  // The lower pane's minimum stopped the bar at 300 - 20 - 5 = 275, so 277 grabs it again.
  EXPECT_EQ(drag(277, 0).first, 20);
  DestroyWindow(top);
}

}  // namespace
}  // namespace uikit
