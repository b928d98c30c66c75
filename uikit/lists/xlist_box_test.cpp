/*
 * Tests drive the list controls through a real dialog: each one creates its own Lists window,
 * fills a control, sends it calls or injected mouse and key input, and compares the result as a
 * short string. Injected input arrives through the message queue, so WaitUntilIdle has to run
 * before the outcome is read. Texts, Fill and the local lambdas turn entries, selection, pixels
 * and hover queries into values that one EXPECT can compare.
 */
#include "uikit/lists/xlist_box.h"

#include <gtest/gtest.h>

#include "core/file/profile_store.h"
#include "platform/dialogs/dialog_table.h"
#include "testkit/windows.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/history_combo.h"
#include "uikit/lists/hover_tracker.h"
#include "uikit/lists/text_view_edit.h"
#include "uikit/lists/track_list_box.h"

namespace uikit {
namespace {

using testkit::WaitUntilIdle;

const DialogTable kLists{
    4,
    "Lists",
    layout::List{301}.Lines(4).Style(LBS_OWNERDRAWFIXED),
    layout::List{302}.Multiple().Lines(4).Style(LBS_OWNERDRAWFIXED),
    layout::List{303}.Lines(4).Style(LBS_OWNERDRAWFIXED),
    layout::Combo{304}.Editable(),
    layout::Edit{305}.Lines(6).Width(40),
};

// Selects the row that the mouse rests on.
struct PointedList : XListBox {
  using XListBox::XListBox;
  LRESULT AnswerHover(KitQuery& query) override {
    // Logs the kind of query with a trailing blank, so that a test can compare both the number and
    // the order of queries, as in "left over ".
    queries += query.select ? "select " : query.over ? "over " : "left ";
    HitTestRow(query.point);
    hot_ = query.over;
    if (query.select) SetCurSel(hot_index_);
    // A point below the last row gives an index that no entry has. The area is then empty, and the
    // tracker has no row for the mouse to leave later.
    query.area = hot_index_ < GetCount() ? hot_rect_ : RECT{};
    return kTakesPart;
  }
  LRESULT AnswerClick(KitQuery&) override {
    queries += "click ";
    return kTakesPart;
  }
  std::string queries;
};

struct Lists : XDialog {
  // The fields below are constructed with this dialog as their owner before the constructor's body
  // runs, so they are all there when Create makes the controls.
  Lists() : XDialog(4) {
    Create(4);
    ShowWindow(SW_SHOW);
    WaitUntilIdle();
  }
  // The window goes while the fields still exist; members are destroyed after this body.
  ~Lists() override { DestroyWindow(); }
  const MessageMap& Messages() override {
    static const MessageMap map{XDialog::Messages(), {OnCommand(303, &Lists::OnTick)}};
    return map;
  }
  void OnTick() { ticks++; }

