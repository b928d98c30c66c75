/*
 * Drives a ModelListBox inside a real dialog and checks what is selected, on which line it stands
 * and how much of the model was read. Each test builds a Names dialog over a list of names, then
 * injects keys and clicks or sends messages straight to the list. WaitUntilIdle has to follow
 * injected input and whatever the list posts to itself, or the checks would run too early. The
 * line of the selected row is read from the pixels on the screen, so the window must be visible.
 */
#include "uikit/lists/model_list_box.h"

#include <gtest/gtest.h>

#include "platform/dialogs/dialog_table.h"
#include "testkit/name_list.h"
#include "testkit/windows.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/entry_list_box.h"
#include "uikit/lists/letter_bar.h"

namespace uikit {
namespace {

using testkit::ManyNames;
using testkit::NameList;
using testkit::WaitUntilIdle;

// The fixed row height matters to the tests: RowHeight asks for one height and the helpers
// multiply it by the line.
const DialogTable kNames{
    2,
    "Names",
    layout::Edit{301},
    layout::Label{303, "A"},
    layout::List{302}.Multiple().Lines(10).Width(40).Style(LBS_OWNERDRAWFIXED),
    layout::Buttons{IDOK},
};

// A dialog with an edit field, a list and a letter bar that work on one model. Typing reaches the
// list through OnName, and a double-click comes back through OnOpen, which fills opened. The model
// is declared before the list, and the list before the letter bar that is built from it.
struct Names : XDialog {
  explicit Names(const std::vector<std::string>& names) : XDialog(2), model(names) {
    Create(2);
    letters.Attach(303, m_hWnd);
    list.SetEditField(this, &edit, &found);
    list.AttachList();
    list.SetModel(&model);
    ShowWindow(SW_SHOW);
    list.SetFocus();
    WaitUntilIdle();
  }
  // Called here, while the list and its model still exist; the members are destroyed after this
  // body.
  ~Names() override { DestroyWindow(); }
  const MessageMap& Messages() override {
    static const MessageMap map{
        XDialog::Messages(), {OnControl(301, EN_CHANGE, &Names::OnName), OnControl(302, LBN_DBLCLK, &Names::OnOpen)}};
    return map;
  }
  void OnName() { list.OnEditChange(); }
  void OnOpen() { opened = list.GetSelectedText(); }

  void Key(int code, unsigned modifiers = 0) {
    inject::PressKey(code, modifiers);
    WaitUntilIdle();
  }
  POINT Line(int line) const { return list.ClientToScreen({20, line * RowHeight() + RowHeight() / 2}); }
  int RowHeight() const { return int(list.SendMessage(LB_GETITEMHEIGHT)); }
  void Click(int line) {
    inject::PressMouse(Line(line));
    inject::ReleaseMouse(Line(line));
    WaitUntilIdle();
  }
  // Ctrl is passed in the message, so no key has to be held down. SendMessage returns once the
  // click is handled, hence no waiting.
  void ControlClick(int line) { list.SendMessage(WM_LBUTTONDOWN, MK_CONTROL, MAKELPARAM(5, line * RowHeight() + 2)); }
  int Lines() const { return Height(list.GetClientRect()) / RowHeight(); }
  // On which line of the screen the selected row stands.
  int FocusLine() {
    const COLORREF marked = GetSysColor(COLOR_HIGHLIGHT);
    const CClientDC dc(list);
    // Probes one pixel near the right edge of each line. With several rows marked, the topmost
    // visible one is returned; -1 means that none is in view.
    for (int i = 0; i < Lines(); i++)
      if (GetPixel(dc, Width(list.GetClientRect()) - 4, i * RowHeight() + RowHeight() / 2) == marked) return i;
    return -1;
  }
  std::string Selected() {
    std::string names;
    for (const ModelListBox::RowMark& row : list.GetSelectedRows()) names += row.name + " ";
    return names;
  }

