/*
 * Drives the menus with injected input and checks which messages and commands come out. The
 * fixture opens a frame with the bar File and Edit, records each WM_COMMAND in commands_ and lets
 * a test watch or answer messages through handler_. An open menu runs a loop of its own, so the
 * input for it is usually queued with WhenIdle before the call that opens it. Commands are posted,
 * and a test has to call WaitUntilIdle before it looks for them. The last test turns keys into
 * commands with an accelerator table and opens no menu.
 */
#include "platform/menus/menu.h"

#include <gtest/gtest.h>

#include "platform/controls/controls.h"
#include "platform/menus/accelerators.h"
#include "platform/window/display_driver.h"
#include "platform/window/input_clock.h"
#include "testkit/windows.h"

using namespace testkit;

namespace {

enum { kNew = 100, kOpen, kGrey, kLater, kExit, kCopy, kPaste, kRecent };

// A frame with the menus
//   File: New, Open, (grey), Recent > (Letter, Later), -, Exit
//   Edit: Copy, Paste
class MenuTest : public testing::Test {
 protected:
  MenuTest() {
    RegisterMenus();
    RegisterClass({.name = "MenuFrame"});
    AppendMenu(recent_, MF_STRING, kRecent, "&Letter");
    AppendMenu(recent_, MF_STRING, kLater, "L&ater");
    AppendMenu(file_, MF_STRING, kNew, "&New\tCtrl+N");
    AppendMenu(file_, MF_STRING, kOpen, "&Open");
    AppendMenu(file_, MF_GRAYED, kGrey, "&Grey");
    AppendMenu(file_, MF_STRING, recent_, "&Recent");
    AppendMenu(file_, MF_SEPARATOR);
    AppendMenu(file_, MF_STRING, kExit, "E&xit");
    AppendMenu(edit_, MF_STRING, kCopy, "&Copy");
    AppendMenu(edit_, MF_STRING, kPaste, "&Paste");
    AppendMenu(bar_, MF_STRING, file_, "&File");
    AppendMenu(bar_, MF_STRING, edit_, "&Edit");
    frame_ = CreateWindowEx({.class_name = "MenuFrame",
                             .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE,
                             .x = 100,
                             .y = 100,
                             .cx = 400,
                             .cy = 300,
                             .menu = bar_});
    SetWindowProc(frame_, [this](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
      if (message == WM_COMMAND) commands_.push_back(int(wparam));
      // A handler that returns true answers the message with 0 and keeps it from DefWindowProc.
      // The command has been recorded by then.
      if (handler_ && handler_(message, wparam, lparam)) return 0;
      return DefWindowProc(window, message, wparam, lparam);
    });
    SetActiveWindow(frame_);
    WaitUntilIdle();
  }
  ~MenuTest() override {
    DestroyWindow(frame_);
    DestroyMenu(bar_);
  }

  POINT InBar(int x) const { return ClientToScreen(frame_, {x, -8}); }

