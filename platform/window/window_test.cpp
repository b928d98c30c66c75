// What windows are told, and in which order.
#include <gtest/gtest.h>

#include <thread>

#include "testkit/windows.h"

using testkit::MessageTrace;

namespace {

HWND Make(const std::string& kind, DWORD style, const RECT& place, HWND parent = 0, unsigned id = 0,
          WNDPROC procedure = DefWindowProc) {
  static bool known = [] {
    RegisterClass({.name = "Plain", .background = GetSysColorBrush(COLOR_BTNFACE)});
    return RegisterClass({.name = "Clicks", .style = CS_DBLCLKS, .background = GetSysColorBrush(COLOR_WINDOW)});
  }();
  (void)known;
  HWND window = CreateWindowEx({.class_name = kind,
                                .style = style & ~WS_VISIBLE,
                                .x = place.left,
                                .y = place.top,
                                .cx = Width(place),
                                .cy = Height(place),
                                .parent = parent,
                                .id = id});
  SetWindowProc(window, std::move(procedure));
  if (style & WS_VISIBLE) ShowWindow(window, SW_SHOW);
  return window;
}

class Windows : public testing::Test {
 protected:
  void SetUp() override {
    top = Make("Plain", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN | WS_VISIBLE, {100, 100, 500, 400});
    left = Make("Plain", WS_CHILD | WS_VISIBLE, {10, 10, 110, 60}, top, 1);
    right = Make("Clicks", WS_CHILD | WS_VISIBLE, {120, 10, 220, 60}, top, 2);
    testkit::WaitUntilIdle();
  }
  void TearDown() override {
    DestroyWindow(top);
    testkit::WaitUntilIdle();
  }
  HWND top = 0, left = 0, right = 0;
};

TEST_F(Windows, EndParentsBeforeTheirChildren) {
  MessageTrace trace({{top, "top"}, {left, "left"}, {right, "right"}}, {WM_DESTROY, WM_NCDESTROY});
  DestroyWindow(top);
  EXPECT_EQ(trace.Take(),
            "top WM_DESTROY\nleft WM_DESTROY\nright WM_DESTROY\n"
            "left WM_NCDESTROY\nright WM_NCDESTROY\ntop WM_NCDESTROY\n");
  EXPECT_FALSE(IsWindow(left));
}

TEST_F(Windows, MoveTheFocusInsideAFocusMessage) {
  SetFocus(top);
  SetWindowProc(left, [this](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_SETFOCUS) SetFocus(right);
    return DefWindowProc(window, message, wparam, lparam);
  });
  MessageTrace trace({{top, "top"}, {left, "left"}, {right, "right"}});
  SetFocus(left);
  EXPECT_EQ(GetFocus(), right);
  EXPECT_EQ(trace.Take(),
            "top WM_KILLFOCUS left\n"
            "left WM_SETFOCUS top\n"
            "left WM_KILLFOCUS right\n"
            "right WM_SETFOCUS left\n");
}

TEST_F(Windows, FollowTheMouseWhileItIsCaptured) {
  SetWindowProc(right, [](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_LBUTTONDOWN) SetCapture(window);
    if (message == WM_LBUTTONUP) ReleaseCapture();
    return DefWindowProc(window, message, wparam, lparam);
  });
  MessageTrace trace({{left, "left"}, {right, "right"}},
                     {WM_LBUTTONDOWN, WM_MOUSEMOVE, WM_LBUTTONUP, WM_CAPTURECHANGED, WM_LBUTTONDBLCLK});
  inject::PressMouse(ClientToScreen(right, {5, 5}));
  testkit::WaitUntilIdle();
  inject::MoveMouse(ClientToScreen(left, {7, 8}));
  inject::ReleaseMouse(ClientToScreen(left, {7, 8}));
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(),
            "right WM_LBUTTONDOWN 5,5\n"
            "right WM_MOUSEMOVE -103,8\n"
            "right WM_LBUTTONUP -103,8\n"
            "right WM_CAPTURECHANGED 0 0\n");
}