  NameList model;
  XEdit edit{*this, 301};
  EntryListBox list{*this, 302};
  LetterBar letters{list};
  bool found = false;
  std::string opened;
};

std::vector<std::string> Alphabet() {
  std::vector<std::string> names;
  for (char c = 'a'; c <= 'z'; c++) names.push_back(std::string(1, c));
  return names;
}

TEST(ModelListBox, EndReadsOneBlock) {
  Names names(ManyNames(50'000));
  // Opening the dialog has read blocks already, so the count starts again here.
  names.model.blocks_read = 0;
  names.Key(VK_END);
  EXPECT_EQ(names.model.blocks_read, 1);
  EXPECT_EQ(names.list.GetSelectedText(), "alt.zst.uk.x-ray.1098");
  EXPECT_EQ(names.FocusLine(), names.Lines() - 1);
  EXPECT_LE(names.list.GetCount(), 3 * names.Lines());
  names.Key(VK_HOME);
  EXPECT_EQ(names.list.GetSelectedText(), "alt.aaa.uk.bees.1007");
  EXPECT_EQ(names.FocusLine(), 0);
}

TEST(ModelListBox, HasAnEntryForEachRowOfAShortList) {
  // The limit lies between these two: 7999 rows each get an entry in the list box, 8000 don't.
  for (const auto& [rows, whole] : {std::pair{7999, true}, {8000, false}}) {
    Names names(ManyNames(rows));
    names.model.Seek(nullptr, {}, true, true);
    names.Key(VK_DOWN);
    EXPECT_EQ(names.list.GetCount() == rows, whole) << rows;
  }
}

TEST(ModelListBox, MovesNoFurtherThanNeeded) {
  Names names(Alphabet());
  const int last = names.Lines() - 1;
  for (const auto& [key, row, line] : {std::tuple{VK_DOWN, 1, 1},
                                       {VK_NEXT, 1 + last, last},
                                       {VK_UP, last, last - 1},
                                       {VK_END, 25, last},
                                       {VK_DOWN, 25, last},
                                       {VK_PRIOR, 25 - last, 0},
                                       {VK_UP, 24 - last, 0}}) {
    names.Key(key);
    EXPECT_EQ(names.list.GetSelectedText(), std::string(1, char('a' + row))) << key;
    EXPECT_EQ(names.FocusLine(), line) << key;
  }
}

TEST(ModelListBox, KeepsRangesAndSingleRows) {
  Names names(Alphabet());
  names.Click(1);
  for (int i = 0; i < 3; i++) names.Key(VK_DOWN, MK_SHIFT);
  EXPECT_EQ(names.Selected(), "b c d e ");
  names.ControlClick(7);
  names.ControlClick(2);
  EXPECT_EQ(names.Selected(), "b d e h ");

  // Wherever the list goes, and whatever is read again.
  names.list.SendMessage(WM_VSCROLL, SB_BOTTOM);
  // OnVScroll only posts the scrolling, so it takes place during this wait.
  WaitUntilIdle();
  // Sorts between "b" and "c", among the selected rows, yet must not become selected: the
  // selection follows the rows and not their positions.
  names.model.Add("bb");
  names.list.SendMessage(wm::kLowMemory, 0);
  names.list.Reload();
  EXPECT_EQ(names.Selected(), "b d e h ");
  names.Key(VK_HOME);
  names.Key(VK_END, MK_SHIFT);
  // The 26 letters and "bb".
  EXPECT_EQ(names.list.CountSelected(), 27);
}

TEST(ModelListBox, APlainClickSelectsThatRowAlone) {
  Names names(Alphabet());
  // One Ctrl+click leaves "b" and "f" selected, two leave "b" alone with "f" toggled off again. In
  // neither case may the plain click be taken for one on the only selected row.
  for (const int control_clicks : {1, 2}) {
    names.Click(1);
    for (int i = 0; i < control_clicks; i++) names.ControlClick(5);
    names.Click(5);
    EXPECT_EQ(names.Selected(), "f ") << control_clicks;
  }
}

TEST(ModelListBox, KeepsItsRowsWhenALongRangeIsLoaded) {
  Names names(ManyNames(150));
  names.Key(VK_END, MK_SHIFT);
  EXPECT_EQ(names.list.CountSelected(), 150);
  names.Click(2);
  EXPECT_EQ(names.list.CountSelected(), 1);
  EXPECT_EQ(names.FocusLine(), 2);
}

TEST(ModelListBox, StaysWhereItIsWhenMemoryIsLow) {
  Names names(ManyNames(5000));
  // Leaves all 5000 rows loaded, as the row count below confirms, so that there is something to
  // trim.
  names.model.Seek(nullptr, {}, true, true);
  for (int i = 0; i < 20; i++) names.Key(VK_NEXT);
  const std::string row = names.list.GetSelectedText();
  const int line = names.FocusLine();
  names.list.SendMessage(wm::kLowMemory, 1);  // another kind of notice
  EXPECT_EQ(names.model.row_count(), 5000);
  names.list.SendMessage(wm::kLowMemory, 0);
  WaitUntilIdle();
  EXPECT_LT(names.model.row_count(), 500);
  EXPECT_EQ(names.list.GetSelectedText(), row);
  EXPECT_EQ(names.FocusLine(), line);
  // The rows above must still be reachable after the trimming.
  names.Key(VK_UP);
  EXPECT_EQ(names.FocusLine(), line - 1);
}

TEST(ModelListBox, OpensWithADoubleClick) {
  Names names(Alphabet());
  testkit::DoubleClick(names.list, {20, 3 * names.RowHeight() + 2});
  WaitUntilIdle();
  EXPECT_EQ(names.opened, "d");
}

TEST(EntryListBox, FollowsTypingOnceTheUserPauses) {
  Names names(Alphabet());
  names.edit.SetFocus();
  inject::TypeText("q");
  WaitUntilIdle();
  EXPECT_EQ(names.list.GetSelectedText(), "a");
  // A tick sent by hand. The first after a keystroke only marks the pause; the second would
  // search.
  names.list.SendMessage(WM_TIMER, 1);
  inject::TypeText("x");  // begins the pause anew
  WaitUntilIdle();
  names.list.SendMessage(WM_TIMER, 1);
  EXPECT_EQ(names.list.GetSelectedText(), "a");
  names.list.SendMessage(WM_TIMER, 1);
  EXPECT_EQ(names.list.GetSelectedText(), "r");  // the first that doesn't sort before "qx"
}

TEST(EntryListBox, StaysAtTheRowThatIsClickedWhileSomethingTypedWaits) {
  for (const int row : {0, 3}) {  // The first one is selected already.
    Names names(Alphabet());
    names.edit.SetFocus();
    inject::TypeText("q");
    WaitUntilIdle();
    testkit::Click(names.list, {20, row * names.RowHeight() + 2});
    WaitUntilIdle();
    EXPECT_FALSE(names.list.IsAwaitingPause());
    // Two ticks are enough to start a search if the typed text were still waiting.
    for (int tick = 0; tick < 2; ++tick) names.list.SendMessage(WM_TIMER, 1);
    EXPECT_EQ(names.list.GetSelectedText(), std::string(1, char('a' + row)));
  }
}

TEST(EntryListBox, FindsPatterns) {
  Names names(ManyNames(2000));
  // Case doesn't count, "*" stands for any run of characters and "?" for a single one: 1035
  // matches first, then 1075.
  names.edit.SetText("alt.*Quarry.10?5");
  names.list.FindFirst();
  EXPECT_TRUE(names.found);
  EXPECT_EQ(names.list.GetSelectedText(), "alt.aaa.uk.quarry.1035");
  names.list.FindNext();
  EXPECT_EQ(names.list.GetSelectedText(), "alt.aaa.uk.quarry.1075");

  names.edit.SetText("alt.aaa.*walrus");
  // Arranged beforehand, because FindNext doesn't return until the message is closed.
  testkit::WhenIdle([] { inject::PressKey(VK_ESCAPE); });  // "No more matches found"
  names.list.FindNext();
  EXPECT_FALSE(names.found);
  EXPECT_EQ(names.list.GetSelectedText(), "alt.aaa.uk.quarry.1075");
}

TEST(LetterBar, GoesToALetter) {
  Names names(Alphabet());
  const RECT bar = names.letters.GetClientRect();
  // A few pixels into the 17th of 26 equal parts: a bar 260 wide is clicked at 164, within the
  // part from 160 to 170.
  testkit::Click(names.letters, {bar.right * 16 / 26 + 4, 4});
  WaitUntilIdle();
  EXPECT_EQ(names.list.GetSelectedText(), "q");
}

}  // namespace
}  // namespace uikit
