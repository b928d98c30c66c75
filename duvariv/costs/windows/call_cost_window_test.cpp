/*
 * Drives the call cost window in the running program through commands, keys and scripted dialogs,
 * and reads the results from the status bar, the clipboard, the alerts and the ledger. SetUp opens
 * the window; document() and frame() look it up anew at each use and need it to be open. Import
 * supplies the three records that several tests start from.
 */
#include "core/app/user_rights.h"
#include "duvariv/costs/windows/callcost_frame.h"
#include "duvariv/costs/windows/callcost_view.h"
#include "duvariv/costs/windows/cost_commands.h"
#include "duvariv/shell/testing/program_fixture.h"
#include "platform/window/clipboard.h"
#include "testkit/scripted_dialogs.h"

namespace duvariv {
namespace {

using testing::HasSubstr;

// Two calls and a summary. 90061 seconds are 25 hours, a minute and a second, shown as 25:01:01
// for the summary but as 1:01:01:01 for the call. The calls have no cost here, so it must come
// from a tariff.
constexpr char kRows[] =
    "4,3,1999,12,0,0,123,120,,\"Sample carrier, local calls\",1,OK\r\n"
    "5,3,1999,9,0,0,456,90061,,(unknown),7,incomplete\r\n"
    "28,2,1999,0,0,0,,90061,1234.5,(free),1,,summary,1,2,1999,minimum\r\n";

class CallCostWindowTest : public ProgramFixture {
 protected:
  void SetUp() override {
    Configure();
    ASSERT_TRUE(Start());
    RunCommand(command::kCallCosts);
    ASSERT_EQ(IdDocument::All<CallcostDoc>().size(), 1u);
  }

  static CallcostDoc& document() { return *IdDocument::All<CallcostDoc>().at(0); }
  static CallcostFrame& frame() { return static_cast<CallcostFrame&>(*document().frame()); }
  void Run(unsigned command) {
    frame().PostMessage(WM_COMMAND, command);
    Settle();
  }
  void Import() {
    folder.Write("calls.csv", kRows);
    // Set before the command runs, because the import asks for its file while Run is still
    // waiting.
    user.file = {[&](FileDialogState& state) {
      state.folder = folder.path();
      state.name = "calls.csv";
      state.path = folder.Path("calls.csv");
      return DialogEvent::kAccepted;
    }};
    Run(command::kImportCalls);
    frame().SetFocus();  // the desktop does this when a real dialog closes
  }
  void Key(int key, unsigned modifiers = 0) {
    Press(key, modifiers);
    bool is_done = false;
    // Waits until the program has nothing left to do, so the checks that follow see the effect of
    // the key.
    testkit::WhenIdle([&] { is_done = true; });
    ASSERT_TRUE(Eventually([&] { return is_done; }));
  }
  static std::string Status() {
    const CStatusBar& bar = frame().status_bar();
    return bar.GetPaneText(CallStatusBar::kTotal) + " " + bar.GetPaneText(CallStatusBar::kCost) +
           bar.GetPaneText(CallStatusBar::kSelection);
  }

