#include "platform/display/top_window.h"

#include <gtest/gtest.h>

#include "platform/display/display.h"
#include "platform/display/qt_display.h"
#include "testkit/windows.h"

namespace {

// Otherwise some desktops would bring the owner back with it.
TEST(TopWindow, HasNoOwnerWhileThatIsMinimizedAndItIsOnlyToBeSeen) {
  RegisterClass({.name = "Plain"});
  const HWND main = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  const HWND note = CreateWindowEx({.class_name = "Plain", .style = WS_POPUP | WS_CAPTION, .parent = main});
  const auto has_owner_when_shown = [&](int command) {
    bool has_owner = false;
    ShowWindow(note, command);
    OnDisplayAndWait([&] { has_owner = QtDisplay::Get()->Find(note)->transientParent(); });
    ShowWindow(note, SW_HIDE);
    return has_owner;
  };
  EXPECT_TRUE(has_owner_when_shown(SW_SHOWNA));
  ShowWindow(main, SW_MINIMIZE);
  EXPECT_FALSE(has_owner_when_shown(SW_SHOWNA));
  EXPECT_TRUE(has_owner_when_shown(SW_SHOW));
  ShowWindow(main, SW_RESTORE);
  EXPECT_TRUE(has_owner_when_shown(SW_SHOWNA));
  DestroyWindow(main);
}

}  // namespace
