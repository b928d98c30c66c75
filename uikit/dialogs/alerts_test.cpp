/*
 * Checks the alerts on real windows, with the test in the part of the user. A call that shows a
 * box returns only when it is answered, so a test first queues the answer with WhenIdle, to run
 * inside the box's message loop, or gives it from a second thread. The keyboard tests either
 * inject keys or hand PreTranslateMessage messages with made-up times, which saves waiting. Tests
 * with several threads start the alert thread first, which makes the test's own thread the main
 * one.
 */
#include "uikit/dialogs/alerts.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <future>
#include <thread>

#include "platform/base/clock.h"
#include "platform/frame/wnd.h"
#include "platform/window/display_driver.h"
#include "platform/window/key_flags.h"
#include "testkit/windows.h"
#include "uikit/dialogs/busy_box.h"
#include "uikit/dialogs/typing_guard.h"

namespace uikit {
namespace {

using testkit::WhenIdle;

// Goes through the top-level windows from the uppermost down. A visible window with a control 401,
// the one that holds the text, is taken for an alert.
std::vector<HWND> OpenAlerts() {
  std::vector<HWND> found;
  for (HWND window = GetTopWindow(GetDesktopWindow()); window; window = GetWindow(window, GW_HWNDNEXT))
    if (IsWindowVisible(window) && GetDlgItem(window, 401)) found.push_back(window);
  return found;
}

// Also from a thread that serves no messages.
HWND WaitForAlert() {
  // There is no time limit: a test whose alert fails to appear hangs here.
  for (;;) {
    if (const auto open = OpenAlerts(); !open.empty()) return open.front();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

// Posts the click, so it works from any thread and returns before the alert has handled it.
// ASSERT_TRUE leaves only this function, so the test goes on after a missing button.
void Press(HWND alert, unsigned id) {
  const HWND button = GetDlgItem(alert, id);
  ASSERT_TRUE(button) << id;
  PostMessage(button, BM_CLICK);
}

struct ReadsAtOnce {
  ReadsAtOnce() { SetAlertReadingTime(0); }
  ~ReadsAtOnce() { SetAlertReadingTime(usual); }
  // Members are initialised before the constructor's body runs, so this keeps the time from before
  // it was set to 0.
  const DWORD usual = GetAlertReadingTime();
};

// Declared first in a test, it is destroyed last. Futures from std::async wait in their
// destructors, and the alerts they wait for still need the thread.
struct AlertThread {
  AlertThread() { StartAlertThread(); }
  ~AlertThread() { StopAlertThread(); }
};

TEST(Alerts, AnswerTheButton) {
  struct Case {
    std::function<int()> show;
    unsigned press;
    int answer;
  };
  // The third case presses a button with the caption of IDNO and yet gets 411, because own buttons
  // answer by position. The fourth shows that the added Cancel keeps IDCANCEL beside them.
  for (const Case& c : {
           Case{[] { return AlertAsk(0, "Delete", "Delete this message?"); }, IDNO, IDNO},
           Case{[] { return AlertBoxId(0, MB_YESNOCANCEL | MB_ICONQUESTION, 29248, "?"); }, IDCANCEL, IDCANCEL},
           Case{[] { return AlertChoice(0, MB_ICONSTOP, true, "", "?", 27780, IDNO); }, kAlertSecond, kAlertSecond},
           Case{[] { return AlertChoiceText(0, 0, true, "", "?", {"Keep\n&both"}); }, IDCANCEL, IDCANCEL},
       }) {
    WhenIdle([&] { Press(WaitForAlert(), c.press); });
    EXPECT_EQ(c.show(), c.answer);
  }
}

TEST(Alerts, UseTheKeyboard) {
  const ReadsAtOnce user;
  // Enter takes the default button, here the second and so No; Escape takes Cancel; the letter
  // takes the button whose caption marks it.
  for (const auto& [key, answer] :
       {std::pair{int{VK_RETURN}, int{IDNO}}, {int{VK_ESCAPE}, int{IDCANCEL}}, {int{'Y'}, int{IDYES}}}) {
    WhenIdle([&, key = key] { inject::PressKey(key); });
    EXPECT_EQ(AlertBoxText(0, MB_YESNOCANCEL | MB_DEFBUTTON2, "", "Save the changes?"), answer) << key;
  }
}

TEST(Alerts, TakeEnterThoughTheFocusWasLost) {
  const ReadsAtOnce user;
  WhenIdle([] {
    // Runs once the box is up, so the key finds no focused window and must still reach the default
    // button.
    SetFocus(0);
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(AlertBoxText(0, MB_YESNO | MB_DEFBUTTON2, "", "Delete everything?"), IDNO);
}

// `courses` holds keys of somebody who is typing on, which must not answer; `answers` holds keys
// that must answer No. The pauses add up to message times, so nothing really sleeps.
TEST(Alerts, TellAnswersFromWhatSomebodyTypesOn) {
  struct Key {
    DWORD pause;  // in milliseconds before it
    UINT message;
    WPARAM code;
    LPARAM flags = 0;
  };
  // KF_REPEAT belongs to the high word of lParam, hence the shift; it marks a key that was down
  // already.
  constexpr LPARAM kHeld = LPARAM{KF_REPEAT} << 16;
  // With the usual 300 ms, `soon` is 150 and `later` 600, one inside the reading time and one well
  // past it.
  const DWORD quiet = GetAlertReadingTime(), soon = quiet / 2, later = 2 * quiet;
  const std::vector<Key> courses[]{
      {{0, WM_CHAR, 'y'}, {1, WM_CHAR, 'e'}, {1, WM_KEYDOWN, VK_RETURN}},
      {{soon, WM_KEYDOWN, VK_SPACE}, {soon, WM_KEYDOWN, VK_RETURN}, {soon, WM_KEYDOWN, VK_SPACE}},
      {{later, WM_CHAR, 't'}, {1, WM_CHAR, 'y'}, {1, WM_KEYDOWN, VK_RETURN}},
      {{later, WM_CHAR, 'm'}, {later, WM_CHAR, 'y'}, {1, WM_KEYDOWN, VK_RETURN}},  // slowly
      // a line, a moment's thought, and the next one
      {{0, WM_CHAR, 'a'}, {1, WM_CHAR, 'b'}, {later, WM_KEYDOWN, VK_RETURN}, {1, WM_KEYDOWN, VK_RETURN}},
      {{0, WM_CHAR, 'a'}, {1, WM_CHAR, 'b'}, {later, WM_CHAR, 'y'}, {soon, WM_KEYDOWN, VK_SPACE}},
      {{0, WM_CHAR, 'a'}, {1, WM_CHAR, 'b'}, {1, WM_KEYDOWN, VK_RETURN}, {later, WM_KEYDOWN, VK_RETURN, kHeld}},
      // on through the fields of a letter, or through a list
      {{0, WM_CHAR, 'a'}, {1, WM_KEYDOWN, VK_TAB}, {1, WM_CHAR, 'b'}, {1, WM_KEYDOWN, VK_RETURN}},
      {{soon, WM_KEYDOWN, VK_DOWN}, {soon, WM_KEYDOWN, VK_DOWN}, {soon, WM_KEYDOWN, VK_RETURN}},
  };
  // The second course puts its letter exactly at the end of the reading time, which is late
  // enough. In the last one the early letter is dropped, Tab at 600 ms moves from Yes to No, and
  // Enter at 1200 ms presses it.
  const std::vector<Key> answers[]{
      {{0, WM_CHAR, 'a'}, {1, WM_CHAR, 'b'}, {later, WM_CHAR, 'n'}, {later, WM_CHAR, 'n'}, {1, WM_KEYDOWN, VK_RETURN}},
      {{quiet, WM_CHAR, 'n'}},
      {{soon, WM_CHAR, 'n'}, {soon, WM_CHAR, 'n'}},
      {{0, WM_CHAR, 'n'}, {later, WM_KEYDOWN, VK_TAB}, {later, WM_KEYDOWN, VK_RETURN}}};
  for (const std::vector<Key>& course : answers) {
    WhenIdle([&] {
      CWnd* const alert = CWnd::FromHandle(WaitForAlert());
      // Taken after the box has appeared, so every pause counts from a moment when it was visible.
      DWORD time = GetTickCount();
      for (const Key& key : course)
        alert->PreTranslateMessage(
            {.hwnd = GetFocus(), .message = key.message, .wParam = key.code, .time = time += key.pause});
    });
    EXPECT_EQ(AlertAsk(0, "", "Delete everything?"), IDNO) << &course - answers;
  }
  // These boxes have a Cancel button, which none of the keys would press. Any other result means
  // that a key got through.
  for (const std::vector<Key>& course : courses) {
    unsigned marked = 0;
    WhenIdle([&] {
      const HWND alert = WaitForAlert();
      DWORD time = GetTickCount();
      for (const Key& key : course)
        CWnd::FromHandle(alert)->PreTranslateMessage({.hwnd = GetFocus(),
                                                      .message = key.message,
                                                      .wParam = key.code,
                                                      .lParam = key.flags,
                                                      .time = time += key.pause});
      // Yes has the focus at first. If it still has, Tab and the arrows were dropped too and no
      // later Enter can hit another button.
      marked = unsigned(GetDlgCtrlID(GetFocus()));
      // Queued once more, so that whatever the keys set off is handled first. If they closed the
      // box, there is nothing left to cancel and the wrong answer shows up below.
      WhenIdle([alert] {
        if (IsWindowVisible(alert)) Press(alert, IDCANCEL);
      });
    });
    EXPECT_EQ(AlertBoxText(0, MB_YESNOCANCEL, "", "Delete everything?"), IDCANCEL) << &course - courses;
    EXPECT_EQ(marked, unsigned{IDYES}) << &course - courses;
  }
}

TEST(TypingGuard, WaitsUntilWhoeverWasWritingPauses) {
  // Only differences of time matter. With 300 ms the box appears at 3000; a key at 3600 is dropped
  // and one at 4200 is let through.
  const DWORD quiet = GetAlertReadingTime(), opened = 10 * quiet;
  for (const auto& [message, code] : {std::pair{WM_CHAR, 'y'}, {WM_KEYDOWN, VK_RETURN}, {WM_KEYDOWN, VK_SPACE}}) {
    // Each call makes a new guard, so one key can't influence the verdict on the next.
    const auto drops = [&, message, code](DWORD later) {
      TypingGuard typing;
      typing.Open(opened - 1);
      typing.Show(opened);
      return typing.Drops({.message = UINT(message), .wParam = WPARAM(code), .time = opened + later});
    };
    EXPECT_TRUE(drops(2 * quiet)) << code;
    EXPECT_FALSE(drops(4 * quiet)) << code;
  }
}

TEST(Alerts, IgnoreTheTextForACommandOfAnotherWindow) {
  for (const WPARAM first : {WPARAM{VK_TAB}, WPARAM{VK_SPACE}}) {
    WhenIdle([first] {
      const HWND alert = WaitForAlert();
      inject::PressKey('E', MK_CONTROL);
      // Waits until Ctrl+E has been handled, since the guard must know of it before the other keys
      // come.
      WhenIdle([=] {
        // With 300 ms the keys come 600 and 900 ms after this moment, so it isn't the reading time
        // alone that holds them back.
        DWORD time = GetTickCount() + GetAlertReadingTime();
        for (const WPARAM key : {first, WPARAM{VK_RETURN}})
          CWnd::FromHandle(alert)->PreTranslateMessage(
              {.hwnd = GetFocus(), .message = WM_KEYDOWN, .wParam = key, .time = time += GetAlertReadingTime()});
        WhenIdle([alert] {
          if (IsWindowVisible(alert)) Press(alert, IDCANCEL);
        });
      });
    });
    EXPECT_EQ(AlertBoxText(0, MB_YESNOCANCEL, "", "Delete everything?"), IDCANCEL) << first;
  }
}

TEST(Alerts, IgnoreWhatWasTypedBefore) {
  // Without a reading time, only the distinction between old and new key presses can keep the box
  // open.
  const ReadsAtOnce user;
  // The blank is pressed in the frame and held while the box opens. Its release may reach either
  // window, and neither may make the box take it for a click.
  for (const bool frame_sees_release : {false, true}) {
    CWnd frame;
    frame.Create({.style = WS_POPUP | WS_VISIBLE, .cx = 100, .cy = 100});
    testkit::WaitUntilIdle();
    inject::PressKey(VK_RETURN);                                            // too early
    input::KeyEvent(frame, {.code = VK_SPACE, .text = " ", .down = true});  // and held
    int answered_early = 0;
    WhenIdle([&] {
      const HWND alert = WaitForAlert();
      input::KeyEvent(alert, {.code = VK_SPACE, .text = " ", .down = true, .repeated = true});
      input::KeyEvent(frame_sees_release ? frame.m_hWnd : alert, {.code = VK_SPACE, .down = false});
      // By now the repeated blank and its release are handled. Only the fresh press that follows
      // may answer, and it takes Yes, which has the focus.
      WhenIdle([&, alert] {
        answered_early = !IsWindowVisible(alert);
        inject::PressKey(VK_SPACE);
      });
    });
    EXPECT_EQ(AlertAsk(frame, "", "Delete everything?"), IDYES);
    EXPECT_FALSE(answered_early);
    frame.DestroyWindow();
  }
}

// The main thread is busy meanwhile and serves no messages.
TEST(Alerts, ComeFromManyThreadsOneAtATime) {
  // Makes this thread the main one, so the six others have to go through the alert thread.
  const AlertThread alert_thread;
  std::vector<std::future<int>> answers;
  for (unsigned i = 0; i < 6; i++)
    answers.push_back(std::async(std::launch::async, [i] {
      return AlertChoiceText(0, 0, false, "", AlertRequest(std::string(1, char('0' + i))), {"A", "B", "C"});
    }));
  for (unsigned i = 0; i < 6; i++) {
    const HWND alert = WaitForAlert();
    // All six callers may be waiting, but only the one that holds `showing` has a box.
    EXPECT_EQ(OpenAlerts().size(), 1u);
    const std::string text = GetWindowText(GetDlgItem(alert, 401));
    // The boxes come in no fixed order, so the digit, at index 1 of the control's text, tells
    // which caller this is: 4 gets 411. The old window must be gone before the next round, or
    // WaitForAlert would find it again.
    Press(alert, kAlertFirst + unsigned(text.at(1) - '0') % 3);
    while (IsWindow(alert)) std::this_thread::yield();
  }
  for (unsigned i = 0; i < 6; i++) EXPECT_EQ(answers[i].get(), int(kAlertFirst + i % 3));
}

TEST(Alerts, LetTheMainWindowPaintWhileAnotherThreadsIsUp) {
  const AlertThread alert_thread;
  struct Frame : CWnd {
    const MessageMap& Messages() override {
      static const MessageMap map{CWnd::Messages(), {On(WM_PAINT, &Frame::OnPaint)}};
      return map;
    }
    void OnPaint() {
      // CPaintDC validates the window. Without it WM_PAINT would keep coming and PaintWindows
      // would not end.
      CPaintDC dc(*this);
      painted++;
    }
    // Atomic, because the main thread counts while the user's thread watches.
    std::atomic<int> painted = 0;
  } frame;
  frame.Create({.style = WS_POPUP | WS_VISIBLE, .cx = 100, .cy = 100});
  auto other = std::async(std::launch::async, [] { return AlertAsk(0, "", "First?"); });
  // Makes sure that the first alert is up, and `showing` taken, before the main thread asks.
  const HWND first = WaitForAlert();
  // The user needs a thread, as the main one is held up in RunAlert. The first box is answered
  // only after a paint, so the test would hang if the waiting main thread didn't paint.
  auto user = std::async(std::launch::async, [&] {
    frame.Invalidate();
    for (const int before = frame.painted; frame.painted == before;) std::this_thread::yield();
    Press(first, IDNO);
    while (IsWindow(first)) std::this_thread::yield();
    Press(WaitForAlert(), IDYES);
  });
  EXPECT_EQ(AlertAsk(frame, "", "Second?"), IDYES);
  EXPECT_EQ(other.get(), IDNO);
  user.get();
  frame.DestroyWindow();
}

// A record file asks in the midst of its work, while an alert of the main thread is up.
TEST(Alerts, BlockTheMainThreadWhenAsked) {
  const AlertThread alert_thread;
  int inner = 0;
  WhenIdle([&] {
    const HWND outer = WaitForAlert();
    // The main thread handles no messages during the blocking call, so the inner box has to be
    // answered from elsewhere.
    std::thread user([&] {
      while (OpenAlerts().size() < 2) std::this_thread::yield();
      for (HWND alert : OpenAlerts()) {
        if (alert == outer) continue;
        EXPECT_TRUE(GetWindowExStyle(alert) & WS_EX_TOPMOST);
        Press(alert, IDRETRY);
      }
    });
    // Called from inside the outer alert's loop. That alert let go of `showing` before it
    // appeared, or this call would wait for ever.
    inner = RunAlert("The file is in use", {.style = MB_RETRYCANCEL, .blocking = true});
    user.join();
    Press(outer, IDYES);
  });
  EXPECT_EQ(AlertAsk(0, "", "Go on?"), IDYES);
  EXPECT_EQ(inner, IDRETRY);
}

// The other thread may ask in the midst of a change to files that the main thread's windows go on reading.
TEST(Alerts, OfOtherThreadsComeOverOneOfTheMainThread) {
  const AlertThread alert_thread;
  WhenIdle([] {
    const HWND first = WaitForAlert();
    auto other = std::async(std::launch::async, [] { return AlertAsk(0, "", "The disk is full. Try again?"); });
    while (OpenAlerts().size() < 2) std::this_thread::yield();
    for (const HWND alert : OpenAlerts())
      if (alert != first) Press(alert, IDNO);
    // Holds up the main thread inside its own alert. The other alert must get its answer without
    // any help from here.
    EXPECT_EQ(other.get(), IDNO);
    Press(first, IDYES);
  });
  EXPECT_EQ(AlertAsk(0, "", "Go on?"), IDYES);
}

// Covers the three states a caller can be in when the thread ends: its box is up, it waits for its
// turn, or it asks afterwards.
TEST(Alerts, AreCancelledWhenTheThreadEnds) {
  StartAlertThread();
  auto shown = std::async(std::launch::async, [] { return AlertAsk(0, "", "Shown"); });
  WaitForAlert();
  // Whether this call gets to the lock before or after the stop is left open, as both must end in
  // Cancel.
  auto waiting = std::async(std::launch::async, [] { return AlertAsk(0, "", "Waiting"); });
  StopAlertThread();
  EXPECT_EQ(shown.get(), IDCANCEL);
  EXPECT_EQ(waiting.get(), IDCANCEL);
  // Asked on another thread, because the main thread would still show a box of its own and wait
  // for an answer.
  EXPECT_EQ(std::async(std::launch::async, [] { return AlertAsk(0, "", "Late"); }).get(), IDCANCEL);
}

}  // namespace
}  // namespace uikit
