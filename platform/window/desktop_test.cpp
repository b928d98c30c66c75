// What the desktop does to a program's windows: monitors, a click on a disabled window, the end of the session.
#include "platform/base/clock.h"
#include "platform/window/display_driver.h"
#include "platform/window/testing/window_test.h"

namespace {

// The two monitors split the old screen at x = 200. A window counts for the monitor that it lies
// on, and a child is asked about just like a top-level window.
TEST_F(Windows, BelongToTheMonitorUnderThem) {
  // Kept to be put back at the end, since MonitorsChanged replaces the whole list.
  const Monitor only = MonitorFromWindow(0);
  const RECT first{0, 0, 200, 600}, second{200, 0, 1000, 600};
  input::MonitorsChanged({{first, first}, {second, second}});
  EXPECT_EQ(MonitorFromWindow(top).area, second);
  EXPECT_EQ(MonitorFromWindow(left).area, first);
  // This point is on neither monitor, so the nearest one is expected: x = 5000 lies beyond the
  // right edge of the second.
  EXPECT_EQ(MonitorFromPoint({5000, -50}).area, second);
  input::MonitorsChanged({only});
}

TEST_F(Windows, OpenOnTheMonitorThatTheUserIsAt) {
  const Monitor only = MonitorFromWindow(0);
  const RECT first{0, 0, 200, 600}, second{200, 0, 1000, 600};
  input::MonitorsChanged({{first, first}, {second, second}});
  // The first monitor in the list is the primary one, so a window that merely opened there would
  // fail. The active window decides instead, and top is on the second.
  SetActiveWindow(top);
  const HWND other =
      CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW, .x = CW_USEDEFAULT, .cx = CW_USEDEFAULT});
  EXPECT_EQ(MonitorFromWindow(other).area, second);
  DestroyWindow(other);
  input::MonitorsChanged({only});
}

TEST_F(Windows, StayOnTheMonitorWithTheirCaptionWhenTheyGrow) {
  const RECT work = GetWorkArea();
  // The corner stays where it is while the size becomes that of the whole work area, so without a
  // correction the window would stick out at the right and at the bottom.
  SetWindowPos(top, 0, 0, 0, Width(work), Height(work), SWP_NOMOVE | SWP_NOZORDER);
  testkit::WaitUntilIdle();
  const RECT place = GetWindowRect(top);
  // The intersection equals the window only if the window lies wholly inside. The next check shows
  // that it was cut to fit rather than moved up to the edge.
  EXPECT_EQ(IntersectRect(place, work), place);
  EXPECT_GT(place.top, work.top + GetSystemMetrics(SM_CYCAPTION));

  // One of a fixed size moves up.
  constexpr int kWidth = 200, kHeight = 300;
  const HWND dialog =
      Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, work.bottom - 150, 350, work.bottom - 50}, top);
  // The box starts 150 above the bottom of the work area. At a height of 300 it would end 150
  // below that edge, so it has to move up by at least as much and keep its full height.
  SetWindowPos(dialog, 0, 0, 0, kWidth, kHeight, SWP_NOMOVE | SWP_NOZORDER);
  testkit::WaitUntilIdle();
  const RECT grown = GetWindowRect(dialog);
  EXPECT_EQ(Height(grown), kHeight);
  EXPECT_EQ(IntersectRect(grown, work), grown);
  DestroyWindow(dialog);
}

TEST_F(Windows, PassActivationAndKeysOnToTheirDialog) {
  // A disabled owner stands for a program that is just about to show a modal dialog.
  EnableWindow(top, false);
  input::KeyEvent(top, {'A', "a"});  // typed while the dialog is opening
  input::KeyEvent(top, {'A', "", false});
  const HWND dialog = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  // The key is still in the queue here, because nothing has fetched messages since. It gets its
  // window only when it is taken out, and by then the dialog exists. The trace sees only WM_CHAR
  // at the dialog, so any entry proves the point.
  testkit::MessageTrace trace({{dialog, "dialog"}}, {WM_CHAR});
  testkit::WaitUntilIdle();
  EXPECT_NE(trace.Take(), "");

  // The desktop knows nothing of the disabled owner and activates it; the activation has to end up
  // at the dialog.
  input::Activated(dialog, false);
  input::Activated(top, true);
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetActiveWindow(), dialog);
  EnableWindow(top, true);
  DestroyWindow(dialog);
}

