// What windows are told, and in which order.
#include "platform/window/testing/window_test.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/base/clock.h"
#include "platform/window/display_driver.h"
#include "platform/window/drop_files.h"
#include "platform/window/hold_keys.h"
#include "platform/window/input_clock.h"

using testkit::MessageTrace;

namespace {

// Creation first tells the size and place, then the parent, and shows the window last. The border
// takes one pixel on each side: 42 x 22 at 5,6 leaves a client area of 40 x 20 at 6,7.
TEST_F(Windows, LearnTheirPlaceBeforeTheyShow) {
  // The class has to name its windows: nobody else knows them yet.
  static MessageTrace* trace = nullptr;
  MessageTrace all({{top, "top"}});
  trace = &all;
  RegisterClass({.name = "Born", .procedure = [](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
                   if (message == WM_NCCREATE) trace->Name(window, "child");
                   if (message == WM_CREATE) {
                     // The wish to be visible is in the CREATESTRUCT, but the window's own style
                     // doesn't have it until the window is shown.
                     EXPECT_TRUE(reinterpret_cast<CREATESTRUCT*>(lparam)->style & WS_VISIBLE);
                     EXPECT_FALSE(GetWindowStyle(window) & WS_VISIBLE);
                   }
                   return message == WM_CREATE && GetDlgCtrlID(window) == 9
                              ? -1
                              : DefWindowProc(window, message, wparam, lparam);
                 }});
  CREATESTRUCT born{
      .class_name = "Born", .style = WS_CHILD | WS_VISIBLE | WS_BORDER, .x = 5, .y = 6, .cx = 42, .cy = 22};
  born.parent = top;
  born.id = 7;
  const HWND child = CreateWindowEx(born);
  EXPECT_EQ(all.Take(),
            "child WM_CREATE\n"
            "child WM_SIZE 40,20\n"
            "child WM_MOVE 6,7\n"
            "top WM_PARENTNOTIFY " +
                std::to_string(WM_CREATE | 7 << 16) +
                " child\n"
                "child WM_SHOWWINDOW 1 0\n"
                "child WM_WINDOWPOSCHANGING\n"
                "child WM_WINDOWPOSCHANGED\n");
  EXPECT_EQ(GetParent(child), top);
  // The procedure answers WM_CREATE with -1 for this id, which calls the creation off and gives a
  // null handle.
  born.id = 9;
  EXPECT_EQ(CreateWindowEx(born), 0u);
}

TEST_F(Windows, TellOnlyWhatChanged) {
  MessageTrace trace({{left, "left"}}, {WM_WINDOWPOSCHANGING, WM_WINDOWPOSCHANGED, WM_MOVE, WM_SIZE});
  // The window is there already, so it is asked about the move but not told of one.
  MoveWindow(left, {10, 10, 110, 60});
  EXPECT_EQ(trace.Take(), "left WM_WINDOWPOSCHANGING\n");
  // Moved by two pixels, still 100 x 50: no WM_SIZE.
  MoveWindow(left, {12, 10, 112, 60});
  EXPECT_EQ(trace.Take(), "left WM_WINDOWPOSCHANGING\nleft WM_WINDOWPOSCHANGED\nleft WM_MOVE 12,10\n");
  SetWindowProc(left, [](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    // The window may change the plan while it is asked. With SWP_NOSIZE, the 288 x 288 wanted
    // below is dropped and just the move to 12,12 remains.
    if (message == WM_WINDOWPOSCHANGING) reinterpret_cast<WINDOWPOS*>(lparam)->flags |= SWP_NOSIZE;
    return DefWindowProc(window, message, wparam, lparam);
  });
  MoveWindow(left, {12, 12, 300, 300});
  EXPECT_EQ(trace.Take(), "left WM_WINDOWPOSCHANGING\nleft WM_WINDOWPOSCHANGED\nleft WM_MOVE 12,12\n");
}

// A maximised child fills its parent's client area, here 400 x 300, while its normal rectangle is
// remembered apart from the one it has now.
TEST_F(Windows, KeepTheirNormalPlaceWhileZoomed) {
  const HWND child = Make("Plain", WS_CHILD | WS_OVERLAPPEDWINDOW | WS_VISIBLE, {20, 30, 220, 130}, top);
  MessageTrace trace({{child, "child"}}, {WM_MOVE, WM_SIZE});
  ShowWindow(child, SW_SHOWMAXIMIZED);
  EXPECT_EQ(trace.Take(), "child WM_SIZE 400,300\nchild WM_MOVE 0,0\n");
  WINDOWPLACEMENT placement;
  ASSERT_TRUE(GetWindowPlacement(child, &placement));
  EXPECT_EQ(placement.rcNormalPosition, (RECT{20, 30, 220, 130}));
  EXPECT_EQ(placement.showCmd, UINT(SW_SHOWMAXIMIZED));

  placement.rcNormalPosition = {40, 50, 240, 150};  // kept for later
  placement.ptMinPosition = {3, 4};
  // Without this flag, ptMinPosition would not be taken over.
  placement.flags = WPF_SETMINPOSITION;
  ASSERT_TRUE(SetWindowPlacement(child, placement));
  ShowWindow(child, SW_RESTORE);
  EXPECT_EQ(MapWindowRect(0, top, GetWindowRect(child)), (RECT{40, 50, 240, 150}));
  ASSERT_TRUE(GetWindowPlacement(child, &placement));
  EXPECT_EQ(placement.ptMinPosition, (POINT{3, 4}));
  // A structure that gives the wrong length is refused.
  placement.length = 40;
  EXPECT_FALSE(SetWindowPlacement(child, placement));
}

// An inner loop serves messages to windows but must leave those posted to the thread, which no
// window procedure would see, for the loop outside. The notice is posted first and still has to be
// there after WM_USER has been served.
TEST_F(Windows, LeaveThreadMessagesToTheOuterLoop) {
  constexpr UINT kNotice = 0x8216;
  PostMessage(0, kNotice, 5);
  PostMessage(left, WM_USER);
  bool served = false;
  SetWindowProc(left, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    served |= message == WM_USER;
    return DefWindowProc(window, message, wparam, lparam);
  });
  EXPECT_TRUE(PumpMessagesUntil([&] { return served; }));
  MSG message;
  ASSERT_TRUE(GetMessage(&message));
  EXPECT_EQ(message.message, kNotice);
  EXPECT_EQ(message.wParam, 5u);

