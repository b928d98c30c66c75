// What the desktop does to a program's windows: monitors, a click on a disabled window, the end of the session.
#include "platform/window/display_driver.h"
#include "platform/window/testing/window_test.h"

namespace {

TEST_F(Windows, BelongToTheMonitorUnderThem) {
  const Monitor only = MonitorFromWindow(0);
  const RECT first{0, 0, 200, 600}, second{200, 0, 1000, 600};
  input::MonitorsChanged({{first, first}, {second, second}});
  EXPECT_EQ(MonitorFromWindow(top).area, second);
  EXPECT_EQ(MonitorFromWindow(left).area, first);
  EXPECT_EQ(MonitorFromPoint({5000, -50}).area, second);
  input::MonitorsChanged({only});
}

TEST_F(Windows, StayOnTheMonitorWithTheirCaptionWhenTheyGrow) {
  const RECT work = GetWorkArea();
  SetWindowPos(top, 0, 0, 0, Width(work), Height(work), SWP_NOMOVE | SWP_NOZORDER);
  testkit::WaitUntilIdle();
  const RECT place = GetWindowRect(top);
  EXPECT_EQ(IntersectRect(place, work), place);
  EXPECT_GT(place.top, work.top + GetSystemMetrics(SM_CYCAPTION));

  // One of a fixed size moves up.
  constexpr int kWidth = 200, kHeight = 300;
  const HWND dialog =
      Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, work.bottom - 150, 350, work.bottom - 50}, top);
  SetWindowPos(dialog, 0, 0, 0, kWidth, kHeight, SWP_NOMOVE | SWP_NOZORDER);
  testkit::WaitUntilIdle();
  const RECT grown = GetWindowRect(dialog);
  EXPECT_EQ(Height(grown), kHeight);
  EXPECT_EQ(IntersectRect(grown, work), grown);
  DestroyWindow(dialog);
}

TEST_F(Windows, PassActivationAndKeysOnToTheirDialog) {
  EnableWindow(top, false);
  input::KeyEvent(top, {'A', "a"});  // typed while the dialog is opening
  input::KeyEvent(top, {'A', "", false});
  const HWND dialog = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  testkit::MessageTrace trace({{dialog, "dialog"}}, {WM_CHAR});
  testkit::WaitUntilIdle();
  EXPECT_NE(trace.Take(), "");

  input::Activated(dialog, false);
  input::Activated(top, true);
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetActiveWindow(), dialog);
  EnableWindow(top, true);
  DestroyWindow(dialog);
}

TEST_F(Windows, HearThatTheSessionEndsEvenIfTheyObject) {
  std::vector<UINT> heard;
  SetWindowProc(top, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
    if (message != WM_QUERYENDSESSION && message != WM_ENDSESSION)
      return DefWindowProc(window, message, wparam, lparam);
    heard.push_back(message);
    return false;
  });
  ASSERT_TRUE(input::SessionEnds());
  for (MSG message; GetMessage(&message);) DispatchMessage(message);
  EXPECT_EQ(heard, (std::vector<UINT>{WM_QUERYENDSESSION, WM_ENDSESSION}));
}

}  // namespace
