/*
 * Drives real control windows with injected mouse and key input and with messages, then compares
 * the notifications their parent received and the state read back from them. Each test makes its
 * own host window, adds controls to it and takes the collected notes as pairs of control id and
 * code. Injected input has to be handled before state is queried, which is why WaitUntilIdle
 * stands between the two. Where a test must look into or answer a message, it sets the host's
 * on_message, whose empty result leaves the message to its usual course.
 */
#include <gtest/gtest.h>

#include "platform/base/clock.h"
#include "platform/controls/testing/controls_test_host.h"
#include "platform/window/display_driver.h"
#include "platform/window/mouse_leave.h"

namespace {

using Notes = ControlHost::Notes;

LPARAM Text(const char* text) { return reinterpret_cast<LPARAM>(text); }
// Asks for the length first, so that the control can write straight into the string. The index
// must exist: LB_ERR turned into a size would be more than a string can hold.
std::string ItemText(HWND list, int index) {
  std::string text(size_t(SendMessage(list, LB_GETTEXTLEN, WPARAM(index))), 0);
  SendMessage(list, LB_GETTEXT, WPARAM(index), LPARAM(text.data()));
  return text;
}
// In client coordinates, whose origin is the window's own corner, so callers convert it before
// injecting raw mouse input.
POINT Middle(HWND window) {
  RECT r = GetClientRect(window);
  return {r.right / 2, r.bottom / 2};
}

// ---- Buttons

TEST(Button, IsPressedOnlyWhenReleasedInside) {
  ControlHost host;
  HWND button = host.Add("Button", "&Send", BS_PUSHBUTTON, {10, 10, 100, 35});
  testkit::Click(button, Middle(button));
  EXPECT_EQ(host.Take(), (Notes{{1, BN_CLICKED}}));

  // Press and release are injected apart here, so that the state between them can be seen.
  inject::PressMouse(ClientToScreen(button, Middle(button)));
  testkit::WaitUntilIdle();
  EXPECT_TRUE(SendMessage(button, BM_GETSTATE) & BST_PUSHED);
  // The capture is what brings the following moves to the button although they lie outside it.
  EXPECT_EQ(GetCapture(), button);
  // The button is 90 pixels wide, so x = 200 is well outside.
  inject::MoveMouse(ClientToScreen(button, {200, 10}));
  testkit::WaitUntilIdle();
  EXPECT_FALSE(SendMessage(button, BM_GETSTATE) & BST_PUSHED);
  inject::ReleaseMouse(ClientToScreen(button, {200, 10}));
  EXPECT_EQ(host.Take(), Notes{});
  EXPECT_EQ(GetCapture(), 0u);

  // Nothing here sets the focus; the space key reaches the button because the mouse press gave it
  // the focus.
  PressKeys({{VK_SPACE, 0}});
  EXPECT_EQ(host.Take(), (Notes{{1, BN_CLICKED}}));
  EnableWindow(button, false);
  testkit::Click(button, Middle(button));
  EXPECT_EQ(host.Take(), Notes{});
}

// The mouse may go to another program's window that lies over the button, so its place doesn't tell.
TEST(Button, ItsTipGoesWhenTheMouseLeavesTheWindow) {
  ControlHost host;
  HWND button = host.Add("Button", "&Send", BS_PUSHBUTTON, {10, 10, 100, 35});
  SetToolTip(button, "Sends the message");
  const POINT middle = ClientToScreen(button, Middle(button));
  inject::MoveMouse(middle);
  // The point lies 25 pixels below the middle of a button 25 pixels high, thus beyond its lower
  // edge, where the tip is found by its window class.
  auto is_tip_open = [&] {
    testkit::WaitUntilIdle();
    const POINT below{middle.x + 5, middle.y + 25};
    return GetClassName(WindowFromPoint(below)) == "tooltips_class32";
  };
  while (!is_tip_open()) Sleep(10);
  // The pointer hasn't moved and is still over the button; the leave event alone must close the
  // tip.
  input::MouseLeft(host.window);
  EXPECT_FALSE(is_tip_open());
}

TEST(Button, AGroupWithinAGroupHasItsFrame) {
  ControlHost host;
  host.Add("Button", "Outer", BS_GROUPBOX, {0, 0, 150, 100});
  HWND inner = host.Add("Button", "Inner", BS_GROUPBOX, {10, 20, 140, 90});
  testkit::WaitUntilIdle();
  HDC dc = GetDC(inner);
  // The left edge, halfway down and away from the caption. The outer box covers this place too, so
  // its painting must not wipe out the inner frame.
  EXPECT_EQ(GetPixel(dc, 0, 40), GetSysColor(COLOR_BTNSHADOW));
  ReleaseDC(inner, dc);
}

TEST(Button, OwnerDrawnTakesTwoQuickClicksAndTellsItsState) {
  ControlHost host;
  std::vector<UINT> states;
  host.on_message = [&](UINT message, WPARAM, LPARAM lparam) -> std::optional<LRESULT> {
    // Each drawing request adds one state, so the vector is the history of how the button looked.
    if (message == WM_DRAWITEM) states.push_back(reinterpret_cast<const DRAWITEMSTRUCT*>(lparam)->itemState);
    return {};
  };
  HWND button = host.Add("Button", "", BS_OWNERDRAW, {10, 10, 100, 35});
  EXPECT_EQ(states.back(), 0u);
  testkit::DoubleClick(button, Middle(button));
  // The class is registered without CS_DBLCLKS, so the second press arrives as an ordinary one and
  // clicks again.
  EXPECT_EQ(host.Take(), (Notes{{1, BN_CLICKED}, {1, BN_CLICKED}}));
  // Compares the whole state, so this counts drawings that are pressed and focused and nothing
  // else: one for each press.
  EXPECT_EQ(std::count(states.begin(), states.end(), ODS_SELECTED | ODS_FOCUS), 2);
  EXPECT_EQ(states.back(), ODS_FOCUS);
  // The focus goes away first; otherwise the last state could hold ODS_FOCUS beside ODS_DISABLED.
  SetFocus(host.window);
  EnableWindow(button, false);
  testkit::WaitUntilIdle();
  EXPECT_EQ(states.back(), ODS_DISABLED);
}

TEST(Button, ChecksAndGroups) {
  ControlHost host;
  HWND check = host.Add("Button", "Three", BS_AUTO3STATE, {10, 10, 100, 30});
  // From unchecked, the clicks lead to checked, indeterminate and back to unchecked.
  for (int expected : {1, 2, 0}) {
    testkit::Click(check, {5, 10});
    testkit::WaitUntilIdle();
    EXPECT_EQ(SendMessage(check, BM_GETCHECK), expected);
  }
  // Buttons 0 and 2 carry WS_GROUP and so begin the groups {0, 1} and {2, 3}.
  HWND radios[4];
  for (int i = 0; i < 4; ++i)  // two groups of two
    radios[i] = host.Add("Button", "R", BS_AUTORADIOBUTTON | (i % 2 ? 0 : WS_GROUP | WS_TABSTOP),
                         {10, 40 + 20 * i, 100, 58 + 20 * i}, unsigned(10 + i));
  // Checks a button of the second group, which the clicks in the first must leave alone. Button 1
  // then takes the check from button 0, which gives "0110".
  SendMessage(radios[2], BM_SETCHECK, 1);
  testkit::Click(radios[0], {5, 8});
  testkit::Click(radios[1], {5, 8});
  testkit::WaitUntilIdle();
  std::string checks;
  for (HWND radio : radios) checks += SendMessage(radio, BM_GETCHECK) ? '1' : '0';
  EXPECT_EQ(checks, "0110");
  // The tab stop moves with the check: button 1 was made without it and button 0 with it.
  EXPECT_TRUE(GetWindowStyle(radios[1]) & WS_TABSTOP);
  EXPECT_FALSE(GetWindowStyle(radios[0]) & WS_TABSTOP);
}

// ---- List box

TEST(ListBox, FindsInsertsAndSorts) {
  ControlHost host;
  HWND list = host.Add("ListBox", "", LBS_NOTIFY | LBS_SORT, {10, 10, 150, 100});
  for (const char* text : {"pear", "Apple", "\xC4pfel", "banana"}) SendMessage(list, LB_ADDSTRING, 0, Text(text));
  // Index -1 appends even in a sorted list, so "aa" ends up behind entries that it would sort
  // before.
  EXPECT_EQ(SendMessage(list, LB_INSERTSTRING, WPARAM(-1), Text("aa")), 4) << "appended unsorted";
  std::string all;
  for (int i = 0; i < 5; ++i) all += ItemText(list, i) + " ";
  EXPECT_EQ(all, "Apple banana pear \xC4pfel aa ");
  // The search begins after entry 3, looks at 4 and goes on from 0.
  EXPECT_EQ(SendMessage(list, LB_FINDSTRINGEXACT, 3, Text("APPLE")), 0) << "wraps round";
  // Case is ignored beyond ASCII too: \xE4 and \xC4 are the small and capital forms of one letter.
  EXPECT_EQ(SendMessage(list, LB_FINDSTRINGEXACT, WPARAM(-1), Text("\xE4PFEL")), 3);
  // The exact search needs the whole text, while LB_FINDSTRING below is content with a beginning.
  EXPECT_EQ(SendMessage(list, LB_FINDSTRINGEXACT, WPARAM(-1), Text("app")), LB_ERR);
  EXPECT_EQ(SendMessage(list, LB_FINDSTRING, WPARAM(-1), Text("app")), 0);

  SetFocus(list);
  Type("pe");
  EXPECT_EQ(SendMessage(list, LB_GETCURSEL), 2);
  // Removes "Apple", so the selected "pear" moves from 2 to 1 and the selection's index must
  // follow.
  SendMessage(list, LB_DELETESTRING, 0);
  EXPECT_EQ(SendMessage(list, LB_GETCURSEL), 1) << "the same entry";
  // With the selected entry itself gone, no neighbour takes its place.
  SendMessage(list, LB_DELETESTRING, 1);
  EXPECT_EQ(SendMessage(list, LB_GETCURSEL), LB_ERR);
}

TEST(ListBox, SelectsMany) {
  ControlHost host;
  HWND list = host.Add("ListBox", "", LBS_NOTIFY | LBS_EXTENDEDSEL | WS_VSCROLL, {10, 10, 150, 110});
  for (int i = 0; i < 20; ++i) SendMessage(list, LB_ADDSTRING, 0, Text("entry"));
  testkit::WaitUntilIdle();
  auto selected = [&] {
    int items[20];
    std::string out;
    // The result is the number of indices written, so the rest of the array stays unread.
    auto count = SendMessage(list, LB_GETSELITEMS, 20, LPARAM(items));
    for (int i = 0; i < count; ++i) out += std::to_string(items[i]) + " ";
    return out;
  };
  // Both ends belong to the range.
  SendMessage(list, LB_SELITEMRANGEEX, 3, 6);
  EXPECT_EQ(selected(), "3 4 5 6 ");
  SendMessage(list, LB_SELITEMRANGEEX, 5, 4);
  EXPECT_EQ(selected(), "3 6 ") << "from high to low deselects";

  // A list keeps the way of selecting that it was made with.
  SetWindowStyle(list, GetWindowStyle(list) & ~LBS_EXTENDEDSEL);
  int height = int(SendMessage(list, LB_GETITEMHEIGHT));
  // A plain click replaces the earlier selection of 3 and 6 and sets the anchor at 0, from which
  // Shift then extends.
  testkit::Click(list, {20, height / 2});
  PressKeys({{VK_DOWN, MK_SHIFT}, {VK_DOWN, MK_SHIFT}});
  EXPECT_EQ(selected(), "0 1 2 ");
  // With Ctrl, End moves the caret but selects nothing; Ctrl+Space then adds the entry under the
  // caret to the others.
  PressKeys({{VK_END, MK_CONTROL}, {VK_SPACE, MK_CONTROL}});
  EXPECT_EQ(selected(), "0 1 2 19 ");
  EXPECT_GT(SendMessage(list, LB_GETTOPINDEX), 0);
  host.notes.clear();
  RECT last;
  // Must be asked after the scrolling above, since the rectangle depends on which entry is at the
  // top.
  SendMessage(list, LB_GETITEMRECT, 19, LPARAM(&last));
  testkit::DoubleClick(list, {20, last.top + 3});
  // The first click drops 0, 1 and 2 and reports the change; the second adds only the double
  // click.
  EXPECT_EQ(host.Take(), (Notes{{1, LBN_SELCHANGE}, {1, LBN_DBLCLK}}));
  EXPECT_EQ(selected(), "19 ");
}

// ---- Combo box

struct ComboHost : ControlHost {
  // Sets up four entries with the focus on the combo box. The notes are cleared last, so a test
  // sees nothing of what the preparation reported.
  ComboHost(DWORD style) {
    combo = Add("ComboBox", "", style | WS_VSCROLL, {10, 10, 160, 120});
    for (const char* text : {"one", "two", "three", "four"}) SendMessage(combo, CB_ADDSTRING, 0, Text(text));
    SetFocus(combo);
    testkit::WaitUntilIdle();
    notes.clear();
  }
  bool Dropped() const { return SendMessage(combo, CB_GETDROPPEDSTATE); }
  // In screen coordinates, so its points go to the inject functions without conversion.
  RECT DropRect() const {
    RECT rect;
    SendMessage(combo, CB_GETDROPPEDCONTROLRECT, 0, LPARAM(&rect));
    return rect;
  }
  HWND combo = 0;
};

TEST(ComboBox, KeysWorkTheListOpenAndClosed) {
  ComboHost host(CBS_DROPDOWNLIST);
  // Nothing is selected at first, so the first key chooses "one" and the second "two", with the
  // list closed.
  PressKeys({{VK_DOWN, 0}, {VK_DOWN, 0}});
  EXPECT_EQ(GetWindowText(host.combo), "two");
  host.notes.clear();

  PressKeys({{VK_DOWN, inject::kAlt}});
  EXPECT_TRUE(host.Dropped());
  // Down moves to "three" in the open list, and Escape brings back "two". The parent hears of a
  // cancel and not of a changed selection.
  PressKeys({{VK_DOWN, 0}, {VK_ESCAPE, 0}});
  EXPECT_EQ(GetWindowText(host.combo), "two");
  EXPECT_EQ(host.Take(), (Notes{{1, CBN_DROPDOWN}, {1, CBN_SELENDCANCEL}, {1, CBN_CLOSEUP}}));

  PressKeys({{VK_F4, 0}, {VK_DOWN, 0}, {VK_RETURN, 0}});
  EXPECT_EQ(GetWindowText(host.combo), "three");
  // A choice from the open list is reported by CBN_SELCHANGE once the list has closed, not while
  // the keys move through it.
  EXPECT_EQ(host.Take(), (Notes{{1, CBN_DROPDOWN}, {1, CBN_SELENDOK}, {1, CBN_CLOSEUP}, {1, CBN_SELCHANGE}}));
  Type("f");
  EXPECT_EQ(GetWindowText(host.combo), "four");
}

TEST(ComboBox, MouseChoosesAndAClickElsewhereCloses) {
  ComboHost host(CBS_DROPDOWNLIST);
  testkit::Click(host.combo, {20, 10});
  testkit::WaitUntilIdle();
  ASSERT_TRUE(host.Dropped());
  RECT list = host.DropRect();
  EXPECT_EQ(Width(list), 150);
  EXPECT_EQ(list.top, GetWindowRect(host.combo).bottom);
  // Four entries share the height, so the second spans 2/8 to 4/8 and its middle is at 3/8.
  POINT second{list.left + 20, list.top + Height(list) * 3 / 8};
  inject::PressMouse(second);
  inject::ReleaseMouse(second);
  testkit::WaitUntilIdle();
  EXPECT_FALSE(host.Dropped());
  EXPECT_EQ(SendMessage(host.combo, CB_GETCURSEL), 1);

  testkit::Click(host.combo, {20, 10});
  testkit::WaitUntilIdle();
  ASSERT_TRUE(host.Dropped());
  // A click outside closes the list, gives up the capture and keeps the earlier choice.
  testkit::Click(host.window, {300, 200});
  testkit::WaitUntilIdle();
  EXPECT_FALSE(host.Dropped());
  EXPECT_EQ(GetCapture(), 0u);
  EXPECT_EQ(SendMessage(host.combo, CB_GETCURSEL), 1);
}

TEST(ComboBox, ALongListScrollsByItsBar) {
  ComboHost host(CBS_DROPDOWNLIST);
  // Makes 44 entries, too many to show at once, so the list gets a working scroll bar.
  for (int i = 0; i < 40; ++i) SendMessage(host.combo, CB_ADDSTRING, 0, Text("more"));
  testkit::Click(host.combo, {20, 10});
  testkit::WaitUntilIdle();
  RECT rect = host.DropRect();
  // The list is a window of its own; its handle is found by looking at what lies on the screen
  // there.
  HWND list = WindowFromPoint({rect.left + 10, rect.top + 10});
  // Eight pixels in from the lower right corner is on the bar's down arrow.
  POINT arrow{rect.right - 8, rect.bottom - 8};
  for (int expected : {1, 2}) {
    inject::PressMouse(arrow);
    inject::ReleaseMouse(arrow);
    testkit::WaitUntilIdle();
    // A click on the bar is neither a choice nor a click elsewhere, so the list stays open.
    EXPECT_TRUE(host.Dropped());
    EXPECT_EQ(SendMessage(list, LB_GETTOPINDEX), expected);
  }
  // One step of the wheel moves three entries, from 2 to 5.
  inject::TurnWheel({rect.left + 10, rect.top + 10}, 1);
  testkit::WaitUntilIdle();
  EXPECT_EQ(SendMessage(list, LB_GETTOPINDEX), 5);
  // Four pixels down is the first visible entry, which is 5 after the scrolling.
  inject::PressMouse({rect.left + 10, rect.top + 4});
  inject::ReleaseMouse({rect.left + 10, rect.top + 4});
  testkit::WaitUntilIdle();
  EXPECT_FALSE(host.Dropped());
  EXPECT_EQ(SendMessage(host.combo, CB_GETCURSEL), 5);
}

TEST(ComboBox, TheParentSizesTheList) {
  ComboHost host(CBS_DROPDOWN);
  // The closed height is measured before the list opens, as the handler below builds on it.
  int row = int(SendMessage(host.combo, CB_GETITEMHEIGHT)), closed = Height(GetWindowRect(host.combo));
  // The first way to size the list is to resize the combo box during CBN_DROPDOWN. The height
  // given covers the closed part and the list together, so two rows and 2 pixels remain for the
  // list, and the closed part keeps its own height.
  host.on_message = [&](UINT message, WPARAM wparam, LPARAM) -> std::optional<LRESULT> {
    if (message == WM_COMMAND && HIWORD(wparam) == CBN_DROPDOWN)
      SetWindowPos(host.combo, 0, 0, 0, 150, closed + 2 * row + 2, SWP_NOMOVE | SWP_NOZORDER);
    return {};
  };
  SendMessage(host.combo, CB_SHOWDROPDOWN, true);
  EXPECT_EQ(Height(host.DropRect()), 2 * row + 2);
  EXPECT_EQ(Height(GetWindowRect(host.combo)), closed);
  SendMessage(host.combo, CB_SHOWDROPDOWN, false);

  HWND sized = 0;
  // The second way is to resize the list's own window, whose handle comes in lParam of
  // WM_CTLCOLORLISTBOX. That message comes again with later painting, so the visibility is checked
  // the first time only.
  host.on_message = [&](UINT message, WPARAM, LPARAM lparam) -> std::optional<LRESULT> {
    if (message != WM_CTLCOLORLISTBOX) return {};
    if (!sized) {
      EXPECT_FALSE(IsWindowVisible(HWND(lparam))) << "before it appears";
    }
    sized = HWND(lparam);
    SetWindowPos(sized, 0, 0, 0, 260, 77, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    return {};
  };
  SendMessage(host.combo, CB_SHOWDROPDOWN, true);
  testkit::WaitUntilIdle();
  // The size given by the parent must outlast the opening, which would otherwise set the list's
  // usual size.
  EXPECT_EQ(Width(host.DropRect()), 260);
  EXPECT_EQ(Height(host.DropRect()), 77);
}

TEST(ComboBox, TypedTextIsNoEntry) {
  ComboHost host(CBS_DROPDOWN);
  // A selection made by message fills in the text but sends the parent no notification.
  SendMessage(host.combo, CB_SETCURSEL, 2);
  EXPECT_EQ(GetWindowText(host.combo), "three");
  EXPECT_EQ(host.Take(), Notes{});
  // Puts the caret behind the text, so that the typed character is added and doesn't replace a
  // selection.
  PressKeys({{VK_END, 0}});
  Type("!");
  EXPECT_EQ(GetWindowText(host.combo), "three!");
  // The edited text matches no entry, so the selection is gone although "three" was chosen before.
  EXPECT_EQ(SendMessage(host.combo, CB_GETCURSEL), CB_ERR);
  EXPECT_EQ(host.Take(), (Notes{{1, CBN_EDITUPDATE}, {1, CBN_EDITCHANGE}}));
  // Without a selection, Down starts at the first entry and not at the one after "three".
  PressKeys({{VK_DOWN, 0}});
  EXPECT_EQ(GetWindowText(host.combo), "one");
}

TEST(ComboBox, WhoComesBackFromAnotherProgramGoesOnTyping) {
  ComboHost host(CBS_DROPDOWN);
  PressKeys({{VK_END, 0}});
  Type("some.h");
  for (const bool active : {false, true}) {
    input::Activated(host.window, active);
    testkit::WaitUntilIdle();
  }
  // The combo box is given the focus once more. If this selected its text, the next letters would
  // replace "some.h" instead of continuing it.
  SetFocus(host.combo);  // as dialogs do
  Type("ost");
  EXPECT_EQ(GetWindowText(host.combo), "some.host");
}

// ---- Tree view

struct TreeHost : ControlHost {
  TreeHost() {
    tree = Add("SysTreeView32", "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT, {10, 10, 200, 150});
    for (const char* game : {"Alpha", "Beta"}) {
      games.push_back(Insert(TVI_ROOT, game));
      // servers[0] to [2] belong to "Alpha" and servers[3] to [5] to "Beta".
      for (const char* server : {"s1", "s2", "s3"}) servers.push_back(Insert(games.back(), server));
    }
  }
  // The mask stays 0, yet the tests read the text back, so inserting takes the text regardless.
  // The default for after puts the item behind its siblings.
  HTREEITEM Insert(HTREEITEM parent, const char* text) {
    return TreeView_InsertItem(tree, {.parent = parent, .item = {.text = text}});
  }
  std::string Selected() const { return TreeView_GetItemText(tree, TreeView_GetSelection(tree)); }
  HWND tree = 0;
  std::vector<HTREEITEM> games, servers;
};

TEST(TreeView, KeysWalkAndOpen) {
  TreeHost host;
  SetFocus(host.tree);
  EXPECT_EQ(host.Selected(), "Alpha");
  // Down skips the children of "Alpha", which is closed. The first Right opens "Beta", the second
  // enters it, and End goes to the last visible item. The first Left returns to the parent and the
  // second closes it, so the last Down finds nothing below.
  struct {
    int key;
    const char* selected;
  } steps[] = {{VK_DOWN, "Beta"}, {VK_RIGHT, "Beta"}, {VK_RIGHT, "s1"},  {VK_END, "s3"},
               {VK_UP, "s2"},     {VK_LEFT, "Beta"},  {VK_LEFT, "Beta"}, {VK_DOWN, "Beta"}};
  for (auto& step : steps) {
    PressKeys({{step.key, 0}});
    EXPECT_EQ(host.Selected(), step.selected);
  }
}

TEST(TreeView, DeletingMovesTheSelectionAndLeavesNoStaleItems) {
  TreeHost host;
  SendMessage(host.tree, TVM_SELECTITEM, TVGN_CARET, host.servers[4]);
  EXPECT_EQ(host.Selected(), "s2");
  host.notes.clear();
  // The selection moves to the next sibling, and the parent hears of the deletion before the new
  // selection.
  SendMessage(host.tree, TVM_DELETEITEM, 0, host.servers[4]);
  EXPECT_EQ(host.Selected(), "s3");
  EXPECT_EQ(host.Take(), (Notes{{1, TVN_DELETEITEM}, {1, TVN_SELCHANGED}}));
  // Takes the remaining children along, which leaves "Alpha" and its three servers.
  SendMessage(host.tree, TVM_DELETEITEM, 0, host.games[1]);
  EXPECT_EQ(host.Selected(), "Alpha");
  EXPECT_EQ(SendMessage(host.tree, TVM_GETCOUNT), 4);
  // This child went with its parent. Its stale handle reads as an empty text and is refused as a
  // parent, with 0 as the result.
  EXPECT_EQ(TreeView_GetItemText(host.tree, host.servers[3]), "");
  EXPECT_EQ(host.Insert(host.servers[3], "lost"), 0u);
  SendMessage(host.tree, TVM_DELETEITEM, 0, TVI_ROOT);
  EXPECT_EQ(TreeView_GetSelection(host.tree), 0u);
}

TEST(TreeView, BarsThatAppearWhilePaintingLeaveTheFrameWhole) {
  TreeHost host;
  // Without WS_CLIPCHILDREN the host may paint over the area of its children, so the tree's frame
  // has to survive that.
  SetWindowStyle(host.window, GetWindowStyle(host.window) & ~WS_CLIPCHILDREN);
  SetWindowExStyle(host.tree, WS_EX_CLIENTEDGE);
  // SWP_FRAMECHANGED makes the new edge style take effect along with the new size.
  SetWindowPos(host.tree, 0, 0, 0, 190, 80, SWP_NOMOVE | SWP_NOZORDER | SWP_FRAMECHANGED);
  testkit::WaitUntilIdle();
  // Opening both gives eight rows, which don't fit into 80 pixels, so the vertical bar appears
  // during the painting that follows.
  for (HTREEITEM game : host.games) SendMessage(host.tree, TVM_EXPAND, TVE_EXPAND, game);
  testkit::WaitUntilIdle();
  EXPECT_TRUE(GetWindowStyle(host.tree) & WS_VSCROLL);
  HDC dc = GetWindowDC(host.tree);
  // A window DC starts at the frame and not at the client area, so (0, 0) is the corner of the
  // sunken edge.
  EXPECT_EQ(GetPixel(dc, 0, 0), GetSysColor(COLOR_BTNSHADOW));
  ReleaseDC(host.tree, dc);
}

TEST(TreeView, TheParentCanHoldTheSelection) {
  TreeHost host;
  SetFocus(host.tree);
  host.on_message = [&](UINT message, WPARAM, LPARAM lparam) -> std::optional<LRESULT> {
    // The code is checked through the base NMHDR first, because other notifications needn't carry
    // an NMTREEVIEW.
    if (message != WM_NOTIFY || reinterpret_cast<const NMHDR*>(lparam)->code != TVN_SELCHANGING) return {};
    auto& notice = *reinterpret_cast<const NMTREEVIEW*>(lparam);
    EXPECT_EQ(notice.old_item.text + notice.new_item.text, "AlphaBeta");
    // A nonzero answer refuses the change, so "Alpha" stays selected.
    return 1;
  };
  PressKeys({{VK_DOWN, 0}});
  EXPECT_EQ(host.Selected(), "Alpha");
}

// ---- Tab control and list view

TEST(TabControl, TellsOfTheUsersChoiceOnly) {
  ControlHost host;
  HWND tabs = host.Add("SysTabControl32", "", 0, {10, 10, 210, 150});
  // Index 9 is past the end, so each tab is appended. The first one inserted becomes the current
  // one.
  for (const char* text : {"Game Details", "Game Setup", "A third", "A fourth one"}) TabCtrl_InsertItem(tabs, 9, text);
  EXPECT_EQ(SendMessage(tabs, TCM_GETCURSEL), 0);
  SendMessage(tabs, TCM_SETCURSEL, 1);
  EXPECT_EQ(host.Take(), Notes{});
  RECT first;
  SendMessage(tabs, TCM_GETITEMRECT, 0, LPARAM(&first));
  testkit::Click(tabs, {first.left + 10, first.top + 8});
  EXPECT_EQ(host.Take(), (Notes{{1, TCN_SELCHANGING}, {1, TCN_SELCHANGE}}));
  EXPECT_EQ(SendMessage(tabs, TCM_GETCURSEL), 0);
  // The last one is out of sight and scrolls into view.
  RECT last;
  SendMessage(tabs, TCM_GETITEMRECT, 3, LPARAM(&last));
  // The control is 200 pixels wide, so a right edge beyond 200 is cut off.
  EXPECT_GT(last.right, 200);
  SendMessage(tabs, TCM_SETCURSEL, 3);
  // Asked again, because selecting the tab has scrolled the row and moved its rectangle.
  SendMessage(tabs, TCM_GETITEMRECT, 3, LPARAM(&last));
  EXPECT_LE(last.right, 200);
  // Deleting the current tab leaves none selected; no neighbour takes over.
  SendMessage(tabs, TCM_DELETEITEM, 3);
  EXPECT_EQ(SendMessage(tabs, TCM_GETCURSEL), -1);
}

TEST(ListView, RowsColumnsAndSelection) {
  ControlHost host;
  HWND list = host.Add("SysListView32", "", LVS_REPORT, {10, 10, 260, 150});
  ListView_InsertColumn(list, 0, "Parameter", 100);
  ListView_InsertColumn(list, 1, "Value", 90);
  for (int i = 0; i < 30; ++i) {
    // Index 99 appends, and the result is the row's real index, which the next call needs.
    int row = ListView_InsertItem(list, 99, "key " + std::to_string(i), i);
    ListView_SetItemText(list, row, 1, "value " + std::to_string(i));
  }
  testkit::WaitUntilIdle();
  EXPECT_EQ(ListView_GetItemText(list, 12, 1), "value 12");
  RECT row;
  SendMessage(list, LVM_GETITEMRECT, 2, LPARAM(&row));
  testkit::Click(list, {20, row.top + 3});
  // Shift+Down extends the selection from row 2 to 3, Ctrl+End moves to row 29 without selecting,
  // and Ctrl+Space adds it.
  PressKeys({{VK_DOWN, MK_SHIFT}, {VK_END, MK_CONTROL}, {VK_SPACE, MK_CONTROL}});
  std::vector<LRESULT> selected;
  // Starts before the first row with -1 and feeds each result back in until a negative one ends
  // the search.
  for (LRESULT i = -1; (i = SendMessage(list, LVM_GETNEXTITEM, WPARAM(i), LVNI_SELECTED)) >= 0;) selected.push_back(i);
  EXPECT_EQ(selected, (std::vector<LRESULT>{2, 3, 29}));
  EXPECT_GT(SendMessage(list, LVM_GETTOPINDEX), 0);

  // Dragging a heading's border sizes its column; a click on a heading asks for sorting.
  host.notes.clear();
  // The first column is 100 pixels wide, so its border is at x = 100, and dragging it by 30 gives
  // 130.
  inject::PressMouse(ClientToScreen(list, {100, 6}));
  inject::MoveMouse(ClientToScreen(list, {130, 6}));
  inject::ReleaseMouse(ClientToScreen(list, {130, 6}));
  testkit::WaitUntilIdle();
  EXPECT_EQ(SendMessage(list, LVM_GETCOLUMNWIDTH, 0), 130);
  // x = 150 is now within the second heading. The click is the one note taken, so the drag before
  // it didn't count as a click.
  testkit::Click(list, {150, 6});
  EXPECT_EQ(host.Take(), (Notes{{1, LVN_COLUMNCLICK}}));
}

// ---- Scroll bar and progress bar

TEST(ScrollBar, DraggingTracksAndEndsWithThePosition) {
  ControlHost host;
  HWND bar = host.Add("ScrollBar", "", SBS_HORZ, {10, 10, 242, 26});
  // With a page of 10, the highest position is 109 - 10 + 1 = 100.
  SetScrollInfo(bar, SB_CTL, {.nMin = 0, .nMax = 109, .nPage = 10, .nPos = 0});
  std::vector<std::pair<int, int>> codes;
  host.on_message = [&](UINT message, WPARAM wparam, LPARAM lparam) -> std::optional<LRESULT> {
    if (message == WM_HSCROLL && HWND(lparam) == bar) codes.push_back({LOWORD(wparam), HIWORD(wparam)});
    return {};
  };
  // 200 pixels between the arrows, a thumb of 18.
  inject::PressMouse(ClientToScreen(bar, {20, 8}));
  // The thumb can travel 200 - 18 = 182 pixels, so 91 is half the way and gives position 50.
  inject::MoveMouse(ClientToScreen(bar, {20 + 91, 8}));
  testkit::WaitUntilIdle();
  // Far beyond the bar's end, the position stops at 100. The release then reports it as final
  // before the scrolling ends.
  inject::MoveMouse(ClientToScreen(bar, {900, 8}));
  inject::ReleaseMouse(ClientToScreen(bar, {900, 8}));
  testkit::WaitUntilIdle();
  EXPECT_EQ(codes, (std::vector<std::pair<int, int>>{
                       {SB_THUMBTRACK, 50}, {SB_THUMBTRACK, 100}, {SB_THUMBPOSITION, 100}, {SB_ENDSCROLL, 0}}));
  codes.clear();
  // The right arrow covers x = 216 to 231. Its code carries no position, so the high word is 0.
  testkit::Click(bar, {225, 8});
  testkit::WaitUntilIdle();
  EXPECT_EQ(codes, (std::vector<std::pair<int, int>>{{SB_LINEDOWN, 0}, {SB_ENDSCROLL, 0}}));
}

TEST(ProgressBar, StaysInItsRange) {
  ControlHost host;
  HWND bar = host.Add("msctls_progress32", "", 0, {10, 10, 110, 24});
  SendMessage(bar, PBM_SETRANGE, 0, MAKELPARAM(10, 60));
  // The bar started below the new range and was pulled up to its minimum.
  EXPECT_EQ(SendMessage(bar, PBM_GETPOS), 10);
  SendMessage(bar, PBM_SETPOS, 35);
  // Returns the position before the step; 35 + 99 = 134 is then held at the maximum of 60.
  EXPECT_EQ(SendMessage(bar, PBM_DELTAPOS, 99), 35);
  EXPECT_EQ(SendMessage(bar, PBM_GETPOS), 60);
}

}  // namespace