  // WM_QUIT ends the inner loop with false. The outer loop must end too, so it has to find the
  // message again, with the exit code 3 in wParam.
  PostQuitMessage(3);
  EXPECT_FALSE(PumpMessagesUntil([] { return false; }));
  EXPECT_FALSE(GetMessage(&message));  // posted again
  EXPECT_EQ(message.wParam, 3u);
}

// Everything is made ready before the first GetMessage, so the order shows the priority of each
// kind and not its age: the posted message overtakes the key that was pressed before it, and the
// timer comes last although it was set first.
TEST_F(Windows, ServeInputBeforePaintsAndTimers) {
  SetFocus(left);
  // Clears away what the change of focus left in the queue, which would otherwise be counted among
  // the five.
  testkit::WaitUntilIdle();
  SetTimer(left, 1, 10);
  InvalidateRect(left, nullptr);
  // Longer than the timer's 10 ms, so it is due when the loop starts.
  std::this_thread::sleep_for(std::chrono::milliseconds(30));
  inject::PressKey(VK_F2);
  PostMessage(left, WM_USER);
  std::vector<UINT> order;
  // Dispatching matters here: WM_PAINT keeps coming until the window has been painted, and
  // WM_TIMER would not get its turn.
  for (MSG m; order.size() < 5 && GetMessage(&m); DispatchMessage(m)) order.push_back(m.message);
  EXPECT_EQ(order, (std::vector<UINT>{WM_USER, WM_KEYDOWN, WM_KEYUP, WM_PAINT, WM_TIMER}));
  KillTimer(left, 1);
}

// WM_DESTROY goes down from the parent while the children still exist. WM_NCDESTROY goes the other
// way, so the parent is the last to end.
TEST_F(Windows, EndParentsBeforeTheirChildren) {
  MessageTrace trace({{top, "top"}, {left, "left"}, {right, "right"}}, {WM_DESTROY, WM_NCDESTROY});
  DestroyWindow(top);
  EXPECT_EQ(trace.Take(),
            "top WM_DESTROY\nleft WM_DESTROY\nright WM_DESTROY\n"
            "left WM_NCDESTROY\nright WM_NCDESTROY\ntop WM_NCDESTROY\n");
  EXPECT_FALSE(IsWindow(left));
}

TEST_F(Windows, MoveTheFocusInsideAFocusMessage) {
  SetFocus(top);
  SetWindowProc(left, [this](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    // Moves the focus on before the outer SetFocus has returned. The inner change must run in
    // full, with left as the one that loses the focus, and the outer call must not put it back
    // afterwards.
    if (message == WM_SETFOCUS) SetFocus(right);
    return DefWindowProc(window, message, wparam, lparam);
  });
  MessageTrace trace({{top, "top"}, {left, "left"}, {right, "right"}});
  SetFocus(left);
  EXPECT_EQ(GetFocus(), right);
  EXPECT_EQ(trace.Take(),
            "top WM_KILLFOCUS left\n"
            "left WM_SETFOCUS top\n"
            "left WM_KILLFOCUS right\n"
            "right WM_SETFOCUS left\n");
}