  HMENU bar_ = CreateMenu(), file_ = CreatePopupMenu(), edit_ = CreatePopupMenu(), recent_ = CreatePopupMenu();
  HWND frame_ = 0;
  std::vector<int> commands_;
  std::function<bool(UINT, WPARAM, LPARAM)> handler_;
};

TEST_F(MenuTest, FindsItemsByCommandAndByPosition) {
  EXPECT_EQ(GetMenuString(bar_, kLater, MF_BYCOMMAND), "L&ater");  // two levels down
  EXPECT_EQ(GetMenuItemID(file_, 3), unsigned(-1));
  EXPECT_EQ(GetMenuItemID(file_, 4), 0u);
  // For a popup the second byte holds its number of items, here 2.
  EXPECT_EQ(GetMenuState(file_, 3, MF_BYPOSITION), UINT(MF_POPUP | 2 << 8));
  EXPECT_EQ(GetMenuState(bar_, 4711, MF_BYCOMMAND), UINT(-1));
  // Both calls return the state before the change: grey, then not checked. What remains is the
  // check mark alone.
  EXPECT_EQ(EnableMenuItem(bar_, kGrey, MF_ENABLED), int(MF_GRAYED));
  EXPECT_EQ(CheckMenuItem(bar_, kGrey, MF_CHECKED), 0);
  EXPECT_EQ(GetMenuState(bar_, kGrey, MF_BYCOMMAND), UINT(MF_CHECKED));
  EXPECT_TRUE(ModifyMenu(bar_, kOpen, MF_STRING, kOpen, "Open &all"));
  // Without MF_BYPOSITION the new item goes before the command kOpen, which moves Open from 1 to 2
  // and Recent from 3 to 4.
  EXPECT_TRUE(InsertMenu(file_, kOpen, MF_STRING, 7, "First"));
  EXPECT_EQ(GetMenuString(file_, 2, MF_BYPOSITION), "Open &all");

  // Removing an item detaches its popup without destroying it, so the test may destroy it once; a
  // second time fails.
  EXPECT_TRUE(RemoveMenu(file_, 4, MF_BYPOSITION));
  EXPECT_TRUE(IsMenu(recent_));
  EXPECT_TRUE(DestroyMenu(recent_));
  EXPECT_FALSE(DestroyMenu(recent_));
  EXPECT_EQ(GetMenuItemCount(recent_), -1);
  EXPECT_FALSE(AppendMenu(recent_, MF_STRING, 1, "x"));
}

TEST_F(MenuTest, PostsTheCommandSoThatTheMenuMayGoFirst) {
  HMENU popup = CreatePopupMenu();
  AppendMenu(popup, MF_STRING, 31, "One");
  AppendMenu(popup, MF_STRING, 32, "Two");
  const std::string menu = std::to_string(std::uintptr_t(popup));
  MessageTrace trace{{{frame_, "frame"}}, {WM_INITMENUPOPUP, WM_MENUSELECT, WM_COMMAND}};
  WhenIdle([] {
    // This lies 30 pixels below the popup's corner. After the frame of 3, rows of 14 to 27 pixels
    // put it into the second one.
    const POINT second{230, 240};
    inject::MoveMouse(second);
    inject::PressMouse(second);
    inject::ReleaseMouse(second);
  });
  EXPECT_TRUE(TrackPopupMenu(popup, TPM_RIGHTBUTTON, {210, 210}, frame_));
  DestroyMenu(popup);
  // The menu has closed but its command is still in the queue, so a program may destroy the popup
  // right after TrackPopupMenu.
  EXPECT_TRUE(commands_.empty());
  WaitUntilIdle();
  const std::string selected = std::to_string(32u | (MF_HILITE | MF_MOUSESELECT) << 16);
  // Moving, pressing and releasing on one item give a single WM_MENUSELECT, as SelectItem ignores
  // an item that is already selected. 4294901760 is 0xFFFF0000, the sign that the menu has closed.
  EXPECT_EQ(trace.Take(), "frame WM_INITMENUPOPUP " + menu + " 0\n" +  //
                              "frame WM_MENUSELECT " + selected + " " + menu + "\n" +
                              "frame WM_MENUSELECT 4294901760 0\n"
                              "frame WM_COMMAND 32 0\n");
}

TEST_F(MenuTest, FollowsTheKeyboard) {
  struct Case {
    const char* what;
    int first;  // with Alt
    std::vector<int> keys;
    std::vector<int> commands;
  };
  handler_ = [](UINT message, WPARAM character, LPARAM) {
    EXPECT_NE(message, WM_CHAR) << "the window was sent the character " << character;
    return false;
  };
  // In the case with End, the keys go to Exit, up over the separator to Recent, into its submenu
  // with Letter selected, and choose that, whose command is kRecent. With G the grey item is
  // selected but not chosen, so the menu stays, and two Escapes close first the popup and then the
  // bar.
  for (const Case& c : {
           Case{"letters", 'F', {'O'}, {kOpen}},
           {"Enter takes the first item", 'F', {VK_RETURN}, {kNew}},
           {"up from the first goes to the last", 'F', {VK_UP, VK_RETURN}, {kExit}},
           {"the line between is passed over", 'F', {VK_END, VK_UP, VK_RETURN, VK_RETURN}, {kRecent}},
           {"right opens a submenu", 'F', {VK_DOWN, VK_DOWN, VK_DOWN, VK_RIGHT, VK_DOWN, VK_RETURN}, {kLater}},
           {"left leaves it", 'F', {'R', VK_LEFT, VK_DOWN, VK_RETURN}, {kExit}},
           {"right goes on to the next menu", 'F', {VK_RIGHT, 'P'}, {kPaste}},
           {"Escape closes one level", 'F', {VK_ESCAPE, VK_RIGHT, VK_DOWN, VK_RETURN}, {kCopy}},
           {"grey items can't be chosen", 'F', {'G', VK_RETURN, VK_ESCAPE, VK_ESCAPE}, {}},
           {"Alt alone goes to the bar", 0, {'E', 'C'}, {kCopy}},
           {"and leaves it", 0, {VK_MENU}, {}},
       }) {
    SCOPED_TRACE(c.what);
    commands_.clear();
    // One key for each idle moment, so that a key meets the menu as the key before it left it.
    for (int key : c.keys) WhenIdle([=] { inject::PressKey(key); });
    c.first ? inject::PressKey(c.first, inject::kAlt) : inject::PressKey(VK_MENU);
    WaitUntilIdle();
    EXPECT_EQ(commands_, c.commands);
  }
}

TEST_F(MenuTest, FollowsTheMouse) {
  const POINT file = InBar(15), edit = InBar(50), first{file.x + 20, file.y + 25}, outside{450, 380};
  struct Step {
    void (*act)(POINT, inject::Button);
    POINT at;
  };
  const auto move = [](POINT at, inject::Button) { inject::MoveMouse(at); };
  struct Case {
    const char* what;
    std::vector<Step> steps;
    std::vector<int> commands;
  };
  const auto press = inject::PressMouse, release = inject::ReleaseMouse;
  for (const Case& c : {
           // Letting go on the bar item that was just pressed leaves its popup open for the second
           // click. In the last case the second press finds the popup open, and its release closes
           // it.
           Case{"press, drag, let go", {{press, file}, {move, first}, {release, first}}, {kNew}},
           {"click and click",
            {{press, file}, {release, file}, {move, first}, {press, first}, {release, first}},
            {kNew}},
           {"to the next menu",
            {{press, file}, {move, edit}, {move, {edit.x + 20, first.y}}, {release, {edit.x + 20, first.y}}},
            {kCopy}},
           {"let go outside", {{press, file}, {move, outside}, {release, outside}}, {}},
           {"click outside", {{press, file}, {release, file}, {press, outside}, {release, outside}}, {}},
           {"click the bar again", {{press, file}, {release, file}, {press, file}, {release, file}}, {}},
       }) {
    SCOPED_TRACE(c.what);
    commands_.clear();
    for (size_t i = 1; i < c.steps.size(); i++)
      WhenIdle([step = c.steps[i]] { step.act(step.at, inject::Button::kLeft); });
    inject::MoveMouse(c.steps[0].at);
    c.steps[0].act(c.steps[0].at, inject::Button::kLeft);
    WaitUntilIdle();
    EXPECT_EQ(commands_, c.commands);
    EXPECT_EQ(GetCapture(), 0u);
  }
}

TEST_F(MenuTest, FillsPopupsWhenTheyOpen) {
  std::vector<LPARAM> opened;
  handler_ = [&](UINT message, WPARAM wparam, LPARAM lparam) {
    if (message != WM_INITMENUPOPUP) return false;
    opened.push_back(lparam);
    // The popup is emptied and filled while it is opening, so Push must look at the items after
    // this message. F then finds Fresh, the one match, and chooses it at once.
    auto popup = reinterpret_cast<HMENU>(wparam);
    while (GetMenuItemCount(popup)) RemoveMenu(popup, 0, MF_BYPOSITION);
    AppendMenu(popup, MF_STRING, 55, "&Fresh");
    return true;
  };
  WhenIdle([] { inject::PressKey('F'); });
  inject::PressKey('E', inject::kAlt);
  WaitUntilIdle();
  EXPECT_EQ(commands_, std::vector<int>{55});
  // The low word is the position of Edit in the bar, 1, and the high word 0 says that it is no
  // system menu.
  EXPECT_EQ(opened, std::vector<LPARAM>{1});
}

TEST_F(MenuTest, ClosesWhenTheUserGoesElsewhere) {
  // Each way ends the loop through another sign. Destroying the owner comes last because the
  // rounds before it need the frame.
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"another program is active", [&] { SetActiveWindow(0); }},
      {"the mouse was taken away", [&] { SendMessage(GetCapture(), WM_CANCELMODE); }},
      {"the program asks", [] { EndMenu(); }},
      {"the owner is gone", [&] { DestroyWindow(frame_); }},
  };
  for (const auto& [what, leave] : ways) {
    SCOPED_TRACE(what);
    SetActiveWindow(frame_);
    WhenIdle(leave);
    EXPECT_TRUE(TrackPopupMenu(file_, 0, {200, 200}, frame_));
    EXPECT_EQ(GetCapture(), 0u);
  }
  EXPECT_TRUE(commands_.empty());
}

