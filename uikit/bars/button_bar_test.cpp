/*
 * Drives a real frame with a button bar and a status bar by simulated clicks, and checks
 * LayoutButtons by numbers alone. The frame's handlers write the commands they get into a string,
 * which Click hands back and empties, so a check sees only its own click. Find locates the buttons
 * through the help's hit test. After a change of row, WM_IDLEUPDATECMDUI has to follow before a
 * button of the bar reacts.
 */
#include "uikit/bars/button_bar.h"

#include <gtest/gtest.h>

#include "platform/dialogs/dialog_table.h"
#include "platform/frame/frame_wnd.h"
#include "testkit/windows.h"
#include "uikit/bars/progress_status_bar.h"

namespace uikit {
namespace {

using testkit::WaitUntilIdle;

// 1150 stands on two buttons: Enable reaches both, the text from OnUpdateMove only the second.
// 1152 has a picture and no caption.
const DialogTable kReader{
    1283,
    "",
    {.height = 28},
    layout::Button{1150, "Move to\nPending"}.At(1, 3, 43, 22),
    layout::Button{1151, "Delete"}.At(47, 3, 43, 22),
    layout::Button{1150, "Move"}.At(93, 3, 43, 22),
    layout::Custom{1152, "1853"}.At(139, 3, 43, 22),
};
// Its own height is lower than kReader's, yet the bar keeps the same height for it, since the
// first table decides.
const DialogTable kStand{1281, "", {.height = 20}, layout::Button{1160, "Next"}.At(1, 3, 43, 13)};

struct Frame : CFrameWnd {
  const MessageMap& Messages() override {
    // 1151, 1152 and 1160 have no update handler; an idle update makes them clickable just because
    // this range handles them.
    static const MessageMap map{CFrameWnd::Messages(),
                                {OnCommandRange(1150, 1160, &Frame::OnSome), OnUpdate(1150, &Frame::OnUpdateMove)}};
    return map;
  }
  void OnSome(UINT id) { commands += std::to_string(id) + " "; }
  void OnUpdateMove(CCmdUI& ui) {
    ui.Enable(can_move);
    ui.SetText("&Shift");
  }
  std::string commands;
  bool can_move = true;
  ButtonBar buttons;
  ProgressStatusBar status;
};

class BarTest : public testing::Test {
 protected:
  BarTest() {
    RegisterStandardControls();
    frame_ = new Frame;
    frame_->Create({.name = "Bars", .style = WS_OVERLAPPEDWINDOW, .cx = 600, .cy = 300});
    frame_->ShowWindow(SW_SHOW);
  }
  ~BarTest() override { frame_->DestroyWindow(); }

  void ShowButtons() {
    constexpr unsigned kTables[] = {1283, 1281};
    ASSERT_TRUE(frame_->buttons.Create(*frame_, kTables));
    Activate(1283);
  }
  void Activate(unsigned table) {
    frame_->buttons.Activate(table);
    EXPECT_EQ(Click(frame_->buttons, {10, 20}), "");  // nobody was asked yet
    frame_->buttons.SendMessage(WM_IDLEUPDATECMDUI, true);
  }
  std::string Click(HWND bar, POINT at) {
    testkit::Click(bar, at);
    // The command is posted, not sent, so it arrives only once the queue has run.
    WaitUntilIdle();
    return std::exchange(frame_->commands, "");
  }
  // Where the bar's buttons with a command stand, asked as the help does.
  POINT Find(unsigned command) {
    for (int x = 0; x < 500; x++) {
      const POINT point{x, 20};
      // The first hit is the button's left edge, and 10 further lies inside it. If two buttons
      // have the command, this is the left one.
      if (frame_->buttons.SendMessage(WM_HELPHITTEST, 0, MAKELPARAM(point.x, point.y)) == LRESULT(0x10000 + command))
        return {x + 10, 20};
    }
    return {-1, -1};
  }