// Desktops differ in the order of their reports: the new size may come before the new state.
TEST_F(Windows, KeepTheirNormalPlaceWhenTheDesktopZoomsThem) {
  const RECT normal = GetWindowRect(top), work = GetWorkArea(), wide{normal.left - 50, 100, normal.right, 400};
  // Reports one place and state, lets the program deal with it, and returns the normal place that
  // the window remembers afterwards.
  const auto report = [&](const RECT& place, int kind) {
    input::Placed(top, place, kind);
    testkit::WaitUntilIdle();
    WINDOWPLACEMENT placement;
    GetWindowPlacement(top, &placement);
    return placement.rcNormalPosition;
  };
  // With SIZE_RESTORED the zoomed size arrives under the old state first; with SIZE_MAXIMIZED the
  // same report merely comes twice.
  for (const int first : {SIZE_RESTORED, SIZE_MAXIMIZED}) {
    EXPECT_EQ(report(wide, SIZE_RESTORED), wide);
    report(work, first);
    // Even if the work area was first reported as an ordinary size, it must not replace the place
    // from before the zoom.
    EXPECT_EQ(report(work, SIZE_MAXIMIZED), wide);
    EXPECT_TRUE(IsZoomed(top));
    // The way back in the same order: the small size comes while the state is still zoomed, and
    // counts as the normal place only once SIZE_RESTORED confirms it.
    EXPECT_EQ(report(normal, SIZE_MAXIMIZED), wide);
    EXPECT_EQ(report(normal, SIZE_RESTORED), normal);
    EXPECT_FALSE(IsZoomed(top));
  }
  // One that is wider than its monitor, where the user has dragged it.
  const RECT large{work.left + 50, 100, work.right + 50, 400};
  EXPECT_EQ(report(large, SIZE_RESTORED), large);
  // In the loop the same pair of reports brings back the older place. This rectangle hangs 50 over
  // the right edge, so it is not a zoomed size and stays the normal place.
  EXPECT_EQ(report(large, SIZE_MAXIMIZED), large);
}

TEST_F(Windows, AreDrawnAnewWhenTheyComeBackFromAnIcon) {
  const RECT place = GetWindowRect(top);
  input::Placed(top, place, SIZE_MINIMIZED);
  testkit::WaitUntilIdle();
  // Tracing starts after the window has become an icon, so that earlier painting does not count.
  testkit::MessageTrace trace({{top, "top"}, {left, "left"}}, {WM_NCPAINT, WM_PAINT});
  input::Placed(top, place, SIZE_MINIMIZED);  // as some desktops report once more
  input::Placed(top, place, SIZE_RESTORED);
  testkit::WaitUntilIdle();
  const std::string drawn = trace.Take();
  // Each part is looked for on its own, as the order does not matter. The child must be drawn as
  // well as its parent.
  for (const char* part : {"top WM_NCPAINT", "top WM_PAINT", "left WM_PAINT"})
    EXPECT_NE(drawn.find(part), std::string::npos) << part;
}

// The desktop minimises and restores a dialog with its owner.
TEST_F(Windows, GiveTheirDialogTheFocusWhenTheyAreCalledBackFromAnIcon) {
  const HWND dialog = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  EnableWindow(top, false);
  const auto report = [&](int kind) {
    for (const HWND window : {top, dialog}) input::Placed(window, GetWindowRect(window), kind);
    testkit::WaitUntilIdle();
  };
  for (const int restored : {SIZE_RESTORED, SIZE_MAXIMIZED}) {
    report(SIZE_MINIMIZED);
    input::Activated(dialog, false);
    testkit::WaitUntilIdle();
    // Without this the last check would prove nothing, as the focus might never have left the
    // dialog.
    ASSERT_EQ(GetFocus(), 0u);

    // The program asks first and the desktop reports afterwards, so the request for the dialog has
    // to outlast the time in which both are still icons.
    ShowWindow(top, SW_RESTORE);
    SetForegroundWindow(dialog);
    report(restored);
    EXPECT_EQ(GetFocus(), dialog);
  }
  EnableWindow(top, true);
  DestroyWindow(dialog);
}

// Types a key with a later time than everything before it. Within one tick the two could not be
// told apart.
void TypeAfterThat() {
  WaitForTheNextTick();
  inject::TypeText("a");
  testkit::WaitUntilIdle();
}

