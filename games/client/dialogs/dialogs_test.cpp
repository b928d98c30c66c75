#include "games/client/dialogs/card_fail_dlg.h"
#include "games/client/testing/client_test.h"
#include "outside/skin/testing/pictures.h"
#include "platform/window/input_clock.h"

namespace games::testing_support {
namespace {

constexpr UINT kRequest = kFirstRequestMessage;

class Probe : public CTSDialog {
 public:
  using CTSDialog::chained_child_;
  using CTSDialog::CheckParentalTime;
  using CTSDialog::CTSDialog;
  using CTSDialog::DestroyChild;
  using CTSDialog::EnableQuit;
  using CTSDialog::PostEvent;

  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override {
    if (message == kUpdateAccessMessage) entry.SetEnabled(wparam);
    if (message == kRequest) return Request("Probe", request);
    return CTSDialog::WindowProc(message, wparam, lparam);
  }
  skin::Form Layout() override { return skin::LobbyPanel(skin::Title("Probe"), {}, {list, entry}, {}); }

  CTSListBox list;
  CTSEditBox entry;
  std::function<void()> request;
};

using Dialogs = ClientTest;

TEST_F(Dialogs, APopupHoldsItsParentAndQuitUntilItHasReported) {
  Probe room(&main_window, kKeptStyle, kIdChatRoom);
  ASSERT_TRUE(room.Create());
  auto* popup = new Probe(&room, kDragStyle | kDisableParentStyle, kIdChatCreate);
  room.chained_child_ = popup;
  ASSERT_TRUE(popup->Create(false));
  EXPECT_EQ(app.open_dialogs, (std::vector{kIdChatRoom, kIdChatCreate}));
  EXPECT_TRUE(app.state.outstanding_calls == 1 && !room.entry.GetEnabled() && !room.IsWindowEnabled());

  popup->SendQuit(1);
  testkit::WaitUntilIdle();
  EXPECT_FALSE(room.chained_child_ || CTSDialog::IsWindowValid(popup));
  EXPECT_TRUE(app.state.outstanding_calls == 0 && room.entry.GetEnabled() && room.IsWindowEnabled());
  EXPECT_TRUE(IsChild(room, GetFocus()));
  room.SendQuit(7);
  testkit::WaitUntilIdle();
  EXPECT_EQ(main_window.reports, (decltype(main_window.reports){{kIdChatRoom, 7}}));
}

TEST_F(Dialogs, APanelIsCountedOnceAndLiesBelowTheBand) {
  Probe panel(&main_window, kPanelStyle | kDisableParentStyle);
  ASSERT_TRUE(panel.Create());
  EXPECT_FALSE(panel.IsWindowVisible());
  for (const CTSDIALOG_ID id : {kIdNoticeBoard, kIdNoticeBoard, kIdDiary}) panel.ShowDialog(id);
  EXPECT_EQ(app.open_dialogs, std::vector{kIdDiary});
  EXPECT_EQ(app.state.outstanding_calls, 1);
  EXPECT_EQ(MapWindowPoint(panel, main_window, {}), (POINT{15, 80}));
  panel.HideDialog();
  panel.HideDialog();
  EXPECT_TRUE(app.open_dialogs.empty() && app.state.outstanding_calls == 0 && !panel.IsWindowVisible());
}

TEST_F(Dialogs, AChildOfADisabledPanelWorksAndTabPassesTheCoveredOne) {
  Probe board(&main_window, kKeptStyle, kIdNoticeBoard), cover(&board, kKeptStyle, kIdNewProposal);
  ASSERT_TRUE(board.Create() && cover.Create(false));
  EXPECT_EQ(WindowFromPoint(cover.list.ClientToScreen({20, 20})), cover.list.m_hWnd);
  board.EnableWindow();
  EXPECT_EQ(GetNextDlgTabItem(main_window, cover.entry, false), cover.list.m_hWnd);
}

TEST_F(Dialogs, AFailedRequestGivesTheDialogBackWithItsFocus) {
  Probe room(&main_window, kKeptStyle, kIdChatRoom);
  ASSERT_TRUE(room.Create());
  room.entry.SetFocus();
  const HWND focus = GetFocus();
  room.request = [&] {
    EXPECT_TRUE(api().busy() && app.state.outstanding_calls == 1);
    ThrowFailException();
  };
  room.PostEvent(kRequest);
  testkit::WaitUntilIdle();
  EXPECT_TRUE(!api().busy() && app.state.outstanding_calls == 0 && room.IsWindowEnabled());
  EXPECT_EQ(GetFocus(), focus);
  room.EnableQuit(QuitCount::kRelease);  // once too often
  EXPECT_EQ(app.state.outstanding_calls, 0);
}

TEST_F(Dialogs, APopupThatBeginsWithARequestGetsTheKeyboardAfterIt) {
  struct Loading : Probe {
    using Probe::Probe;
    bool OnInitDialog() override { return InitDialog() && PostEvent(kRequest); }
  } popup(&main_window, kDragStyle | kKeptStyle);
  popup.request = [] {};
  ASSERT_TRUE(popup.Create());
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetFocus(), popup.list.m_hWnd);
}

TEST_F(Dialogs, ParentalTimeRunsOutOnlyWithAPasswordAndALimit) {
  Probe room(&main_window, kKeptStyle);
  app.settings.parental.weekly_limit = 5;
  EXPECT_FALSE(room.CheckParentalTime());
  app.settings.parental.password = "MUM";
  main_window.minutes_left = 1;
  EXPECT_FALSE(room.CheckParentalTime());
  main_window.minutes_left = 0;
  EXPECT_TRUE(room.CheckParentalTime());
  EXPECT_EQ(boxes.Take().size(), 1u);
}

TEST_F(Dialogs, F1IsTheApplicationsHelpCommand) {
  struct Thread : CWinThread {
    bool OnCmdMsg(const Command& command) override { return asked = command.id == ID_HELP; }
    using CWinThread::TakeThread;
    bool asked = false;
  } thread;
  Probe room(&main_window, kKeptStyle);
  ASSERT_TRUE(room.Create());
  thread.TakeThread();
  room.entry.SetFocus();
  inject::PressKey(VK_F1);
  testkit::WaitUntilIdle();
  EXPECT_TRUE(thread.asked);
}

TEST_F(Dialogs, ABoxThatOpensWhileThePlayerTypesIsNotClosedByTheNextBlank) {
  boxes.Stop();
  Probe room(&main_window, kKeptStyle);
  ASSERT_TRUE(room.Create());
  room.entry.SetFocus();
  CMessageBoxDlg box;
  bool was_open = false;
  const input::OneMoment moment;
  testkit::WhenIdle([&] {
    inject::TypeText("and so \n");
    testkit::WhenIdle([&] {
      was_open = box.m_hWnd;
      box.SendMessage(WM_COMMAND, CMessageBoxDlg::kCloseButton);
    });
  });
  box.Show("The game has been cancelled.", MessageStyle::kBare);
  EXPECT_TRUE(was_open);
}

TEST(EditNumbers, ArePaddedClampedAndChecked) {
  CTSEditBox box;
  SetEditNumber(box, -7, 3);
  EXPECT_EQ(box.GetText(), "-007");
  EXPECT_EQ(ClampEditValue(box, 60), 60u);
  EXPECT_EQ(GetEditNumber(box), 60);
  EXPECT_TRUE(IsValidDate(2000, 2, 29));
  EXPECT_FALSE(IsValidDate(1999, 2, 29) || IsValidDate(2000, 257, 1) || IsValidDate(2000, 1, 0));
}

// Shows a box, and types the text and then the keys into it.
int Answer(CIFMessageBox& box, MessageStyle style, std::string_view typed, std::vector<int> keys) {
  testkit::WhenIdle([&] {
    inject::TypeText(typed);
    testkit::WhenIdle([&] {
      KeepPicture("box" + std::to_string(int(style)), box);
      for (const int key : keys) inject::PressKey(key);
    });
  });
  return box.Show("Parental Control: Please enter your password, so that the limits can be changed.", style);
}

TEST(MessageBox, AnswersByItsStyle) {
  using enum MessageStyle;
  const struct {
    MessageStyle style;
    std::vector<int> keys;
    int result;
  } cases[] = {
      {kQuestion, {VK_ESCAPE, VK_RETURN}, IDYES},
      {kQuestion, {VK_TAB, VK_RETURN}, IDNO},
      {kConfirm, {VK_RETURN}, IDYES},
      {kError, {VK_RETURN}, IDOK},
      {kNotice, {VK_SPACE}, IDOK},
      {kList, {VK_RETURN}, IDOK},
      {kInput, {VK_RETURN, VK_TAB, VK_RETURN}, IDCANCEL},  // OK is disabled while the field is empty.
  };
  CMessageBoxDlg box;
  box.SetList({"SAMPLE", "{c2}WORLD"});
  for (const auto& [style, keys, result] : cases) EXPECT_EQ(Answer(box, style, "", keys), result) << int(style);
  EXPECT_EQ(box.Show("", kNever), 0);
  CCardFailDlg card;
  testkit::WhenIdle([&] { KeepPicture("card_failure", card); });
  EXPECT_EQ(Answer(card, kBare, "", {VK_RETURN}), IDOK);
}

TEST(MessageBox, TakesAPasswordAsItIsStored) {
  CMessageBoxDlg box;
  EXPECT_EQ(Answer(box, MessageStyle::kInput, "top secret 12", {VK_RETURN}), IDOK);
  EXPECT_EQ(box.GetInput(), "TOPSECRE");
}

}  // namespace
}  // namespace games::testing_support
