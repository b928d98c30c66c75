#include "uikit/dialogs/progress_box.h"

#include <gtest/gtest.h>

#include <thread>

#include "testkit/windows.h"
#include "uikit/dialogs/alerts.h"

namespace uikit {
namespace {

using testkit::WhenIdle;

HWND FindOpen(unsigned control) {
  for (HWND window = GetTopWindow(GetDesktopWindow()); window; window = GetWindow(window, GW_HWNDNEXT))
    if (IsWindowVisible(window) && GetDlgItem(window, control)) return window;
  return 0;
}
HWND Box() { return FindOpen(322); }
HWND OpenAlert() { return FindOpen(401); }
void Press(HWND dialog, unsigned id) { PostMessage(GetDlgItem(dialog, id), BM_CLICK); }

class ProgressBoxTest : public testing::Test {
 protected:
  ProgressBoxTest() { owner_.Create({.style = WS_POPUP | WS_VISIBLE, .cx = 300, .cy = 200}); }
  ~ProgressBoxTest() override { owner_.DestroyWindow(); }
  CWnd owner_;
};

TEST_F(ProgressBoxTest, ShowsNothingBeforeItsDelay) {
  ProgressBox box(owner_, 0, "Import", "Reading", 60);
  for (int i = 0; i < 10; i++) EXPECT_FALSE(box.Step());
  EXPECT_FALSE(Box());
  EXPECT_TRUE(owner_.IsWindowEnabled());
}

TEST_F(ProgressBoxTest, MakesRoomForAlerts) {
  {
    ProgressBox box(owner_, 0, "Import", "Reading", 0);
    EXPECT_TRUE(Box());
    EXPECT_FALSE(owner_.IsWindowEnabled());
    bool covered = true;
    WhenIdle([&] {
      covered = Box() != 0;
      Press(OpenAlert(), IDOK);
    });
    AlertInfo(0, "", "One message is damaged");
    EXPECT_FALSE(covered);
    EXPECT_TRUE(Box());
  }
  EXPECT_FALSE(Box());
  EXPECT_TRUE(owner_.IsWindowEnabled());
  EXPECT_EQ(GetActiveWindow(), owner_.m_hWnd);
}

// The main thread works on meanwhile, and the alert thread never waits for it.
TEST_F(ProgressBoxTest, MakesRoomForAlertsOfOtherThreads) {
  StartAlertThread();
  ProgressBox box(owner_, 0, "Import", "Reading", 0);
  int answer = 0;
  std::thread worker([&] { answer = AlertAsk(0, "", "Go on?"); });
  while (!OpenAlert()) std::this_thread::yield();
  while (Box()) box.IsCancelled();
  Press(OpenAlert(), IDYES);
  worker.join();
  EXPECT_EQ(answer, IDYES);
  while (!Box()) box.IsCancelled();
  StopAlertThread();
}

TEST_F(ProgressBoxTest, AsksBeforeItIsCancelled) {
  ProgressBox box(owner_, 0, "Import", "Reading", 0);
  for (const unsigned answer : {IDNO, IDYES}) {
    Press(Box(), 323);
    WhenIdle([&] { Press(OpenAlert(), answer); });
    EXPECT_EQ(box.Step(), answer == IDYES);
  }
}

TEST_F(ProgressBoxTest, TellsHowFarItIs) {
  ProgressBox box(owner_, 0, "Import", "", 60);
  constexpr std::uint64_t kLarge = 6'000'000'000;
  box.SetStepText("Reading");
  box.SetTotal(kLarge, 65400);
  for (const auto& [done, text] : {std::pair{kLarge / 2, "Reading (50%)"}, {kLarge, "Reading (99%)"}}) {
    box.ShowDone(done);
    EXPECT_EQ(box.GetText(), text);
  }
}

TEST_F(ProgressBoxTest, LeavesTheProgramsEndInTheQueue) {
  ProgressBox box(owner_, 0, "Import", "Reading", 60);
  PostQuitMessage(7);
  EXPECT_TRUE(box.Step());
  MSG message;
  ASSERT_TRUE(PeekMessage(&message, 0, 0, 0, PM_REMOVE));
  EXPECT_EQ(message.message, unsigned{WM_QUIT});
  EXPECT_EQ(message.wParam, 7u);
}

}  // namespace
}  // namespace uikit