// The program has stood still while the user chose from a menu and went on to a tool.
TEST_F(MenuTest, GetsAllKeysThatWereMeantForIt) {
  const HWND tool =
      CreateWindowEx({.class_name = "MenuFrame", .style = WS_POPUP | WS_VISIBLE, .cx = 50, .cy = 50, .parent = frame_});
  SetActiveWindow(frame_);
  WaitUntilIdle();
  MessageTrace typed{{{frame_, "frame"}, {tool, "tool"}}, {WM_CHAR}};
  std::vector<input::Key> keys;
  // During WM_INITMENU the menu has not read any input yet. The keys for it, the change of window
  // and the key for the tool are queued here in the order in which the user made them.
  handler_ = [&](UINT message, WPARAM, LPARAM) {
    if (message != WM_INITMENU) return false;
    for (const input::Key& key : keys) input::KeyEvent(frame_, key);
    input::AltUsed();
    input::Activated(tool, true, true);
    input::KeyEvent(tool, {'X', "x"});
    return true;
  };
  const input::Key file{'F', "f"}, open{'O', "o"};
  for (const bool with_alt : {true, false}) {
    // Alt+F opens File at once, so O is enough; F10 just lights the bar, and F has to open the
    // menu first.
    keys = with_alt ? std::vector{open} : std::vector{file, open};
    SetActiveWindow(frame_);
    with_alt ? inject::PressKey('F', inject::kAlt) : inject::PressKey(VK_F10);
    WaitUntilIdle();
    EXPECT_EQ(std::exchange(commands_, {}), std::vector<int>{kOpen}) << with_alt;
    EXPECT_EQ(typed.Take(), "tool WM_CHAR 120\n") << with_alt;
    EXPECT_EQ(GetActiveWindow(), tool);
  }
  DestroyWindow(tool);
}