TEST_F(Windows, PressTwiceForADoubleClick) {
  MessageTrace trace({{left, "left"}, {right, "right"}}, {WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK});
  testkit::DoubleClick(right, {5, 5});
  testkit::DoubleClick(left, {5, 5});  // whose class doesn't ask for them
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(),
            "right WM_LBUTTONDOWN 5,5\nright WM_LBUTTONUP 5,5\nright WM_LBUTTONDBLCLK 5,5\nright WM_LBUTTONUP 5,5\n"
            "left WM_LBUTTONDOWN 5,5\nleft WM_LBUTTONUP 5,5\nleft WM_LBUTTONDOWN 5,5\nleft WM_LBUTTONUP 5,5\n");
}

TEST_F(Windows, TellTheParentsOfAPress) {
  MessageTrace trace({{top, "top"}, {right, "right"}},
                     {WM_PARENTNOTIFY, WM_MOUSEACTIVATE, WM_ACTIVATE, WM_SETCURSOR, WM_LBUTTONDOWN});
  const HWND other = Make("Plain", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {600, 100, 700, 200});
  testkit::WaitUntilIdle();
  trace.Take();
  inject::PressMouse(ClientToScreen(right, {5, 6}));
  testkit::WaitUntilIdle();
  const std::string press = std::to_string(MAKELPARAM(HTCLIENT, WM_LBUTTONDOWN)) + "\n";
  EXPECT_EQ(trace.Take(), "top WM_PARENTNOTIFY 513 " + std::to_string(MAKELPARAM(125, 16)) +
                              "\n"
                              "right WM_MOUSEACTIVATE top " +
                              press + "top WM_MOUSEACTIVATE top " + press + "top WM_ACTIVATE 2 " +
                              std::to_string(other) +
                              "\n"
                              "right WM_SETCURSOR right " +
                              press + "top WM_SETCURSOR right " + press + "right WM_LBUTTONDOWN 5,6\n");
  inject::ReleaseMouse(ClientToScreen(right, {5, 6}));
  DestroyWindow(other);
}

TEST_F(Windows, PaintInvalidAreasOnce) {
  std::vector<RECT> painted;
  SetWindowProc(top, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message != WM_PAINT) return DefWindowProc(window, message, wparam, lparam);
    PAINTSTRUCT paint;
    BeginPaint(window, &paint);
    painted.push_back(paint.rcPaint);
    EndPaint(window, paint);
    return LRESULT(0);
  });
  const RECT one{20, 100, 40, 120}, two{50, 130, 60, 150};
  InvalidateRect(top, &one);
  InvalidateRect(top, &two);
  UpdateWindow(top);
  UpdateWindow(top);
  EXPECT_EQ(painted, std::vector<RECT>({{20, 100, 60, 150}}));
}

TEST_F(Windows, SendAcrossThreadsBothWaysAtOnce) {
  const auto answer = [](LRESULT own) {
    return [own](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
      if (message != WM_USER) return DefWindowProc(window, message, wparam, lparam);
      return wparam ? SendMessage(HWND(lparam), WM_USER, 0, 0) + own : own;
    };
  };
  SetWindowProc(top, answer(1));
  std::atomic<HWND> other = 0;
  LRESULT there = 0, here = 0;
  std::thread thread([&] {
    const HWND mine = Make("Plain", WS_POPUP, {0, 0, 10, 10}, 0, 0, answer(10));
    other = mine;
    other.notify_all();
    there = SendMessage(top, WM_USER, 1, mine);
    MSG message;
    while (GetMessage(&message)) DispatchMessage(message);
    DestroyWindow(mine);
  });
  other.wait(0);
  here = SendMessage(other, WM_USER, 1, LPARAM(top));
  while (!there) testkit::WaitUntilIdle();
  PostThreadMessage(GetWindowThreadId(other), WM_QUIT);
  thread.join();
  EXPECT_EQ(here, 11);
  EXPECT_EQ(there, 11);
}

TEST_F(Windows, TypeIntoTheFocus) {
  SetFocus(left);
  MessageTrace trace({{left, "left"}}, {WM_KEYDOWN, WM_CHAR, WM_KEYUP, WM_SYSKEYDOWN, WM_SYSCHAR});
  inject::TypeText("a\xFC");
  inject::PressKey(VK_RETURN, inject::kAlt);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(),
            "left WM_KEYDOWN 65\nleft WM_CHAR 97\nleft WM_KEYUP 65\n"
            "left WM_KEYDOWN 231\nleft WM_CHAR 252\n"
            "left WM_SYSKEYDOWN 18\nleft WM_SYSKEYDOWN 13\nleft WM_SYSCHAR 13\n");
}

}  // namespace