  PointedList one{*this, 301};
  XListBox many{*this, 302, {.multiple = true}};
  TrackListBox ticked{*this, 303};
  HistoryCombo history{*this, 304, {"HISTORY", "2", "Server"}, {.list_limit = 5}};
  TextViewEdit text{*this, 305, "Short"};
  int ticks = 0;
};

// The entries run together, followed by a blank and the text of each selected one: "aAac c" is
// four entries with the last selected.
std::string Texts(const XListBox& list) {
  std::string texts;
  for (int i = 0; i < list.GetCount(); i++) texts += list.GetText(i);
  for (int i : list.GetSelection()) texts += " " + list.GetText(i);
  return texts;
}

// The letters must differ, as find returns the first match. A selected letter that is not in the
// list would become index -1, which LB_SETSEL applies to all entries. Lists with single selection
// get an empty `selected`, because LB_SETSEL is for multiple selection.
void Fill(XListBox& list, const std::string& letters, const std::string& selected) {
  list.ResetContent();
  for (char c : letters) list.AddString({c});
  for (char c : selected) list.SendMessage(LB_SETSEL, true, LPARAM(letters.find(c)));
}

TEST(XListBox, KnowsWhatItHas) {
  Lists lists;
  // The last two pairs repeat earlier ones and add nothing, yet the answer is still true. "A" and
  // "a" with the same data count as different, so three entries remain.
  for (const auto& [text, data] : {std::pair{"a", 1}, {"A", 1}, {"a", 2}, {"a", 1}, {"A", 1}})
    EXPECT_TRUE(lists.one.AddUnique(text, data));
  EXPECT_EQ(Texts(lists.one), "aAa");
  EXPECT_TRUE(lists.many.CopyFrom(lists.one));
  EXPECT_EQ(lists.many.GetItemData(2), 2);

  // With nothing selected, the single selection list answers false and the multiple selection list
  // true.
  EXPECT_FALSE(lists.one.DeleteSelected());
  EXPECT_TRUE(lists.many.DeleteSelected());  // of none
  bool failed;
  EXPECT_TRUE(lists.many.AddAndSelect(lists, "b", 7, &failed));
  // Index 3 is the entry just added and selected. Its replacement has to be selected as well,
  // hence the final "c".
  EXPECT_TRUE(lists.many.ReplaceAt(3, "c", 8));
  EXPECT_EQ(Texts(lists.many), "aAac c");
}

TEST(XListBox, MovesASelectedBlock) {
  Lists lists;
  // Refills the list for each case, so that no case depends on the move before it.
  const auto after = [&](const char* selected, bool up) {
    Fill(lists.many, "abcdef", selected);
    if (up)
      lists.many.MoveUp();
    else
      lists.many.MoveDown();
    return Texts(lists.many);
  };
  // The neighbour jumps over the block: "b" goes behind "cd", and both letters stay selected at
  // their new places.
  EXPECT_EQ(after("cd", true), "acdbef c d");
  EXPECT_EQ(after("cd", false), "abecdf c d");
  EXPECT_EQ(after("ab", true), "abcdef a b");
  EXPECT_EQ(after("ef", false), "abcdef e f");
  EXPECT_EQ(after("bd", true), "abcdef b d");  // has a gap
}

TEST(TrackListBox, TicksWhatIsPressedAndReleased) {
  Lists lists;
  lists.ticked.AddItem("In tray", 7, true);
  lists.ticked.AddItem("Out tray", 8, false);
  const int height = int(lists.ticked.SendMessage(LB_GETITEMHEIGHT));
  EXPECT_EQ(height, 16);
  // The vertical middle of a row, in screen coordinates as the injected mouse needs them: row 1 at
  // height 16 gives y = 24 in the list.
  const auto at = [&](int x, int row) { return lists.ticked.ClientToScreen({x, row * height + height / 2}); };
  // Returns whether the second entry is checked and how many notifications have come so far. The
  // count runs on from one call to the next.
  const auto drag = [&](POINT from, POINT to) {
    inject::PressMouse(from);
    inject::MoveMouse(to);
    inject::ReleaseMouse(to);
    WaitUntilIdle();
    return std::pair(lists.ticked.IsChecked(1), lists.ticks);
  };
  EXPECT_EQ(drag(at(60, 1), at(60, 1)), std::pair(false, 0));  // on the text
  EXPECT_EQ(drag(at(12, 1), at(12, 1)), std::pair(true, 1));
  EXPECT_EQ(drag(at(12, 1), at(90, 1)), std::pair(true, 1));  // taken back
  // Press and release are on different pixels but both in the tick box, so this counts. The
  // release at x = 90 above did not.
  EXPECT_EQ(drag(at(12, 1), at(13, 1)), std::pair(false, 2));
  // Ticking must leave the number given to AddItem intact in the high word.
  EXPECT_EQ(HIWORD(lists.ticked.GetItemData(1)), 8);
  EXPECT_TRUE(lists.ticked.IsChecked(0));
}

TEST(TrackListBox, ShowsThatItHasTheFocusBeforeARowIsSelected) {
  Lists lists;
  lists.ticked.AddItem("In tray", 7, false);
  const auto is_marked = [&] {
    WaitUntilIdle();
    const HDC dc = GetDC(lists.ticked);
    // Neighbouring pixels of a dotted frame differ in colour, while a plain corner has two equal
    // ones.
    const bool marked = GetPixel(dc, 0, 0) != GetPixel(dc, 1, 0);  // dotted
    ReleaseDC(lists.ticked, dc);
    return marked;
  };
  lists.many.SetFocus();
  EXPECT_FALSE(is_marked());
  lists.ticked.SetFocus();
  EXPECT_TRUE(is_marked());
}

TEST(HistoryCombo, RemembersTexts) {
  Lists lists;
  core::ProfileStore settings;
  // Has a repeated text and no Server4: the second "a" is dropped, the gap is skipped, and "e"
  // keeps 5, the number of its key, as its data.
  settings.Parse("[HISTORY 2]\r\nServer1=a\r\nServer2=b\r\nServer3=a\r\nServer5=e\r\n");
  lists.history.Load(settings);
  EXPECT_EQ(lists.history.GetAllTexts(), (std::vector<std::string>{"a", "b", "e"}));
  EXPECT_EQ(lists.history.GetItemData(2), 5);

  lists.history.AddRecent("new");
  lists.history.Save(settings, true);
  lists.history.Load(settings);
  EXPECT_EQ(lists.history.GetAllTexts(), (std::vector<std::string>{"new", "a", "b", "e"}));
}

TEST(TextViewEdit, ScrollsWholeLines) {
  Lists lists;
  // One character for each row of pixels, '#' where one of the first 60 pixels is not in the
  // window colour. Comparing two such strings shows whether the text has moved.
  const auto picture = [&] {
    lists.text.UpdateWindow();
    const CClientDC dc(lists.text);
    std::string rows;  // which rows of pixels have something
    for (int y = 0; y < Height(lists.text.GetClientRect()); y++) {
      bool inked = false;
      for (int x = 0; x < 60; x++) inked |= GetPixel(dc, x, y) != GetSysColor(COLOR_WINDOW);
      rows += inked ? '#' : '.';
    }
    return rows;
  };
  const std::string short_text = picture();
  EXPECT_NE(short_text.find('#'), short_text.npos);
  lists.text.SetFocus();
  inject::PressKey(VK_DOWN);
  WaitUntilIdle();
  EXPECT_EQ(picture(), short_text);

  // "Ag" has taller and deeper letters than "xx". If all lines were alike, scrolling by one whole
  // line would give the same picture and prove nothing.
  std::string html = "Ag<br>";
  for (int i = 0; i < 40; i++) html += "xx<br>";
  lists.text.SetWindowText(html + "Ag");
  const std::string first = picture();
  inject::PressKey(VK_DOWN);
  WaitUntilIdle();
  EXPECT_NE(picture(), first);
  inject::PressKey(VK_UP);
  WaitUntilIdle();
  EXPECT_EQ(picture(), first);
  inject::PressKey(VK_END, MK_CONTROL);
  WaitUntilIdle();
  const std::string last = picture();
  EXPECT_NE(last, first);
  inject::PressKey(VK_NEXT);
  WaitUntilIdle();
  EXPECT_EQ(picture(), last);
}

TEST(HoverTracker, SelectsWhereTheMouseRests) {
  Lists lists;
  Fill(lists.one, "abc", "");
  HoverTracker tracker(lists);
  // Moves the real pointer as well as handing the tracker its message, since Recheck gets no
  // position from the test.
  const auto move = [&](HWND window, POINT at) {
    const POINT screen = ClientToScreen(window, at);
    inject::MoveMouse(screen);
    WaitUntilIdle();
    tracker.OnMessage({.hwnd = window, .message = WM_MOUSEMOVE, .pt = screen});
  };
  const auto press = [&](WPARAM keys) {
    tracker.OnMessage({.hwnd = lists.one, .message = WM_LBUTTONDOWN, .wParam = keys});
  };
  // Empties the log as it reads it, so each expectation sees just the queries since the one
  // before.
  const auto take = [&] { return std::exchange(lists.one.queries, {}); };
  lists.one.SetFocus();
  move(lists.one, {20, 20});
  tracker.Recheck();
  EXPECT_EQ(take(), "");  // items open with two clicks

  mouse_options.single_click = true;
  tracker.Recheck();
  EXPECT_EQ(take(), "over ");
  // One pixel further in the same row asks no second "over"; the next query is the "select " that
  // follows once the mouse has rested.
  move(lists.one, {21, 21});
  PumpMessagesUntil([&] { return lists.one.GetCurSel() == 1; });
  WaitUntilIdle();
  EXPECT_EQ(take(), "select ");
  EXPECT_EQ(lists.one.GetCurSel(), 1);
  press(MK_CONTROL);
  EXPECT_EQ(take(), "");
  press(0);
  EXPECT_EQ(take(), "click ");
  move(lists.one, {20, 5});
  // The pointer goes from row 1 to row 0 of the same list: the old area is left before the new one
  // is entered.
  EXPECT_EQ(take(), "left over ");
  move(lists.many, {20, 5});
  EXPECT_EQ(take(), "left ");
  move(lists.one, {20, 50});  // below the last row
  EXPECT_EQ(take(), "over ");
  move(lists.many, {20, 5});
  // No "left " here, because the answer below the last row had an empty area.
  EXPECT_EQ(take(), "");
  // The options are shared by the whole program and would otherwise carry over into later tests.
  mouse_options = {};
}

}  // namespace
}  // namespace uikit