// With sticky keys, Alt comes up before the wheel that it is meant for.
TEST_F(MenuTest, PutsTheBarOutWhenAltWasMeantForTheMouse) {
  bool has_opened = false;
  handler_ = [&](UINT message, WPARAM, LPARAM) {
    if (message != WM_INITMENUPOPUP) return false;
    EndMenu();
    return has_opened = true;
  };
  WhenIdle([] {
    // The wheel makes the menu let go of the bar, so the F after it is no longer a letter for the
    // menu.
    inject::TurnWheel({200, 250}, 1);
    inject::PressKey('F');
  });
  inject::PressKey(VK_MENU);
  WaitUntilIdle();
  EXPECT_FALSE(has_opened);
}

TEST_F(MenuTest, LetsTheOwnerDraw) {
  HMENU popup = CreatePopupMenu();
  AppendMenu(popup, MF_OWNERDRAW, 61);
  AppendMenu(popup, MF_OWNERDRAW | MF_GRAYED, 62);
  int measured = 0;
  std::map<int, std::pair<SIZE, UINT>> drawn;
  handler_ = [&](UINT message, WPARAM, LPARAM lparam) {
    if (message == WM_MEASUREITEM) {
      auto& item = *reinterpret_cast<MEASUREITEMSTRUCT*>(lparam);
      item.itemWidth = 80;
      item.itemHeight = 30;
      measured++;
    } else if (message == WM_DRAWITEM) {
      auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(lparam);
      EXPECT_EQ(item.CtlType, ODT_MENU);
      drawn[item.itemID] = {{Width(item.rcItem), Height(item.rcItem)}, item.itemState};
    }
    return false;
  };
  // The second round finds the sizes kept in the items, so the count stays at 2 instead of 4.
  for (int i = 0; i < 2; i++) {
    WhenIdle([] { inject::PressKey(VK_DOWN); });
    WhenIdle([] { EndMenu(); });
    TrackPopupMenu(popup, 0, {200, 200}, frame_);
  }
  EXPECT_EQ(measured, 2);  // each item once
  EXPECT_GE(drawn[61].first.cx, 80);
  EXPECT_EQ(drawn[61].first.cy, 30);
  // Drawn first without a selection, the item is drawn again after Down, and the map keeps the
  // last state.
  EXPECT_EQ(drawn[61].second, ODS_SELECTED);
  EXPECT_EQ(drawn[62].second, ODS_GRAYED);
  DestroyMenu(popup);
}

