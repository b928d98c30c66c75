/*
 * Drives edit controls in a host window with keys, mouse and messages, then checks the text,
 * selection, scroll position and notifications that result. Each test builds its own host and
 * control, but the clipboard is shared, so a test that pastes from it or compares it first puts a
 * known text there. Injected input goes through the message queue, so the tests let messages run
 * before they read results.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "platform/controls/testing/controls_test_host.h"
#include "platform/menus/menu.h"
#include "platform/window/clipboard.h"

namespace {

using Notes = ControlHost::Notes;

// The lower end comes first whichever way the selection was made: Ctrl+Shift+Left from 8 to 4
// reads as {4, 8}.
std::pair<int, int> SelectionOf(HWND edit) {
  int start = 0, end = 0;
  SendMessage(edit, EM_GETSEL, WPARAM(&start), LPARAM(&end));
  return {start, end};
}

void SetClipboardText(const std::string& text) {
  ASSERT_TRUE(OpenClipboard(0));
  EmptyClipboard();
  SetClipboardData(CF_TEXT, text);
  CloseClipboard();
}

TEST(EditControl, KeysMoveSelectAndChange) {
  ControlHost host;
  HWND edit = host.Add("Edit", "one two three", ES_AUTOHSCROLL | WS_BORDER, {10, 10, 200, 32});
  SetFocus(edit);
  // The steps share one control, so each starts from the text, selection, clipboard and undo
  // history that the one before left. Cutting "two " at 4 to 8 fills the clipboard for the paste
  // at 0; undo must bring the caret back to 0, and redo puts it behind the pasted text at 4.
  struct {
    std::initializer_list<std::pair<int, unsigned>> keys;
    const char* text;
    std::pair<int, int> selection;
  } steps[] = {
      {{{VK_END, 0}}, "one two three", {13, 13}},
      {{{VK_LEFT, MK_CONTROL}, {VK_LEFT, MK_CONTROL | MK_SHIFT}}, "one two three", {4, 8}},
      {{{'X', MK_CONTROL}}, "one three", {4, 4}},
      {{{VK_HOME, 0}, {'V', MK_CONTROL}}, "two one three", {4, 4}},
      {{{'Z', MK_CONTROL}}, "one three", {0, 0}},
      {{{'Y', MK_CONTROL}}, "two one three", {4, 4}},
      {{{VK_BACK, 0}, {VK_DELETE, 0}}, "twone three", {3, 3}},
      {{{VK_DELETE, MK_CONTROL}}, "twothree", {3, 3}},
      {{{'A', MK_CONTROL}, {VK_LEFT, 0}}, "twothree", {0, 0}},
      {{{VK_END, MK_SHIFT}}, "twothree", {0, 8}},
  };
  for (auto& step : steps) {
    PressKeys(step.keys);
    EXPECT_EQ(GetWindowText(edit), step.text);
    EXPECT_EQ(SelectionOf(edit), step.selection) << step.text;
  }
  // Dropping what the table gathered leaves the notifications of one keystroke. It replaces all
  // eight selected characters, which must count as a single change.
  host.notes.clear();
  Type("\xFC");
  EXPECT_EQ(GetWindowText(edit), "\xFC");
  EXPECT_EQ(host.Take(), (Notes{{1, EN_UPDATE}, {1, EN_CHANGE}}));
}

TEST(EditControl, MouseSelectsCharactersWordsAndLines) {
  ControlHost host;
  HWND edit = host.Add("Edit", "first second\r\nthird line\r\n4\r\n5\r\n6\r\n7", ES_MULTILINE, {10, 10, 200, 50});
  // Four pixels below the character's top edge puts the point inside its line.
  auto at = [&](int position) {
    auto packed = SendMessage(edit, EM_POSFROMCHAR, WPARAM(position));
    return POINT{LOWORD(packed), HIWORD(packed) + 4};
  };
  testkit::DoubleClick(edit, at(8));
  testkit::WaitUntilIdle();
  EXPECT_EQ(SelectionOf(edit), std::pair(6, 12));

  // The first line and its CR LF take 14 positions, so 16 lies before the "i" of "third" and the
  // drag crosses a line end.
  inject::PressMouse(ClientToScreen(edit, at(2)));
  inject::MoveMouse(ClientToScreen(edit, at(16)));
  testkit::WaitUntilIdle();
  EXPECT_EQ(SelectionOf(edit), std::pair(2, 16));
  // Below the window it goes on scrolling.
  inject::MoveMouse(ClientToScreen(edit, {30, 80}));
  for (int i = 0; i < 40 && SendMessage(edit, EM_GETFIRSTVISIBLELINE) < 3; ++i) {
    MSG message;
    GetMessage(&message);
    DispatchMessage(message);
  }
  inject::ReleaseMouse(ClientToScreen(edit, {30, 80}));
  testkit::WaitUntilIdle();
  EXPECT_EQ(SendMessage(edit, EM_GETFIRSTVISIBLELINE), 3);
  EXPECT_EQ(GetCapture(), 0u);
}

TEST(EditControl, HasAMenu) {
  RegisterMenus();
  ControlHost host;
  HWND edit = host.Add("Edit", "one two", ES_AUTOHSCROLL, {10, 10, 200, 32});
  // Queued beforehand, because the menu runs its own message loop and sending WM_CONTEXTMENU may
  // not return until an entry is chosen.
  testkit::WhenIdle([] { inject::PressKey('A'); });  // Select all
  SendMessage(edit, WM_CONTEXTMENU, edit, -1);
  testkit::WaitUntilIdle();
  EXPECT_EQ(SelectionOf(edit), std::pair(0, 7));
  // This entry acts on the selection that the first menu made, so all seven characters go.
  testkit::WhenIdle([] { inject::PressKey('D'); });
  SendMessage(edit, WM_CONTEXTMENU, edit, -1);
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetWindowText(edit), "");
}

TEST(EditControl, LimitBindsTheUserOnly) {
  ControlHost host;
  HWND edit = host.Add("Edit", "", ES_AUTOHSCROLL, {10, 10, 200, 32});
  SetFocus(edit);
  SendMessage(edit, EM_LIMITTEXT, 5);
  SetWindowText(edit, "longer than five");
  EXPECT_EQ(GetWindowText(edit), "longer than five");
  SetWindowText(edit, "ab");
  // With two characters present and a limit of 5, the paste of six has room for "cde", and the "x"
  // typed after it for nothing.
  SetClipboardText("cdefgh");
  PressKeys({{VK_END, 0}, {'V', MK_CONTROL}});
  Type("x");
  EXPECT_EQ(GetWindowText(edit), "abcde");
  SendMessage(edit, EM_LIMITTEXT, 0);
  Type("fgh");
  EXPECT_EQ(GetWindowText(edit), "abcdefgh");
}

TEST(EditControl, ManyLines) {
  ControlHost host;
  HWND edit = host.Add("Edit", "", ES_MULTILINE | ES_AUTOHSCROLL | ES_WANTRETURN | WS_VSCROLL, {10, 10, 300, 120});
  SetWindowText(edit, "one\r\ntwo two\r\n\r\nlast");
  EXPECT_EQ(host.Take(), Notes{}) << "no EN_CHANGE for a text that the program sets";
  // The lines start at 0, 5, 14 and 16, as each CR LF counts two. EM_LINELENGTH takes a character
  // position, not a line: 6 lies in "two two", which has 7.
  EXPECT_EQ(SendMessage(edit, EM_GETLINECOUNT), 4);
  EXPECT_EQ(SendMessage(edit, EM_LINEINDEX, 1), 5);
  EXPECT_EQ(SendMessage(edit, EM_LINEINDEX, 9), -1);
  EXPECT_EQ(SendMessage(edit, EM_LINELENGTH, 6), 7);
  EXPECT_EQ(SendMessage(edit, EM_LINEFROMCHAR, 14), 2);

  // The buffer's first word is its size; nothing is written behind the text.
  for (auto [room, expected] : {std::pair{WORD(20), "two two#"}, std::pair{WORD(3), "two#"}}) {
    char line[21];
    std::memset(line, '#', sizeof line);
    std::memcpy(line, &room, sizeof room);
    auto length = size_t(SendMessage(edit, EM_GETLINE, 1, LPARAM(line)));
    // Reads one character past the returned length, so the '#' shows that no terminator was
    // written. With room for 3 of the 7 characters the result is "two#".
    EXPECT_EQ(std::string(line, length + 1), expected);
  }

  SetFocus(edit);
  SendMessage(edit, EM_SETSEL, 3, 3);
  PressKeys({{VK_RETURN, 0}});
  Type("x");
  // Two lines down is the empty line; Backspace at its start removes the whole CR LF before it.
  PressKeys({{VK_DOWN, 0}, {VK_DOWN, 0}, {VK_END, 0}, {VK_BACK, 0}});
  EXPECT_EQ(GetWindowText(edit), "one\r\nx\r\ntwo two\r\nlast");

  // Text appended by the program leaves a reader where he is.
  std::string many;
  for (int i = 0; i < 40; ++i) many += "line\r\n";
  SetWindowText(edit, many);
  SendMessage(edit, EM_SETSEL, many.size(), LPARAM(many.size()));
  SendMessage(edit, EM_REPLACESEL, false, LPARAM("more\r\n"));
  EXPECT_EQ(SendMessage(edit, EM_GETFIRSTVISIBLELINE), 0);
  // The false in EM_REPLACESEL asks for a change that can't be undone.
  EXPECT_FALSE(SendMessage(edit, EM_CANUNDO));
  SendMessage(edit, EM_SCROLLCARET);
  auto first = SendMessage(edit, EM_GETFIRSTVISIBLELINE);
  SendMessage(edit, EM_REPLACESEL, true, LPARAM("more\r\n"));
  EXPECT_EQ(SendMessage(edit, EM_GETFIRSTVISIBLELINE), first + 1) << "the end was in view and stays so";
}

TEST(EditControl, ReadOnlyAndPasswordKeepWhatTheyHold) {
  ControlHost host;
  HWND edit = host.Add("Edit", "secret", ES_AUTOHSCROLL | ES_PASSWORD, {10, 10, 200, 32});
  // A marker: copying or cutting from the password field must leave it on the clipboard.
  SetClipboardText("before");
  SetFocus(edit);
  PressKeys({{'A', MK_CONTROL}, {'C', MK_CONTROL}, {'X', MK_CONTROL}});
  EXPECT_EQ(GetWindowText(edit), "secret");
  SendMessage(edit, EM_SETREADONLY, true);
  PressKeys({{VK_DELETE, 0}, {VK_BACK, 0}, {'V', MK_CONTROL}});
  Type("x");
  EXPECT_EQ(GetWindowText(edit), "secret");
  ASSERT_TRUE(OpenClipboard(0));
  EXPECT_EQ(GetClipboardData(CF_TEXT), "before");
  CloseClipboard();
}

}  // namespace