// Between press and release, the messages go to the window that has the capture, in its own
// coordinates. As right starts 110 pixels to the right of left at the same height, 7,8 in left is
// 7 - 110 = -103,8 in right.
TEST_F(Windows, FollowTheMouseWhileItIsCaptured) {
  SetWindowProc(right, [](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_LBUTTONDOWN) SetCapture(window);
    if (message == WM_LBUTTONUP) ReleaseCapture();
    return DefWindowProc(window, message, wparam, lparam);
  });
  MessageTrace trace({{left, "left"}, {right, "right"}},
                     {WM_LBUTTONDOWN, WM_MOUSEMOVE, WM_LBUTTONUP, WM_CAPTURECHANGED, WM_LBUTTONDBLCLK});
  inject::PressMouse(ClientToScreen(right, {5, 5}));
  // Lets right serve the press and take the capture before the mouse goes over to left.
  testkit::WaitUntilIdle();
  inject::MoveMouse(ClientToScreen(left, {7, 8}));
  inject::ReleaseMouse(ClientToScreen(left, {7, 8}));
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(),
            "right WM_LBUTTONDOWN 5,5\n"
            "right WM_MOUSEMOVE -103,8\n"
            "right WM_LBUTTONUP -103,8\n"
            "right WM_CAPTURECHANGED 0 0\n");
}

// The second press turns into WM_LBUTTONDBLCLK only for a class that asks for it; otherwise it is
// a plain WM_LBUTTONDOWN. Either way, two releases follow the two presses.
TEST_F(Windows, PressTwiceForADoubleClick) {
  MessageTrace trace({{left, "left"}, {right, "right"}}, {WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK});
  testkit::DoubleClick(right, {5, 5});
  testkit::DoubleClick(left, {5, 5});  // whose class doesn't ask for them
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(),
            "right WM_LBUTTONDOWN 5,5\nright WM_LBUTTONUP 5,5\nright WM_LBUTTONDBLCLK 5,5\nright WM_LBUTTONUP 5,5\n"
            "left WM_LBUTTONDOWN 5,5\nleft WM_LBUTTONUP 5,5\nleft WM_LBUTTONDOWN 5,5\nleft WM_LBUTTONUP 5,5\n");
}

// The time that comes with each press decides, not the time at which it is served, since a busy
// program gets them late and all together. Let D be the double-click time: the presses at 0 and 1
// ms make a pair, while those at 3D and 6D each stand alone.
TEST_F(Windows, PressTwiceForADoubleClickHoweverLateTheyHearOfIt) {
  MessageTrace trace({{right, "right"}}, {WM_LBUTTONDOWN, WM_LBUTTONDBLCLK});
  // Ten double-click times back, so that the last press, at six, still lies in the past.
  const DWORD first = GetTickCount() - 10 * GetDoubleClickTime();
  const POINT at = MapWindowPoint(right, top, {5, 5});
  for (const DWORD time : {first, first + 1, first + 3 * GetDoubleClickTime(), first + 6 * GetDoubleClickTime()}) {
    input::Mouse(top, WM_LBUTTONDOWN, at, MK_LBUTTON, time);
    input::Mouse(top, WM_LBUTTONUP, at, 0, time);
  }
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(),
            "right WM_LBUTTONDOWN 5,5\nright WM_LBUTTONDBLCLK 5,5\n"
            "right WM_LBUTTONDOWN 5,5\nright WM_LBUTTONDOWN 5,5\n");
}

TEST_F(Windows, TellTheParentsOfAPress) {
  MessageTrace trace({{top, "top"}, {right, "right"}},
                     {WM_PARENTNOTIFY, WM_MOUSEACTIVATE, WM_ACTIVATE, WM_SETCURSOR, WM_LBUTTONDOWN});
  // Shown last and thus active, so that the press on right has to activate top.
  const HWND other = Make("Plain", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {600, 100, 700, 200});
  testkit::WaitUntilIdle();
  // Throws away what the new window has caused.
  trace.Take();
  inject::PressMouse(ClientToScreen(right, {5, 6}));
  testkit::WaitUntilIdle();
  // WM_MOUSEACTIVATE and WM_SETCURSOR carry the hit test in the low word and the mouse message in
  // the high word: 513 << 16 | 1 = 33619969.
  const std::string press = std::to_string(MAKELPARAM(HTCLIENT, WM_LBUTTONDOWN)) + "\n";
  // The parent hears of the press first, in its own coordinates: right lies at 120,10, so 5,6
  // becomes 125,16. Then right and its parent are asked about activation, top becomes active by a
  // click (2) in place of the other window, the cursor is set, and the press itself comes last.
  EXPECT_EQ(trace.Take(), "top WM_PARENTNOTIFY 513 " + std::to_string(MAKELPARAM(125, 16)) +
                              "\n"
                              "right WM_MOUSEACTIVATE top " +
                              press + "top WM_MOUSEACTIVATE top " + press + "top WM_ACTIVATE 2 " +
                              std::to_string(other) +
                              "\n"
                              "right WM_SETCURSOR right " +
                              press + "top WM_SETCURSOR right " + press + "right WM_LBUTTONDOWN 5,6\n");
  inject::ReleaseMouse(ClientToScreen(right, {5, 6}));
  DestroyWindow(other);
}

