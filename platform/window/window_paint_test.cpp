// What windows show: the pixels are read back from their contexts.
#include "platform/window/scroll_bar_parts.h"
#include "platform/window/testing/window_test.h"
#include "platform/window/window_region.h"

using testkit::MessageTrace;

namespace {

constexpr COLORREF kRed = RGB(200, 0, 0), kBlue = RGB(0, 0, 200);

// The point is in the client coordinates of `window`, but the pixel is read through the top-level
// window's context.
COLORREF PixelOf(HWND window, POINT p) {
  const HDC dc = GetDC(GetTopLevelWindow(window));
  const POINT at = MapWindowPoint(window, GetTopLevelWindow(window), p);
  const COLORREF color = GetPixel(dc, at.x, at.y);
  ReleaseDC(window, dc);
  return color;
}

void Fill(HWND window, const RECT& area, COLORREF color) {
  const HDC dc = GetDC(window);
  FillSolidRect(dc, area, color);
  ReleaseDC(window, dc);
}

TEST_F(Windows, DrawOnlyWhereTheyShow) {
  SetWindowStyle(top, GetWindowStyle(top) & ~WS_CLIPCHILDREN);  // to read the children's pixels through it
  // The right window now covers x 60 to 159 and shares 60 to 109 with the left one, which is in
  // front.
  MoveWindow(right, {60, 10, 160, 60});                         // below the left one
  SetWindowStyle(right, GetWindowStyle(right) | WS_CLIPSIBLINGS);
  testkit::WaitUntilIdle();
  Fill(left, {0, 0, 100, 50}, kBlue);
  // Much larger than the window, so the clipping alone decides where red appears: from 110, where
  // the left window ends, up to 159.
  Fill(right, {-50, -50, 500, 500}, kRed);
  EXPECT_EQ(PixelOf(top, {59, 30}), kBlue);
  EXPECT_EQ(PixelOf(top, {109, 30}), kBlue);
  EXPECT_EQ(PixelOf(top, {110, 30}), kRed);
  EXPECT_EQ(PixelOf(top, {160, 30}), GetSysColor(COLOR_BTNFACE));

  SendMessage(left, WM_SETREDRAW, false);
  // A window that doesn't redraw has no visible part, so this fill must leave the blue pixels as
  // they are.
  Fill(left, {0, 0, 100, 50}, kRed);
  EXPECT_EQ(PixelOf(top, {59, 30}), kBlue);
  SendMessage(left, WM_SETREDRAW, true);
  Fill(left, {0, 0, 100, 50}, kRed);
  EXPECT_EQ(PixelOf(top, {59, 30}), kRed);
}

TEST_F(Windows, ScrollTheirPixelsAndWhatWaitsForPainting) {
  DestroyWindow(left);
  MoveWindow(right, {10, 100, 60, 150});
  testkit::WaitUntilIdle();
  Fill(top, {0, 0, 400, 40}, kRed);
  const RECT waiting{100, 200, 120, 210};
  // Nothing is painted before the scroll, so this area is still waiting when the pixels move.
  InvalidateRect(top, &waiting);
  ScrollWindow(top, 0, 30);
  // The red rows 0 to 39 are now rows 30 to 69, which makes 69 the last red one.
  EXPECT_EQ(PixelOf(top, {5, 69}), kRed);
  EXPECT_NE(PixelOf(top, {5, 70}), kRed);
  EXPECT_EQ(MapWindowRect(0, top, GetWindowRect(right)), (RECT{10, 130, 60, 180}));
  RECT update;
  ASSERT_TRUE(GetUpdateRect(top, &update));
  EXPECT_EQ(update, (RECT{0, 0, 400, 240}));  // the strip above, and the part that moved along

  // Empties the update region, so that the next check sees the second scroll alone.
  UpdateWindow(top);
  const RECT clip{0, 100, 400, 200};
  ScrollWindow(top, 0, -50, &clip);
  ASSERT_TRUE(GetUpdateRect(top, &update));
  // Rows 150 to 199 have moved up to 100 to 149. The 50 rows they left behind, still inside the
  // clip, need painting.
  EXPECT_EQ(update, (RECT{0, 150, 400, 200}));
}

TEST_F(Windows, PaintChildrenAgainAfterAParentThatDrawsOverThem) {
  SetWindowStyle(top, GetWindowStyle(top) & ~WS_CLIPCHILDREN);
  MessageTrace trace({{top, "top"}, {left, "left"}, {right, "right"}}, {WM_PAINT, WM_ERASEBKGND});
  const RECT area{0, 0, 50, 50};  // touches the left one
  InvalidateRect(top, &area);
  testkit::WaitUntilIdle();
  // WM_ERASEBKGND follows WM_PAINT because BeginPaint sends it from within the handler. The right
  // window is not touched by the area and gets neither.
  EXPECT_EQ(trace.Take(), "top WM_PAINT\ntop WM_ERASEBKGND\nleft WM_PAINT\nleft WM_ERASEBKGND\n");
}

TEST_F(Windows, HaveScrollBarsOfTheirOwn) {
  std::vector<std::pair<int, int>> codes;
  SetWindowProc(top, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_VSCROLL) codes.push_back({LOWORD(wparam), HIWORD(wparam)});
    return DefWindowProc(window, message, wparam, lparam);
  });
  MessageTrace trace({{top, "top"}}, {WM_SIZE});
  ShowScrollBar(top, SB_VERT, true);
  EXPECT_TRUE(GetWindowStyle(top) & WS_VSCROLL);
  // The bar takes its width from the client area, while the height stays at 300.
  EXPECT_EQ(trace.Take(), "top WM_SIZE " + std::to_string(400 - GetSystemMetrics(SM_CXVSCROLL)) + ",300\n");

  SetScrollRange(top, SB_VERT, 0, 100);
  const int x = 400 - GetSystemMetrics(SM_CXVSCROLL) / 2;
  // Five pixels above the bottom end of the bar, on its lower arrow.
  testkit::Click(top, {x, 295});
  testkit::WaitUntilIdle();
  EXPECT_EQ(codes, (std::vector<std::pair<int, int>>{{SB_LINEDOWN, 0}, {SB_ENDSCROLL, 0}}));

  codes.clear();
  inject::PressMouse(ClientToScreen(top, {x, 20}));  // the thumb
  inject::MoveMouse(ClientToScreen(top, {x, 150}));
  // Lets go 100 pixels below the window, so the position must stop at 100, the end of the range.
  inject::ReleaseMouse(ClientToScreen(top, {x, 400}));
  testkit::WaitUntilIdle();
  // Also keeps the index size() - 2 below within the vector.
  ASSERT_GE(codes.size(), 3u);
  EXPECT_EQ(codes.front().first, SB_THUMBTRACK);
  EXPECT_EQ(codes[codes.size() - 2], (std::pair<int, int>{SB_THUMBPOSITION, 100}));

  codes.clear();
  inject::TurnWheel(ClientToScreen(left, {5, 5}), 1);  // passes to the first parent that scrolls
  testkit::WaitUntilIdle();
  EXPECT_EQ(codes.size(), 4u);
}