TEST_F(Windows, TypingGoesOnInTheWindowThatWasInUseBeforeAnotherProgram) {
  const HWND tool = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  // Leaves for another program and comes back through the owner, as a desktop may do it. From an
  // icon, the owner is restored and activated while the tool is still minimised.
  const auto come_back = [&](bool from_icon) {
    input::Activated(GetActiveWindow(), false);
    const auto place = [&](int kind) {  // The owner comes back first.
      for (const HWND window : {top, tool})
        if (from_icon) input::Placed(window, GetWindowRect(window), kind);
    };
    place(SIZE_MINIMIZED);
    testkit::WaitUntilIdle();
    if (from_icon) input::Placed(top, GetWindowRect(top), SIZE_RESTORED);
    input::Activated(top, true);
    testkit::WaitUntilIdle();
    place(SIZE_RESTORED);
    testkit::WaitUntilIdle();
  };
  for (const bool from_icon : {false, true}) {
    SetActiveWindow(tool);
    come_back(from_icon);
    EXPECT_EQ(GetActiveWindow(), tool);
    // A click on the window beneath means that one, and so does the desktop within the program.
    input::Activated(tool, false);
    // The last argument says that the mouse did it. That is a choice of the user, so the tool does
    // not get the activation back.
    input::Activated(top, true, true);
    testkit::WaitUntilIdle();
    EXPECT_EQ(GetActiveWindow(), top);
    SetActiveWindow(tool);
    input::Activated(top, true);
    // Typing makes top the window in use, although the desktop had activated it without a click.
    TypeAfterThat();
    EXPECT_EQ(GetActiveWindow(), top);
    // Puts the tool in front without activating it. Going by the order on the screen would now
    // pick the wrong window.
    SetWindowPos(tool, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    come_back(from_icon);
    EXPECT_EQ(GetActiveWindow(), top) << "the tool has only shown itself";
  }
  DestroyWindow(tool);
}

// The box is hidden first, and the window beneath has the keyboard for a moment. If the box stays, the user has gone to
// that window.
TEST_F(Windows, TypingGoesOnWhereItWasAfterTheDesktopHasHiddenAll) {
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  testkit::WaitUntilIdle();  // until the display has told where the new box lies
  const auto place = [](HWND window, int kind) { input::Placed(window, GetWindowRect(window), kind); };
  // Three cases: the box is hidden and nothing typed, so the box is next; it is hidden but the
  // user types in top, so top is next; the box stays, so top is next.
  for (const auto& [hides_all, is_used] : {std::pair{true, false}, {true, true}, {false, false}}) {
    SetActiveWindow(box);
    if (hides_all) place(box, SIZE_MINIMIZED);
    input::Activated(top, true);
    testkit::WaitUntilIdle();
    if (is_used) TypeAfterThat();
    if (hides_all) place(top, SIZE_MINIMIZED);
    input::Activated(top, false);
    testkit::WaitUntilIdle();
    const HWND last = hides_all && !is_used ? box : top;
    // The choice must be settled while the program is still away, not only when it returns.
    EXPECT_EQ(GetLastActivePopup(top), last);
    for (const HWND window : {top, box}) place(window, SIZE_RESTORED);
    input::Activated(top, true);
    testkit::WaitUntilIdle();
    EXPECT_EQ(GetActiveWindow(), last);
  }
  DestroyWindow(box);
}

// The desktop gives the keyboard after all, but the program has opened a box since.
TEST_F(Windows, GetTheKeyboardBackOnlyIfNoneOfThemHasItByNow) {
  const HWND box = Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top);
  // With 0 nothing has happened since and top gets the keyboard back. With the box, the late
  // report must not take it away again.
  for (const HWND active : {HWND(0), box}) {
    SetActiveWindow(top);
    input::Activated(top, false);
    testkit::WaitUntilIdle();
    if (active) SetActiveWindow(active);
    input::Regained(top);
    testkit::WaitUntilIdle();
    EXPECT_EQ(GetActiveWindow(), active ? active : top);
  }
  DestroyWindow(box);
}

TEST_F(Windows, TypingGoesOnInTheWindowThatWasInUseBeforeABoxThatCloses) {
  const auto make = [&] { return Make("Plain", WS_POPUP | WS_CAPTION | WS_VISIBLE, {150, 150, 300, 250}, top); };
  const HWND tool = make(), unused = make();
  for (const HWND used : {tool, top}) {
    SetFocus(used);
    const HWND box = make();
    SetFocus(box);
    // Raises the unused window above the others, so that simply taking the topmost one after the
    // box closes would fail.
    SetWindowPos(unused, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    DestroyWindow(box);
    // Nothing is pumped in between: the focus has to be right as soon as DestroyWindow returns.
    EXPECT_EQ(GetFocus(), used);
  }
  DestroyWindow(unused);
  DestroyWindow(tool);
}

TEST_F(Windows, HearThatTheSessionEndsEvenIfTheyObject) {
  std::vector<UINT> heard;
  SetWindowProc(top, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
    if (message != WM_QUERYENDSESSION && message != WM_ENDSESSION)
      return DefWindowProc(window, message, wparam, lparam);
    heard.push_back(message);
    // What they ask then is closed unanswered.
    EXPECT_FALSE(PumpMessagesUntil([] { return false; }));
    // This is the objection to WM_QUERYENDSESSION; WM_ENDSESSION is expected all the same. The
    // inner loop above has no end of its own, so it can return false only because of WM_QUIT.
    return false;
  });
  // Without a window to tell, no end would come, and the loop below would wait for good.
  ASSERT_TRUE(input::SessionEnds());
  // Ends at WM_QUIT. The inner loop posts it again after taking it, so it arrives here too.
  for (MSG message; GetMessage(&message);) DispatchMessage(message);
  EXPECT_EQ(heard, (std::vector<UINT>{WM_QUERYENDSESSION, WM_ENDSESSION}));
}

}  // namespace