// Invalid areas are gathered into one paint. The rectangle around 20,100 to 40,120 and 50,130 to
// 60,150 is 20,100 to 60,150.
TEST_F(Windows, PaintInvalidAreasOnce) {
  std::vector<RECT> painted;
  SetWindowProc(top, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message != WM_PAINT) return DefWindowProc(window, message, wparam, lparam);
    PAINTSTRUCT paint;
    // Also makes the area valid again, so the second UpdateWindow finds nothing to paint.
    BeginPaint(window, &paint);
    painted.push_back(paint.rcPaint);
    EndPaint(window, paint);
    return LRESULT(0);
  });
  const RECT one{20, 100, 40, 120}, two{50, 130, 60, 150};
  InvalidateRect(top, &one);
  InvalidateRect(top, &two);
  UpdateWindow(top);
  UpdateWindow(top);
  EXPECT_EQ(painted, std::vector<RECT>({{20, 100, 60, 150}}));
}

// Files dropped on a child go to the parent that accepts them, with the point in the parent's
// coordinates: left lies at 10,10, so 2,3 becomes 12,13. The space and the percent sign in the
// names must come through as they are.
TEST_F(Windows, TakeFilesForTheirChildren) {
  std::string dropped;
  SetWindowProc(top, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_DROPFILES) {
      const auto& drop = *reinterpret_cast<const DroppedFiles*>(wparam);
      dropped = std::to_string(drop.point.x) + "," + std::to_string(drop.point.y);
      for (const std::string& file : drop.files) dropped += " " + file;
    }
    return DefWindowProc(window, message, wparam, lparam);
  });
  inject::DropFiles(left, {2, 3}, {"/tmp/a b.txt"});
  testkit::WaitUntilIdle();
  // Nobody has asked for files yet, so the first drop is lost and not kept for later.
  EXPECT_EQ(dropped, "");
  DragAcceptFiles(top, true);
  inject::DropFiles(left, {2, 3}, {"/tmp/a b.txt", "/tmp/100%.txt"});
  testkit::WaitUntilIdle();
  EXPECT_EQ(dropped, "12,13 /tmp/a b.txt /tmp/100%.txt");
}

// Each thread sends to the other's window, and each handler sends back before it answers. A thread
// that waits for its answer must therefore serve what is sent to it, or both would wait for ever.
TEST_F(Windows, SendAcrossThreadsBothWaysAtOnce) {
  const auto answer = [](LRESULT own) {
    return [own](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
      if (message != WM_USER) return DefWindowProc(window, message, wparam, lparam);
      // With wparam 1, asks the sender's window first and adds its own number; with 0, just gives
      // the number. So here is 1 + 10 and there is 10 + 1, which makes 11 for both.
      return wparam ? SendMessage(HWND(lparam), WM_USER, 0, 0) + own : own;
    };
  };
  SetWindowProc(top, answer(1));
  std::atomic<HWND> other = 0;
  std::atomic<LRESULT> there = 0;
  LRESULT here = 0;
  std::thread thread([&] {
    const HWND mine = Make("Plain", WS_POPUP, {0, 0, 10, 10}, 0, 0, answer(10));
    other = mine;
    // Wakes the main thread, which can't send before it knows the handle.
    other.notify_all();
    there = SendMessage(top, WM_USER, 1, mine);
    MSG message;
    while (GetMessage(&message)) DispatchMessage(message);
    // A window has to be destroyed by the thread that made it, so this waits for the loop above to
    // end.
    DestroyWindow(mine);
  });
  other.wait(0);
  here = SendMessage(other, WM_USER, 1, LPARAM(top));
  while (!there) testkit::WaitUntilIdle();
  // Sent once both answers are in, as the other thread's loop serves nothing after WM_QUIT.
  PostThreadMessage(GetWindowThreadId(other), WM_QUIT);
  thread.join();
  EXPECT_EQ(here, 11);
  EXPECT_EQ(there, 11);
}

TEST_F(Windows, TypeIntoTheFocus) {
  SetFocus(left);
  MessageTrace trace({{left, "left"}}, {WM_KEYDOWN, WM_CHAR, WM_KEYUP, WM_SYSKEYDOWN, WM_SYSCHAR});
  // The letter a comes as key 65 with character 97. The second character, 0xFC or 252, comes under
  // VK_PACKET, 231, and no WM_KEYUP is expected for it.
  inject::TypeText("a\xFC");
  // Together with Alt, a key uses the WM_SYS messages. WM_SYSKEYUP is not traced, so the releases
  // of these keys don't show.
  inject::PressKey(VK_RETURN, inject::kAlt);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(),
            "left WM_KEYDOWN 65\nleft WM_CHAR 97\nleft WM_KEYUP 65\n"
            "left WM_KEYDOWN 231\nleft WM_CHAR 252\n"
            "left WM_SYSKEYDOWN 18\nleft WM_SYSKEYDOWN 13\nleft WM_SYSCHAR 13\n");
}