TEST_F(MenuTest, StaysOnTheScreen) {
  HMENU popup = CreatePopupMenu();
  for (int i = 0; i < 200; i++) AppendMenu(popup, MF_STRING, unsigned(i + 1), "Item " + std::to_string(i));
  const RECT screen{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
  for (POINT at : {POINT{0, 0}, POINT{screen.right - 1, screen.bottom - 1}}) {
    WhenIdle([&] {
      // The popup itself has the capture, so this is its window; a place that equals its part on
      // the screen lies wholly inside.
      const RECT place = GetWindowRect(GetCapture());
      EXPECT_EQ(IntersectRect(place, screen), place);
      EndMenu();
    });
    TrackPopupMenu(popup, 0, at, frame_);
  }
  DestroyMenu(popup);
}

TEST_F(MenuTest, HasASystemMenuForEachWindow) {
  HMENU menu = GetSystemMenu(frame_);
  EXPECT_EQ(GetSystemMenu(frame_), menu);
  AppendMenu(menu, MF_STRING, 0x10, "About");
  MessageTrace trace{{{frame_, "frame"}}, {WM_SYSCOMMAND}};
  WhenIdle([] { inject::PressKey('X'); });
  // Opens the system menu as Alt+Space does, and X chooses SC_MAXIMIZE.
  SendMessage(frame_, WM_SYSCOMMAND, SC_KEYMENU, ' ');
  trace.Take();
  // Refreshed when the menu opened, while the frame was not yet zoomed; the command to zoom is
  // still waiting in the queue.
  EXPECT_EQ(GetMenuState(menu, SC_RESTORE, MF_BYCOMMAND), UINT(MF_GRAYED));
  WaitUntilIdle();
  EXPECT_TRUE(IsZoomed(frame_));
  GetSystemMenu(frame_, true);
  EXPECT_EQ(GetMenuState(menu, 0x10, MF_BYCOMMAND), UINT(-1));
}

// The first press opens the child's system menu; the second one is not lost to it.
TEST_F(MenuTest, LetsADoubleClickThrough) {
  const HWND child = CreateWindowEx({.class_name = "MenuFrame",
                                     .style = WS_CHILD | WS_VISIBLE | WS_CAPTION | WS_SYSMENU,
                                     .x = 20,
                                     .y = 200,
                                     .cx = 200,
                                     .cy = 100,
                                     .parent = frame_});
  SendMessage(child, WM_SETICON, 0, LPARAM(LoadIcon(32512)));
  const RECT place = GetWindowRect(child);
  const POINT icon{place.left + 12, place.top + 12};
  const auto click = [&] {
    inject::PressMouse(icon);
    inject::ReleaseMouse(icon);
  };
  const input::OneMoment moment;
  // The second press falls outside the popup and ends the menu. The session puts it back for the
  // child, where it makes a double click on the icon and closes the window.
  WhenIdle(click);  // with the menu open
  click();
  WaitUntilIdle();
  EXPECT_FALSE(IsWindow(child));
}

TEST_F(MenuTest, ShowsAZoomedChildsMenuAndButtons) {
  HWND child = CreateWindowEx({.class_name = "MenuFrame", .style = WS_CHILD | WS_VISIBLE, .parent = frame_});
  SetMenuBarChild(frame_, child);
  std::vector<LPARAM> opened;
  handler_ = [&](UINT message, WPARAM, LPARAM lparam) {
    if (message == WM_INITMENUPOPUP) opened.push_back(lparam);
    return false;
  };
  WhenIdle([] { inject::PressKey(VK_RIGHT); });
  WhenIdle([] { EndMenu(); });
  const POINT icon = InBar(8);
  inject::PressMouse(icon);
  inject::ReleaseMouse(icon);
  WaitUntilIdle();
  WhenIdle([] { EndMenu(); });
  SendMessage(frame_, WM_SYSCOMMAND, SC_KEYMENU, '-');
  WaitUntilIdle();
  // The icon takes position 0 in the bar and moves File to 1. So the click opens the child's
  // system menu, Right opens File, and '-' opens the system menu again; a high word of 1 marks a
  // system menu.
  EXPECT_EQ(opened, (std::vector<LPARAM>{MAKELPARAM(0, 1), 1, MAKELPARAM(0, 1)}));

  MessageTrace trace{{{child, "child"}}, {WM_SYSCOMMAND}};
  const POINT close = InBar(GetClientRect(frame_).right - 10);
  inject::PressMouse(close);
  inject::ReleaseMouse(close);
  WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "child WM_SYSCOMMAND " + std::to_string(SC_CLOSE) + " 0\n");
  EXPECT_FALSE(IsWindow(child));
}