TEST_F(Windows, LeaveWhatLiesOutsideTheirRegionToThoseBelow) {
  Region shape({0, 0, 100, 50});
  // Cuts out the lower right corner. The point 90,40 lies in the gap and 70,40 beside it, still in
  // the window.
  shape.Subtract({80, 30, 100, 50});
  ASSERT_TRUE(SetWindowRgn(left, shape));
  testkit::WaitUntilIdle();
  Fill(top, {0, 0, 400, 300}, kRed);
  Fill(left, {0, 0, 100, 50}, kBlue);
  EXPECT_EQ(PixelOf(left, {90, 40}), kRed);
  EXPECT_EQ(WindowFromPoint(ClientToScreen(left, {90, 40})), top);
  EXPECT_EQ(WindowFromPoint(ClientToScreen(left, {70, 40})), left);
}

TEST_F(Windows, CountHowOftenTheCaretIsHidden) {
  // The caret is 2 by 10 at 150,145 and so covers rows 145 to 154. One pixel at 150,150 tells
  // whether it shows.
  const auto shows = [&] { return PixelOf(top, {150, 150}) != GetSysColor(COLOR_BTNFACE); };
  CreateCaret(top, nullptr, 2, 10);
  SetCaretPos(150, 145);
  EXPECT_FALSE(shows());
  ShowCaret(top);
  EXPECT_TRUE(shows());
  HideCaret(top);
  HideCaret(top);
  // Two calls hid the caret, so one ShowCaret is not enough; the second brings it back.
  ShowCaret(top);
  EXPECT_FALSE(shows());
  ShowCaret(top);
  EXPECT_TRUE(shows());
  // BeginPaint hides the caret and EndPaint shows it again, so the count must be the same after
  // painting.
  RedrawWindow(top, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_UPDATENOW);
  EXPECT_TRUE(shows());
  DestroyCaret();
  EXPECT_FALSE(shows());
}

}  // namespace