// It came up while another program had the keyboard.
TEST_F(Windows, DontTakeAltForHeldForEver) {
  SetFocus(left);
  MessageTrace trace({{left, "left"}}, {WM_KEYDOWN, WM_SYSKEYDOWN});
  // Alt goes down and its release is never reported. The next key comes without Alt, so Escape has
  // to arrive as a plain WM_KEYDOWN, not as WM_SYSKEYDOWN.
  input::KeyEvent(GetTopLevelWindow(left), {VK_MENU});
  inject::PressKey(VK_ESCAPE);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "left WM_SYSKEYDOWN 18\nleft WM_KEYDOWN 27\n");
}

// With sticky keys, Ctrl has come up before the key that it belongs to.
TEST_F(Windows, TakeTheModifiersThatComeWithAKey) {
  SetFocus(left);
  bool had_control = false;
  SetWindowProc(left, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    // GetKeyState is negative while a key is down.
    if (message == WM_KEYDOWN && wparam == 'E') had_control = GetKeyState(VK_CONTROL) < 0;
    return DefWindowProc(window, message, wparam, lparam);
  });
  // Pressed and released again: from here on, just the modifiers given to Held can make Ctrl count
  // as down for the E.
  inject::PressKey(VK_CONTROL);
  input::Held(false, true, false);
  input::KeyEvent(top, {'E'});
  testkit::WaitUntilIdle();
  EXPECT_TRUE(had_control);
}

// Alt opens the menu when it is released, but not if something came between: the keyboard was
// taken, Alt was used for something else, or the wheel was turned. Each of these is tried between
// press and release, then nothing at all.
TEST_F(Windows, OpenTheMenuOnlyWithAnAltThatNothingElseHasUsed) {
  SetFocus(left);
  int opened = 0;
  SetWindowProc(top, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_SYSCOMMAND) return LRESULT(++opened);
    return DefWindowProc(window, message, wparam, lparam);
  });
  const auto press_alt = [&](const std::function<void()>& use) {
    input::KeyEvent(top, {VK_MENU});
    use();
    input::KeyEvent(top, {VK_MENU, {}, false});
    testkit::WaitUntilIdle();
  };
  const RECT place = GetWindowRect(top);
  for (const std::function<void()>& use :
       std::initializer_list<std::function<void()>>{input::KeyboardTaken, input::AltUsed, [&] {
                                                      inject::TurnWheel({place.left + 5, place.top + 5}, 1);
                                                    }}) {
    press_alt(use);
    EXPECT_EQ(opened, 0);
    // Even an Alt that opens no menu must not stay down.
    EXPECT_EQ(GetKeyState(VK_MENU), 0);
  }
  // The counter was still 0, so this is the one that opens the menu.
  press_alt([] {});
  EXPECT_EQ(opened, 1);
}

// While keys are held back, the mouse goes on working. What was typed goes to the window that has
// the focus when the keys are let go, even if another had it when they were pressed.
TEST_F(Windows, GetWhatWasTypedAheadOnceTheyHaveTheFocus) {
  SetFocus(left);
  HoldKeys(top, true);
  inject::TypeText("ab");
  MessageTrace trace({{left, "left"}, {right, "right"}}, {WM_CHAR, WM_LBUTTONDOWN});
  testkit::Click(left, {5, 5});
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "left WM_LBUTTONDOWN 5,5\n");
  SetFocus(right);
  HoldKeys(top, false);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "right WM_CHAR 97\nright WM_CHAR 98\n");
}

// The letters and the click wait in one queue. The a before the click belongs to left; the b after
// it was meant for the window that the click opens, although it was reported for top before that
// window was shown.
TEST_F(Windows, GetWhatWasTypedAfterTheClickThatOpensThem) {
  const HWND tool = Make("Plain", WS_POPUP | WS_CAPTION, {150, 150, 300, 250}, top);
  SetWindowProc(left, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_LBUTTONDOWN) {
      ShowWindow(tool, SW_SHOW);
      SetFocus(tool);
    }
    return DefWindowProc(window, message, wparam, lparam);
  });
  SetFocus(left);
  MessageTrace trace({{left, "left"}, {tool, "tool"}}, {WM_CHAR});
  // Nothing is served until WaitUntilIdle, so the click has not opened the tool yet when the b is
  // reported.
  inject::TypeText("a");
  testkit::Click(left, {5, 5});
  input::KeyEvent(top, {'B', "b"});
  input::Activated(tool, true, true);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "left WM_CHAR 97\ntool WM_CHAR 98\n");

  // Later, he goes there by himself.
  SetFocus(left);
  testkit::WaitUntilIdle();
  input::KeyEvent(top, {'C', "c"});
  // This time no click opened the tool. The c was typed before the user went there, so it stays
  // with left.
  input::Activated(tool, true, true);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "left WM_CHAR 99\n");
  DestroyWindow(tool);
}