  Frame* frame_;
};

TEST_F(BarTest, PostsTheCommandWhenTheMouseIsReleasedOnTheButton) {
  ShowButtons();
  ButtonBar& bar = frame_->buttons;
  const POINT remove = Find(1151), picture = Find(1152);
  EXPECT_EQ(Click(bar, remove), "1151 ");
  EXPECT_EQ(Click(bar, picture), "1152 ");

  const POINT on = bar.ClientToScreen(remove), off = bar.ClientToScreen({remove.x, 200});
  // Drags to each point in turn and releases at the last. The capture must stay with the bar while
  // the pointer is off it, or the button would miss the way back.
  const auto drag = [&](std::initializer_list<POINT> points) {
    inject::PressMouse(on);
    for (POINT point : points) {
      inject::MoveMouse(point);
      WaitUntilIdle();
    }
    EXPECT_EQ(GetCapture(), bar.m_hWnd);
    inject::ReleaseMouse(*(points.end() - 1));
    WaitUntilIdle();
    EXPECT_FALSE(GetCapture());
    return std::exchange(frame_->commands, "");
  };
  EXPECT_EQ(drag({off}), "");
  EXPECT_EQ(drag({off, on}), "1151 ");
}

TEST_F(BarTest, AsksTheCommandsForTheirState) {
  ShowButtons();
  const POINT move = Find(1150);
  EXPECT_EQ(Click(frame_->buttons, move), "1150 ");
  frame_->can_move = false;
  frame_->buttons.SendMessage(WM_IDLEUPDATECMDUI, true);
  EXPECT_EQ(Click(frame_->buttons, move), "");
}

TEST_F(BarTest, ShowsTheRowOfTheActiveWindow) {
  ShowButtons();
  ButtonBar& bar = frame_->buttons;
  const int height = Height(bar.GetWindowRect());
  EXPECT_GT(height, 30);
  Activate(1281);
  EXPECT_EQ(Click(bar, Find(1160)), "1160 ");
  EXPECT_EQ(Height(bar.GetWindowRect()), height);
  // x = 400 is right of the row's single button, so the table's number comes back instead of a
  // command.
  EXPECT_EQ(bar.SendMessage(WM_HELPHITTEST, 0, MAKELPARAM(400, 20)), 0x10000 + 1281);
  bar.Activate(77);  // of another bar
  EXPECT_EQ(bar.shown(), 1281u);
  bar.Activate(0);
  EXPECT_FALSE(bar.IsWindowVisible());

  constexpr unsigned kMissing[] = {1283, 99};
  EXPECT_FALSE(ButtonBar().Create(*frame_, kMissing));
}

TEST(LayoutButtons, MovesTheOthersAlongWithLargerPictures) {
  const auto layout = [](std::vector<ButtonPlace> places, int height, int table_height) {
    height = LayoutButtons(places, height, table_height);
    std::string text = std::to_string(height);
    for (const auto& [r, picture] : places)
      text += " " + std::to_string(r.left) + "," + std::to_string(r.top) + "," + std::to_string(r.right) + "," +
              std::to_string(r.bottom);
    return text;
  };
  // A picture of exactly the place's size changes nothing, so the table's height of 30 comes back.
  EXPECT_EQ(layout({{{2, 4, 42, 24}, {40, 20}}, {{50, 4, 90, 24}, {}}}, -1, 30), "30 2,4,42,24 50,4,90,24");
  EXPECT_EQ(layout({{{2, 4, 42, 24}, {80, 40}}, {{50, 4, 90, 24}, {}}}, -1, 30), "48 2,8,82,48 98,8,138,28");
  EXPECT_EQ(layout({{{2, 4, 42, 24}, {}}, {{50, 4, 90, 24}, {}}}, 40, 0), "40 2,10,42,30 50,10,90,30");
  // The lower button keeps its left edge. The gap of 2 doubles with the height of the button
  // above, so the group is 20 + 4 + 10 = 34 high and begins at (40 - 34) / 2 = 3.
  EXPECT_EQ(layout({{{2, 2, 42, 12}, {80, 20}}, {{2, 14, 42, 24}, {}}}, 40, 0), "40 2,3,82,23 2,27,42,37");
}

TEST_F(BarTest, StatusPanesFitTheirTextsAndTakeClicks) {
  ProgressStatusBar& bar = frame_->status;
  ASSERT_TRUE(bar.Create(frame_->m_hWnd, 4, CBRS_BOTTOM, AFX_IDW_STATUS_BAR));
  const int plain = bar.CalcFixedLayout(true, true).cy;
  bar.SetPane(0, SBPS_NORMAL, {"&7", "10000 messages"});
  bar.SetPane(1, SBPS_NORMAL, {"10000 messages"});
  bar.SetPane(2, SBPS_STRETCH, {""});
  // The short text doesn't narrow pane 0: the longer of its two texts sets the width.
  EXPECT_EQ(bar.GetPaneInfo(0).width, bar.GetPaneInfo(1).width);

  CComboBox combo;
  ASSERT_TRUE(bar.AddComboBox(combo, CBS_DROPDOWNLIST, 2540));
  combo.AddString("Everyone in the house");
  combo.SetCurSel(0);
  bar.SizePaneToText(3, combo);
  HotSpot tags(1155);
  bar.AddItem(tags, 1, 27777);
  frame_->RecalcLayout();
  WaitUntilIdle();
  EXPECT_GE(bar.CalcFixedLayout(true, true).cy, Height(combo.GetWindowRect()));
  EXPECT_GT(bar.CalcFixedLayout(true, true).cy, plain - 4);
  EXPECT_EQ(combo.GetWindowRect().left, bar.ClientToScreen({bar.GetItemRect(3).left, 0}).x);

  const POINT at{bar.GetItemRect(1).left + 5, 10};
  EXPECT_EQ(Click(bar, at), "");  // disabled at first
  tags.Enable(true);
  EXPECT_EQ(Click(bar, at), "1155 ");
  // x = 2 is in pane 0, which has no hot spot.
  EXPECT_EQ(Click(bar, {2, 10}), "");
}

}  // namespace
}  // namespace uikit
