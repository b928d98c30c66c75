// A main window with two children, for the tests of this folder.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "platform/base/clock.h"
#include "testkit/windows.h"

inline HWND Make(const std::string& kind, DWORD style, const RECT& place, HWND parent = 0, unsigned id = 0,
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

// What happens from now on is later than what has happened.
inline void WaitForTheNextTick() {
  const DWORD now = GetTickCount();
  while (GetTickCount() == now) Sleep(1);
}

class Windows : public testing::Test {
 protected:
  void SetUp() override {
    WaitForTheNextTick();  // The last test's moves between windows are older.
    top = Make("Plain", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN | WS_VISIBLE, {100, 100, 500, 400});
    left = Make("Plain", WS_CHILD | WS_VISIBLE, {10, 10, 110, 60}, top, 1);
    right = Make("Clicks", WS_CHILD | WS_VISIBLE, {120, 10, 220, 60}, top, 2);
    testkit::WaitUntilIdle();
  }
  void TearDown() override {
    for (HWND window : {top, left, right}) SetWindowProc(window, DefWindowProc);  // the test's own refer to its locals
    DestroyWindow(top);
    testkit::WaitUntilIdle();
  }
  HWND top = 0, left = 0, right = 0;
};