  testkit::ScriptedDialogs user;
};

TEST_F(CallCostWindowTest, ImportsSelectsCopiesAndSavesOnClosing) {
  Import();
  EXPECT_THAT(alerts, HasSubstr("2 records imported"));
  Key(VK_HOME);
  Key(VK_DOWN, MK_SHIFT);
  // The summary of 28 February comes first, so the two rows add up to 25:01:01 + 0:02:00 and
  // 12.345 + 0.079.
  EXPECT_EQ(Status(), "25:03:01 >12.424 1 record(s) and 1 summary record(s)");

  Run(command::kSelectAllCalls);
  Run(ID_EDIT_COPY);
  ASSERT_TRUE(OpenClipboard(frame()));
  EXPECT_EQ(GetClipboardData(CF_TEXT),
            "01/02/99 ->\t28/02/99 SUMMARY\t25:01:01\t>12.345\tann\t(free)\t\r\n"
            "OK\t04/03/99 12:00\t123\t0:02:00\t0.079\tann\tSample carrier, local calls\t\r\n"
            "incomplete\t05/03/99 9:00\t456\t1:01:01:01\t?\tUser 7\t(unknown)\t\r\n");
  CloseClipboard();

  // Alt+N opens a menu, and the two keys after it pick the entry that switches to summaries.
  Key('N', inject::kAlt);
  Key(VK_DOWN);
  Key(VK_RETURN);
  Key('A', MK_CONTROL);
  // Twice 90061 and 120 seconds make 50:04:02. The call without a known cost adds nothing to the
  // sum.
  EXPECT_EQ(Status(), "50:04:02 >12.424 3 summary record(s)");

  Run(command::kSortByCost);
  Run(command::kCloseWindow);
  EXPECT_TRUE(IdDocument::All().empty());
  RunCommand(command::kCallCosts);
  RunCommand(command::kCallCosts);
  EXPECT_EQ(IdDocument::All().size(), 1u);
  EXPECT_EQ(document().ledger().rows().size(), 3u);
  EXPECT_EQ(document().ledger().settings().sort, SortKey::kCost);
}

// The layout is read when the window opens and written when it closes, so each value goes through
// both before it is compared. In the second case 10 is taken off the positions and the last is cut
// to 30000; a list that is out of order, too short or empty gives way to the usual one.
TEST_F(CallCostWindowTest, ColumnsStayWhereTheyWereLeft) {
  constexpr char kUsual[] = "{0,85,235,340,410,475,565}";
  ProfileFile& settings = GetConfiguration().settings();
  for (const auto& [stored, kept] : {
           std::pair{"{0,90,235,340,410,475,600}", "{0,90,235,340,410,475,600}"},
           std::pair{" { 10, 90 ,235,340,410,475,99999}", "{0,80,225,330,400,465,30000}"},
           std::pair{"{0,90,80,340,410,475,600}", kUsual},
           std::pair{"{0,90,235,340,410,475}", kUsual},
           std::pair{"", kUsual},
       }) {
    Run(command::kCloseWindow);
    settings.SetString(kCostSection, "", "Columns", stored);
    RunCommand(command::kCallCosts);
    Run(command::kCloseWindow);
    EXPECT_EQ(settings.GetString(kCostSection, "", "Columns"), kept) << stored;
    // Opened again, since the next round begins by closing the window.
    RunCommand(command::kCallCosts);
  }
}

TEST_F(CallCostWindowTest, ACallThatEndsAppearsAtOnceAndSurvivesTheSaveAtExit) {
  Import();
  GoOnline();
  ASSERT_TRUE(Eventually([] { return GetOnlineState().IsOnline(); }));
  GetOnlineState().Disconnect(OnlineState::Tools::kCloseUnasked);
  ASSERT_TRUE(Eventually([] { return document().ledger().rows().size() == 4; }));
  EXPECT_EQ(document().ledger().rows().back()->cost, 0);
  // The window is still open with an unsaved import, so the exit has to store those records as
  // well as the new one.
  Exit();

  ASSERT_TRUE(Start());
  RunCommand(command::kCallCosts);
  EXPECT_EQ(document().ledger().rows().size(), 4u);
}

TEST_F(CallCostWindowTest, CommandsWithoutTheirSelectionOrTheirRightDoNothing) {
  Import();
  alerts.clear();
  for (const unsigned id :
       {command::kSummariseCalls, command::kDeleteSelectedCalls, command::kDeleteCallsUpTo, command::kChangeCarrier})
    Run(id);
  GetUserRights().SignOn(2, 0);
  for (const unsigned id :
       {command::kSaveCalls, command::kCallExpiry, command::kDiallingDelays, command::kConnectionCarriers})
    Run(id);
  EXPECT_EQ(alerts, "");
  // Still changed, which shows that the save was refused too.
  EXPECT_TRUE(document().ledger().is_changed());
}

TEST_F(CallCostWindowTest, WhoMayNotSaveIsToldWhenTheWindowCloses) {
  GetUserRights().SignOn(2, 0);
  // Closing without changes brings no warning, even for a user who may not save.
  Run(command::kCloseWindow);
  RunCommand(command::kCallCosts);
  EXPECT_EQ(alerts, "");
  Import();
  alerts.clear();
  Run(command::kCloseWindow);
  EXPECT_THAT(alerts, HasSubstr("were not kept"));
}

TEST_F(CallCostWindowTest, TheProgramStaysOnlineWhileADialogOfTheWindowIsOpen) {
  GoOnline();
  ASSERT_TRUE(Eventually([] { return GetOnlineState().IsOnline(); }));
  // Queued before the command, since the dialog is open while Run is waiting.
  testkit::WhenIdle([] {
    const HWND dialog = GetActiveWindow();
    GetMainFrame()->SendMessage(WM_CLOSE);
    EXPECT_TRUE(GetOnlineState().IsOnline());
    PostMessage(dialog, WM_COMMAND, IDCANCEL);
  });
  Run(command::kCallExpiry);
}

TEST_F(CallCostWindowTest, BillingDatesAreCheckedAsTheyAreAdded) {
  constexpr unsigned kAtBillingDates = 2823, kDay = 2826, kMonth = 2827, kYear = 2828, kAdd = 2829;
  testkit::WhenIdle([] {
    const HWND dialog = GetActiveWindow();
    SendMessage(GetDlgItem(dialog, kAtBillingDates), BM_CLICK);
    SendMessage(GetDlgItem(dialog, kMonth), CB_SETCURSEL, 1);
    SetDlgItemText(dialog, kYear, "2001");
    // February has no 31st, 32 is out of range and the second 15 is a duplicate, so 15 and 3
    // remain. They are kept in order of date, each as the last second of its day.
    for (const char* day : {"31", "32", "15", "15", "3"}) {
      SetDlgItemText(dialog, kDay, day);
      SendMessage(dialog, WM_COMMAND, kAdd);
    }
    SendMessage(dialog, WM_COMMAND, IDOK);
  });
  Run(command::kSubtotals);
  EXPECT_EQ(alerts,
            "Subtotals: Invalid date: 31 Feb 2001\nSubtotals: The day field must be in the range 1 to 31\n"
            "Subtotals: The date '15 Feb 2001' is already in the list\n");
  EXPECT_THAT(document().ledger().settings().grouping.billing_dates,
              testing::ElementsAre(TimeValue::FromFields(2001, 2, 3, 23, 59, 59),
                                   TimeValue::FromFields(2001, 2, 15, 23, 59, 59)));
}

}  // namespace
}  // namespace duvariv