// A click that can't be served while its window is hidden has to stay in the queue, even if the
// program looks for other messages meanwhile.
TEST_F(Windows, GetAClickThatWaitedWhileTheyWereHidden) {
  const HWND tool = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  MessageTrace trace({{tool, "tool"}}, {WM_LBUTTONDOWN});
  testkit::Click(tool, {5, 5});
  ShowWindow(tool, SW_HIDE);
  MSG message;
  PeekMessage(&message, 0, WM_PAINT, WM_PAINT, PM_REMOVE);  // as while the program waits for something
  ShowWindow(tool, SW_SHOW);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "tool WM_LBUTTONDOWN 5,5\n");
  DestroyWindow(tool);
}

TEST_F(Windows, GetWhatWasClickedAheadInItsOrder) {
  const HWND tool = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {350, 150, 450, 250}, top);
  MessageTrace trace({{left, "left"}, {tool, "tool"}, {box, "box"}}, {WM_CHAR, WM_LBUTTONDOWN});
  // Holds back the input of this one window. A click on left still goes through as long as nothing
  // older waits.
  HoldInput(tool, true);
  testkit::Click(left, {1, 1});
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "left WM_LBUTTONDOWN 1,1\n");
  // The click on the tool is held, and the later one on left must wait behind it, or the two would
  // be served out of order. The click on the box is served at once.
  testkit::Click(tool, {5, 5});
  testkit::Click(left, {6, 6});
  testkit::Click(box, {7, 7});
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "box WM_LBUTTONDOWN 7,7\n");
  HoldInput(tool, false);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "tool WM_LBUTTONDOWN 5,5\nleft WM_LBUTTONDOWN 6,6\n");
  for (const HWND window : {tool, box}) DestroyWindow(window);
}

// Keys belong to the window that had the focus when they were typed. The change to the tool is
// reported before they are served, and takes effect only after both have reached left.
TEST_F(Windows, GetWhatWasTypedInThemThoughTheUserHasGoneOnToAnother) {
  const HWND tool = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  SetFocus(left);
  MessageTrace trace({{left, "left"}, {tool, "tool"}}, {WM_CHAR});
  inject::TypeText("ab");
  input::Activated(tool, true, true);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "left WM_CHAR 97\nleft WM_CHAR 98\n");
  EXPECT_EQ(GetFocus(), tool);
  DestroyWindow(tool);
}

// The user comes back from another program, and types before that has been reported.
TEST_F(Windows, GetWhatIsTypedWhereTheFocusWas) {
  SetFocus(left);
  // The program is now inactive, and no report of its return comes before the key. The key names
  // just the top-level window, yet has to find left, which had the focus, and not top.
  input::Activated(top, false);
  testkit::WaitUntilIdle();
  MessageTrace trace({{top, "top"}, {left, "left"}}, {WM_CHAR});
  input::KeyEvent(top, {'A', "a"});
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "left WM_CHAR 97\n");
}

// The same with a box over them.
TEST_F(Windows, KeepWhatIsTypedForTheBoxOverThem) {
  SetFocus(left);
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  SetFocus(box);
  input::Activated(box, false);
  testkit::WaitUntilIdle();
  MessageTrace trace({{left, "left"}, {box, "box"}}, {WM_CHAR});
  // Reported for top, but the box had the focus when the program was left, so the letter goes
  // there even though top is the one activated next.
  input::KeyEvent(top, {'A', "a"});
  input::Activated(top, true);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "box WM_CHAR 97\n");
  DestroyWindow(box);
}

// A press on left is still waiting when the user goes to the tool. When it is served, it must not
// make top active again and draw the next key away. In the second round he has come back to top,
// so the key belongs there.
TEST_F(Windows, LeaveTheUserWhereHeIsWhenAnOlderPressComes) {
  const HWND tool = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  MessageTrace trace({{top, "top"}, {tool, "tool"}}, {WM_CHAR});
  for (const auto& [last, typed] : {std::pair{tool, "tool WM_CHAR 98\n"}, {top, "top WM_CHAR 98\n"}}) {
    // The tool is still active after the first round.
    SetActiveWindow(top);
    const input::OneMoment moment;  // The whole program had stood still, and is told all at once.
    inject::PressMouse(ClientToScreen(left, {5, 5}));
    inject::ReleaseMouse(ClientToScreen(left, {5, 5}));
    input::Activated(tool, true);
    if (last == top) input::Activated(top, true);  // He comes back.
    input::KeyEvent(last, {'B', "b"});
    testkit::WaitUntilIdle();
    EXPECT_EQ(trace.Take(), typed);
    EXPECT_EQ(GetActiveWindow(), last);
  }
  DestroyWindow(tool);
}

