/*
 * Builds the menu bars as a user would see them and compares them as text. Open makes a bar, fills
 * its popups and turns each into one line through Describe, which the tests then search for
 * expected items, empty popups and stray separators. Other tests check the hiding of keys and the
 * creation of the button bar.
 */
#include "mailapp/shell/menus/menus.h"

#include <gtest/gtest.h>

#include <map>

#include "mailapp/commands.h"
#include "mailapp/shell/menus/button_bars.h"
#include "mailapp/shell/menus/key_tables.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/bars/button_bar.h"

namespace mailapp {
namespace {

// Gives the items separated by "; ", with "-" for a separator and the items of a popup in brackets
// behind its caption. Mnemonics stay in; the key behind the tab is cut off.
std::string Describe(HMENU menu) {
  std::string text;
  for (int i = 0; i < GetMenuItemCount(menu); i++) {
    if (i) text += "; ";
    const std::string item = GetMenuString(menu, unsigned(i), MF_BYPOSITION);
    text += item.empty() ? "-" : item.substr(0, item.find('\t'));
    if (HMENU popup = GetSubMenu(menu, i)) text += " (" + Describe(popup) + ")";
  }
  return text;
}

// The popups as the user opens them.
std::map<std::string, std::string> Open(unsigned id) {
  std::map<std::string, std::string> popups;
  const auto menu = uikit::BuildMenuFromStrings(MenuBars(), id);
  // An unknown number gives no menu and so an empty map.
  for (int i = 0; menu && i < GetMenuItemCount(menu->bar); i++) {
    HMENU popup = GetSubMenu(menu->bar, i);
    // Must come before Describe, which reads only what is in the popup at that moment.
    uikit::RestorePopupItem(MenuBars(), popup, unsigned(i));
    popups[GetMenuString(menu->bar, unsigned(i), MF_BYPOSITION)] = Describe(popup);
  }
  // This also destroys the popups, as they are attached to the bar.
  if (menu) DestroyMenu(menu->bar);
  return popups;
}

TEST(Menus, SuitTheirWindows) {
  auto main_window = Open(kMainWindow), reader = Open(kMailReaderWindow), writer = Open(kMailWriterWindow);
  EXPECT_EQ(main_window["&Options"],
            "&Font...; &Colour...; -; M&ouse...; -; Do not display &images by default; &Spelling...");
  EXPECT_EQ(reader["&Edit"], "Cu&t; &Copy; &Paste; Se&lect All; &Delete; -; &Find; -; ROT-1&3; E&xtract URL...");
  EXPECT_EQ(reader["&Classify"], "Mark as &Read; Mark as &Unread");
  EXPECT_EQ(writer["&Message"], "&Post message; &Abandon message");
  // One command, kAddressBook, has a different caption in each of these two windows.
  EXPECT_NE(writer["&File"].find("; Look up &address; &Start"), std::string::npos);
  EXPECT_NE(reader["&File"].find("; &Address book; &Start"), std::string::npos);
}

TEST(Menus, HaveNoEmptyPopupsOrStraySeparators) {
  for (const auto& bar : MenuBars())
    for (const auto& [title, items] : Open(bar.id)) {
      EXPECT_FALSE(items.empty()) << bar.id << title;
      // With "; " at both ends, a separator at the start, as in "-; A", can be found as "; -;"
      // just like one in the middle.
      const std::string padded = "; " + items + "; ";
      EXPECT_FALSE(padded.starts_with("; -;") || padded.ends_with("; -; ")) << bar.id << title;
      EXPECT_EQ(padded.find("; -; -;"), std::string::npos) << bar.id << title;
    }
}

TEST(Menus, ShowOnlyKeysThatWorkInTheirWindow) {
  const HMENU popup = CreatePopupMenu();
  AppendMenu(popup, MF_STRING, command::kInsertFile, "Insert\tCtrl+I");
  AppendMenu(popup, MF_STRING, command::kNextItem, "Next\tCtrl++");
  AppendMenu(popup, MF_STRING | MF_CHECKED, command::kMoveToInTray, "Move\tCtrl+I");
  HideKeysOfOtherWindows(popup, kNewsWriterWindow);
  EXPECT_EQ(GetMenuString(popup, 0, MF_BYPOSITION), "Insert\tCtrl+I");
  EXPECT_EQ(GetMenuString(popup, 1, MF_BYPOSITION), "Next\tCtrl++");
  EXPECT_EQ(GetMenuString(popup, 2, MF_BYPOSITION), "Move");
  // Shows that cutting the key off a caption leaves the check mark in place.
  EXPECT_TRUE(GetMenuState(popup, 2, MF_BYPOSITION) & MF_CHECKED);
  DestroyMenu(popup);
}

TEST(ButtonBars, AreThereForEachKindOfWindow) {
  auto* frame = new CFrameWnd;
  ASSERT_TRUE(frame->Create({.name = "Larkmoor", .style = WS_OVERLAPPEDWINDOW, .cx = 700, .cy = 200}));
  uikit::ButtonBar buttons;
  EXPECT_TRUE(buttons.Create(*frame, ButtonRows()));
  frame->DestroyWindow();
}

}  // namespace
}  // namespace mailapp
