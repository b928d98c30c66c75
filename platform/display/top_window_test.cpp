#include "platform/display/top_window.h"

#include <gtest/gtest.h>

#include <QCoreApplication>

#include "platform/display/display.h"
#include "platform/display/qt_display.h"
#include "testkit/windows.h"

namespace {

// Otherwise some desktops would bring the owner back with it.
TEST(TopWindow, HasNoOwnerWhileThatIsMinimizedAndItIsOnlyToBeSeen) {
  RegisterClass({.name = "Plain"});
  const HWND main = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  const HWND note = CreateWindowEx({.class_name = "Plain", .style = WS_POPUP | WS_CAPTION, .parent = main});
  const auto has_owner = [&] {
    bool found = false;
    OnDisplayAndWait([&] { found = QtDisplay::Get()->Find(note)->transientParent(); });
    return found;
  };
  const auto has_owner_when_shown = [&](int command) {
    ShowWindow(note, command);
    const bool found = has_owner();
    ShowWindow(note, SW_HIDE);
    return found;
  };
  EXPECT_TRUE(has_owner_when_shown(SW_SHOWNA));
  ShowWindow(main, SW_MINIMIZE);
  EXPECT_FALSE(has_owner_when_shown(SW_SHOWNA));
  EXPECT_TRUE(has_owner_when_shown(SW_SHOW));
  ShowWindow(main, SW_RESTORE);
  EXPECT_TRUE(has_owner_when_shown(SW_SHOWNA));

  ShowWindow(note, SW_SHOW);
  ShowWindow(main, SW_MINIMIZE);
  EXPECT_TRUE(has_owner());
  const auto state = [&] { return QtDisplay::Get()->Find(note)->windowStates(); };
  OnDisplayAndWait([&] { QtDisplay::Get()->Find(note)->setWindowStates(Qt::WindowMinimized); });  // as some desktops do
  ShowWindow(note, SW_SHOWNA);
  EXPECT_FALSE(has_owner()) << "It was open before, and the desktop has hidden it with its owner.";
  OnDisplayAndWait([&] { EXPECT_EQ(state(), Qt::WindowNoState); });
  DestroyWindow(main);
}

TEST(TopWindow, StaysAnIconWhenTheProgramMovesIt) {
  RegisterClass({.name = "Plain"});
  const HWND window = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  ShowWindow(window, SW_MINIMIZE);
  const RECT place{50, 60, 250, 160};
  MoveWindow(window, place);
  OnDisplayAndWait([&] {
    TopWindow& shown = *QtDisplay::Get()->Find(window);
    EXPECT_EQ(shown.windowStates(), Qt::WindowMinimized);
    shown.setWindowStates(Qt::WindowNoState);  // The user brings it back.
    QCoreApplication::processEvents();
    EXPECT_EQ(shown.geometry(), QRect(50, 60, 200, 100));

    shown.setWindowStates(Qt::WindowMinimized);
    shown.PlaceAt(place);
    shown.setWindowStates(Qt::WindowNoState);
    shown.PlaceAt({150, 160, 250, 260});  // before the desktop reports that it is back
    QCoreApplication::processEvents();
    EXPECT_EQ(shown.geometry(), QRect(150, 160, 100, 100));
  });
  DestroyWindow(window);
}

}  // namespace