// The user has gone on to a tool by then, and doesn't know of the question yet.
TEST_F(Windows, LeaveTheKeyboardToTheQuestionThatAnOlderPressOpens) {
  const auto click = [](HWND window) {
    inject::PressMouse(ClientToScreen(window, {5, 5}));
    inject::ReleaseMouse(ClientToScreen(window, {5, 5}));
  };
  // The user may reach the tool by a report from the desktop or by a click of his own; both have
  // to end alike.
  for (const bool by_mouse : {false, true}) {
    const HWND tool = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {400, 150, 500, 250}, top);
    const HWND question = Make("Plain", WS_POPUP | WS_CAPTION, {150, 150, 300, 250}, top);
    SetActiveWindow(top);
    testkit::WaitUntilIdle();
    SetWindowProc(left, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
      if (message == WM_LBUTTONUP) {
        // With its owner disabled, the question behaves like a modal box.
        EnableWindow(top, false);
        ShowWindow(question, SW_SHOW);
      }
      return DefWindowProc(window, message, wparam, lparam);
    });
    MessageTrace trace({{tool, "tool"}, {question, "question"}}, {WM_CHAR});
    click(left);
    // Puts the events on different ticks, so that their times tell which came first. The release
    // on left, the move to the tool and the A all come before the question is shown; the B comes
    // after it.
    WaitForTheNextTick();
    by_mouse ? click(tool) : input::Activated(tool, true);
    WaitForTheNextTick();
    input::KeyEvent(tool, {'A', "a"});
    WaitForTheNextTick();
    testkit::WaitUntilIdle();
    WaitForTheNextTick();
    input::KeyEvent(question, {'B', "b"});
    testkit::WaitUntilIdle();
    EXPECT_EQ(trace.Take(), "tool WM_CHAR 97\nquestion WM_CHAR 98\n") << by_mouse;
    EXPECT_EQ(GetActiveWindow(), question);
    // Enabled again before the question goes, so that top can be made active for the next round.
    EnableWindow(top, true);
    DestroyWindow(question);
    DestroyWindow(tool);
  }
}

// The user has gone on to a tool just before. If the whole program had stood still, some of that is told only later.
TEST_F(Windows, LeaveTheKeyboardToAQuestionThatTheUserHadNotSeen) {
  const HWND tool = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {400, 150, 500, 250}, top);
  const HWND question = Make("Plain", WS_POPUP | WS_CAPTION, {150, 150, 300, 250}, top);
  SetActiveWindow(top);
  testkit::WaitUntilIdle();
  SetWindowProc(left, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
    if (message == WM_LBUTTONUP) {
      // The move to the tool is reported while the release is being served, just before the
      // question opens. The question still has to become the active window.
      input::Activated(tool, true, true);
      EnableWindow(top, false);
      ShowWindow(question, SW_SHOW);
    }
    return DefWindowProc(window, message, wparam, lparam);
  });
  MessageTrace trace({{tool, "tool"}, {question, "question"}}, {WM_CHAR});
  // Taken before the click, so that the events that use it below count as older than the question.
  const DWORD before = GetTickCount();
  testkit::Click(left, {5, 5});
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetActiveWindow(), question);

  WaitForTheNextTick();
  // Told late: the user clicked on the tool and typed an A before the question was there. The A
  // still goes to the tool, but the old click must not take the keyboard from the question, which
  // gets the B.
  input::Mouse(tool, WM_LBUTTONDOWN, {5, 5}, MK_LBUTTON, before);
  input::Mouse(tool, WM_LBUTTONUP, {5, 5}, 0, before);
  input::KeyEvent(tool, {.code = 'A', .text = "a", .time = before});
  input::KeyEvent(question, {'B', "b"});
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "tool WM_CHAR 97\nquestion WM_CHAR 98\n");
  EXPECT_EQ(GetActiveWindow(), question);
  EnableWindow(top, true);
  DestroyWindow(question);
  DestroyWindow(tool);
}