const Accelerators kKeys{
    1006,
    {{"Ctrl+N", kNew}, {"Shift+F8", kExit}, {"char +", kCopy}, {"Ctrl+G", kGrey}, {"Alt+Backspace", kPaste}},
};

TEST_F(MenuTest, TurnsKeysIntoCommands) {
  struct Case {
    int key;
    unsigned with;
    std::vector<unsigned> commands;
  };
  EXPECT_EQ(Accelerators::Find(1006), &kKeys);
  // Modifiers must match exactly, so Ctrl+Shift+N finds nothing. Ctrl+G gives kGrey although that
  // item is grey, as the lookup doesn't heed the state of the item.
  for (const Case& c : {Case{'N', MK_CONTROL, {kNew}},
                        {'N', 0, {}},
                        {'N', MK_CONTROL | MK_SHIFT, {}},
                        {VK_F8, MK_SHIFT, {kExit}},
                        {VK_BACK, inject::kAlt, {kPaste}},
                        {'G', MK_CONTROL, {kGrey}}}) {
    SCOPED_TRACE(c.key);
    std::vector<unsigned> commands;
    inject::PressKey(c.key, c.with);
    for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
      if (const unsigned command = kKeys.CommandOf(message)) commands.push_back(command);
    EXPECT_EQ(commands, c.commands);
  }
  EXPECT_EQ(kKeys.CommandOf({.message = WM_CHAR, .wParam = '+'}), unsigned{kCopy});
}

}  // namespace