TEST_F(Windows, GetWhatIsTypedOnWhileABoxOverThemCloses) {
  SetFocus(top);
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  SetWindowProc(box, [](HWND window, UINT message, WPARAM key, LPARAM) -> LRESULT {
    // Closes the box on Escape. The keys after it have been reported for the box by then and need
    // a new owner.
    return message == WM_KEYDOWN && key == VK_ESCAPE ? DestroyWindow(window) : 0;
  });
  SetFocus(box);
  MessageTrace trace({{top, "top"}}, {WM_KEYDOWN, WM_CHAR, WM_SYSKEYDOWN, WM_SYSCHAR});
  inject::PressKey(VK_ESCAPE);
  inject::TypeText("a");
  inject::PressKey(VK_RETURN);
  input::KeyEvent(box, {VK_MENU});
  input::KeyEvent(box, {'D', "d"});  // a command for the box
  testkit::WaitUntilIdle();
  // The letter goes on to the window behind. Enter and Alt+D were meant for the box and could set
  // off something in top, so they are dropped.
  EXPECT_EQ(trace.Take(), "top WM_KEYDOWN 65\ntop WM_CHAR 97\n");
  // Brings Alt up again, as the test has pressed it without a release.
  input::KeyEvent(top, {VK_MENU, {}, false});
}

TEST_F(Windows, KeepAHeldKeyFromTheWindowBehind) {
  // The last field marks a repeat from a key that is held down.
  const input::Key enter{VK_RETURN, "\r"}, held{VK_RETURN, "\r", true, true};
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  SetActiveWindow(box);
  MessageTrace trace({{left, "left"}, {box, "box"}}, {WM_KEYDOWN});
  input::KeyEvent(box, enter);
  input::KeyEvent(box, held);
  testkit::WaitUntilIdle();
  DestroyWindow(box);
  SetFocus(left);
  // The key went down in the box, so its repeats must not press anything in left.
  input::KeyEvent(top, held);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "box WM_KEYDOWN 13\nbox WM_KEYDOWN 13\n");
  // A new press starts afresh, and from then on its repeats reach left too.
  input::KeyEvent(top, enter);
  input::KeyEvent(top, held);
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "left WM_KEYDOWN 13\nleft WM_KEYDOWN 13\n");
}

// A double click on a pop-up's button that hides it, while the program was busy.
TEST_F(Windows, DontGetBackFromAPressWhatTheyLostWhenTheyWereHidden) {
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  SetActiveWindow(box);
  // Still waiting when the box is hidden. Neither this press nor the late report below may make
  // the hidden box active again.
  input::Mouse(box, WM_LBUTTONDOWN, {50, 50}, MK_LBUTTON);
  ShowWindow(box, SW_HIDE);
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetActiveWindow(), top);
  input::Activated(box, true);  // the desktop's late report
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetActiveWindow(), top);

  input::Activated(top, false);
  testkit::WaitUntilIdle();
  MessageTrace trace({{box, "box"}}, {WM_KEYDOWN});
  // A key reported for the hidden box is not delivered there, even while no window of the program
  // is active.
  input::KeyEvent(box, {VK_RETURN, "\r"});
  testkit::WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "");
  DestroyWindow(box);
}

// No other button gets the focus of one that is disabled, or the next Enter would press it.
TEST_F(Windows, GetTheFocusBackWhenTheyAreEnabled) {
  // Tried with a top-level window and with a child. Disabling leaves the focus with nobody, and
  // enabling brings it back to the same window.
  for (const HWND window : {top, left}) {
    SetFocus(window);
    EnableWindow(window, false);
    testkit::WaitUntilIdle();
    EXPECT_EQ(GetFocus(), 0u);
    EnableWindow(window, true);
    testkit::WaitUntilIdle();
    EXPECT_EQ(GetFocus(), window);
  }
}

TEST_F(Windows, GetTheFocusBackFromOneThatIsDestroyed) {
  const HWND other = Make("Plain", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {150, 150, 300, 250});
  const HWND field = Make("Plain", WS_CHILD | WS_VISIBLE, {0, 0, 50, 50}, other);
  SetWindowProc(other, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    // Puts the focus into a window that is about to end with its parent. It must not stay there,
    // but return to top, which had it before.
    if (message == WM_DESTROY) SetFocus(field);
    return DefWindowProc(window, message, wparam, lparam);
  });
  SetFocus(top);
  DestroyWindow(other);
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetFocus(), top);
}

// The main window was minimised meanwhile: it is active again, but the pop-up still has the focus.
TEST_F(Windows, LoseTheFocusWhenTheyAreHidden) {
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  SetFocus(box);
  ShowWindow(top, SW_MINIMIZE);
  input::Activated(top, true);
  testkit::WaitUntilIdle();
  ShowWindow(top, SW_RESTORE);
  ShowWindow(box, SW_HIDE);
  // Checked without serving messages first: the focus has to move as soon as the box is hidden.
  EXPECT_EQ(GetFocus(), top);
  DestroyWindow(box);
}

// Its own pop-up would bring it back.
TEST_F(Windows, LeaveTheKeyboardToAnotherProgramWhenMinimised) {
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  SetActiveWindow(top);
  ShowWindow(top, SW_MINIMIZE);
  // The box is still visible and belongs to top, so it would be the next choice; yet no window may
  // become active.
  EXPECT_EQ(GetActiveWindow(), HWND{0});
  DestroyWindow(box);
}

}  // namespace
