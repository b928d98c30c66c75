/*
 * Checks how windows made with calls such as CreateWindowEx behave as Qt windows: their owner,
 * place, menu and keyboard. The test's thread makes and shows them, while Qt's side of a window is
 * reached through OnDisplayAndWait. The DISABLED_ tests need a window manager, so the last test
 * starts this same program again with a virtual screen and runs them there. Most of them block the
 * display thread while xdotool clicks, so that presses are read late, then type a key and look
 * where it arrives. A second connection to the server plays another program.
 */
#include "platform/display/top_window.h"

#include <gtest/gtest.h>
#include <xcb/xcb.h>

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QKeyEvent>
#include <array>
#include <atomic>
#include <memory>

#include "platform/base/file.h"
#include "platform/display/display.h"
#include "platform/display/qt_dialogs.h"
#include "platform/display/qt_display.h"
#include "testkit/real_programs.h"

namespace {

// Otherwise some desktops would bring the owner back with it.
TEST(TopWindow, HasNoOwnerWhileThatIsMinimizedAndItIsOnlyToBeSeen) {
  RegisterClass({.name = "Plain"});
  const HWND main = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  const HWND note = CreateWindowEx({.class_name = "Plain", .style = WS_POPUP | WS_CAPTION, .parent = main});
  const auto has_owner = [&] {
    bool found = false;
    OnDisplayAndWait([&] { found = QtDisplay::Get()->Find(note)->transientParent(); });
    return found;
  };
  // Hides the window again, so that each call starts from a hidden one and the owner is chosen
  // anew.
  const auto has_owner_when_shown = [&](int command) {
    ShowWindow(note, command);
    const bool found = has_owner();
    ShowWindow(note, SW_HIDE);
    return found;
  };
  EXPECT_TRUE(has_owner_when_shown(SW_SHOWNA));
  ShowWindow(main, SW_MINIMIZE);
  EXPECT_FALSE(has_owner_when_shown(SW_SHOWNA));
  // SW_SHOW may give the window the keyboard, so it isn't only to be seen and keeps its owner,
  // even a minimized one.
  EXPECT_TRUE(has_owner_when_shown(SW_SHOW));
  ShowWindow(main, SW_RESTORE);
  EXPECT_TRUE(has_owner_when_shown(SW_SHOWNA));

  ShowWindow(note, SW_SHOW);
  // This time the note stays open while its owner becomes an icon. That alone must not change the
  // owner; only the next SW_SHOWNA does.
  ShowWindow(main, SW_MINIMIZE);
  EXPECT_TRUE(has_owner());
  const auto state = [&] { return QtDisplay::Get()->Find(note)->windowStates(); };
  OnDisplayAndWait([&] { QtDisplay::Get()->Find(note)->setWindowStates(Qt::WindowMinimized); });  // as some desktops do
  ShowWindow(note, SW_SHOWNA);
  EXPECT_FALSE(has_owner()) << "It was open before, and the desktop has hidden it with its owner.";
  OnDisplayAndWait([&] { EXPECT_EQ(state(), Qt::WindowNoState); });
  DestroyWindow(main);
}

// The key that does that is none of the window's.
TEST(TopWindow, OpensNoMenuWhenAltAndShiftChangeTheLayout) {
  RegisterClass({.name = "Plain"});
  const HWND window = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  int opened = 0;
  SetWindowProc(window, [&](HWND target, UINT message, WPARAM wparam, LPARAM lparam) {
    opened += message == WM_SYSCOMMAND;
    return DefWindowProc(target, message, wparam, lparam);
  });
  const auto send = [&](QEvent::Type type, int key) {
    OnDisplayAndWait([&] {
      QKeyEvent event(type, key, Qt::NoModifier);
      QCoreApplication::sendEvent(QtDisplay::Get()->Find(window), &event);
    });
  };
  // The count runs on over both rounds. Alt alone raises it from 0 to 1; Alt with the unknown key
  // in between must leave it at 1.
  for (const int with : {0, int(Qt::Key_unknown)}) {
    send(QEvent::KeyPress, Qt::Key_Alt);
    if (with) send(QEvent::KeyPress, with);
    send(QEvent::KeyRelease, Qt::Key_Alt);
    // The message may come after the event has been handled. Without the wait, a wrong second one
    // could be missed.
    testkit::WaitUntilIdle();
    EXPECT_EQ(opened, 1);
  }
  DestroyWindow(window);
}

TEST(TopWindow, StaysAnIconWhenTheProgramMovesIt) {
  RegisterClass({.name = "Plain"});
  const HWND window = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  ShowWindow(window, SW_MINIMIZE);
  const RECT place{50, 60, 250, 160};
  MoveWindow(window, place);
  OnDisplayAndWait([&] {
    TopWindow& shown = *QtDisplay::Get()->Find(window);
    EXPECT_EQ(shown.windowStates(), Qt::WindowMinimized);
    shown.setWindowStates(Qt::WindowNoState);  // The user brings it back.
    QCoreApplication::processEvents();
    // A RECT holds edges and a QRect a size: 250 - 50 = 200 wide, 160 - 60 = 100 high. The place
    // given to the icon counts once the window is back.
    EXPECT_EQ(shown.geometry(), QRect(50, 60, 200, 100));

    // Now two places compete: one given to the icon, and a newer one given after the state has
    // changed but before any event was processed. The newer one must win, not the one kept for the
    // icon's return.
    shown.setWindowStates(Qt::WindowMinimized);
    shown.PlaceAt(place);
    shown.setWindowStates(Qt::WindowNoState);
    shown.PlaceAt({150, 160, 250, 260});  // before the desktop reports that it is back
    QCoreApplication::processEvents();
    EXPECT_EQ(shown.geometry(), QRect(150, 160, 100, 100));
  });
  DestroyWindow(window);
}

constexpr char kDesktopVariable[] = "DESKTOP_OF_TEST";  // the file with the window manager's process

// The shell reads the process number from the file that the variable names. The minus before it
// makes kill signal the whole process group, and the "--" keeps it from being read as an option.
void SignalDesktop(const std::string& signal) {
  testkit::Program({"sh", "-c", "kill -s " + signal + " -- -$(cat \"$" + kDesktopVariable + "\")"}).Wait();
}

// Asks Qt, not the server, which window has the focus, and repeats that until it is the given one.
// The result tells whether that happened in time.
bool AwaitKeyboard(HWND window) {
  return testkit::Eventually([&] {
    bool has_keyboard = false;
    OnDisplayAndWait([&] { has_keyboard = QGuiApplication::focusWindow() == QtDisplay::Get()->Find(window); });
    return has_keyboard;
  });
}

// Sees when Qt's own request has come back from the server.
struct RequestWatch : QAbstractNativeEventFilter {
  // Looks for a client message to the watched window that a program has sent (bit 0x80) and whose
  // first value says that it comes from an application, not from the user. It returns false, so
  // that the event goes on to Qt's other filters and the test sees what they make of it.
  bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
    constexpr unsigned kSentByProgram = 0x80, kByProgram = 1;
    const auto& event = *static_cast<const xcb_client_message_event_t*>(message);
    if (event.response_type == (XCB_CLIENT_MESSAGE | kSentByProgram) && event.window == window &&
        event.data.data32[0] == kByProgram)
      has_come = true;
    return false;
  }
  // Written on the display thread while the test's thread polls it.
  std::atomic<bool> has_come = false;
  WId window = 0;
};

// The disabled tests are for a process of their own, on a virtual screen.
TEST(TopWindow, DISABLED_DoesntTakeItsRequestForTheDesktopsAnswer) {
  RegisterClass({.name = "Plain"});
  const HWND asking = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  const HWND other = CreateWindowEx({.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE});
  bool has_moved = false;
  // The focus must have settled first, or its late arrival would count as a move.
  EXPECT_TRUE(AwaitKeyboard(other));
  // A stopped desktop can't answer, so a focus change from here on can only come from Qt's own
  // request.
  SignalDesktop("STOP");
  RequestWatch request;
  QMetaObject::Connection moves;
  OnDisplayAndWait([&] {
    moves = QObject::connect(qApp, &QGuiApplication::focusWindowChanged, qApp, [&] { has_moved = true; });
    // Qt asks the filter installed last first, so this one sees the message even if an earlier one
    // swallows it.
    qGuiApp->installNativeEventFilter(&request);
    TopWindow& window = *QtDisplay::Get()->Find(asking);
    request.window = window.winId();
    window.requestActivate();
  });
  EXPECT_TRUE(testkit::Eventually([&] { return request.has_come.load(); }));
  OnDisplayAndWait([&] {
    qGuiApp->removeNativeEventFilter(&request);
    // Handles what Qt may have queued because of the request, while the connection still reports
    // it. Both the filter and the connection refer to locals, so they must be gone before the test
    // ends.
    QCoreApplication::processEvents();
    QObject::disconnect(moves);
  });
  EXPECT_FALSE(has_moved);
  // The desktop has to run again before the next test, which relies on its answers.
  SignalDesktop("CONT");
  for (const HWND window : {asking, other}) DestroyWindow(window);
}

// Clicks the windows, which have the server's numbers, one after the other. Meanwhile the program stands still. While
// the desktop is busy, it may ignore a click, which is then repeated.
void ClickWhileStill(const std::vector<std::string>& windows) {
  // The first argument after the script is $0, here the window. The click lands 50 pixels inside
  // its corner. Then the focus is looked up 100 times, 0.01 s apart, so a click that had no effect
  // is repeated after a good second.
  constexpr char kClick[] =
      "while :; do\n"
      "  xdotool mousemove --window $0 50 50 click 1\n"
      "  for look in $(seq 100); do [ $(xdotool getwindowfocus) = $0 ] && exit; sleep 0.01; done\n"
      "done";
  // Holding the display thread is what makes the program stand still: the presses queue up and are
  // read only after the last window has got the focus.
  OnDisplayAndWait([&] {
    for (const std::string& window : windows) testkit::Program({"sh", "-c", kClick, window}).Wait();
  });
}

std::string ServersNumber(HWND window) {
  std::string number;
  OnDisplayAndWait([&] { number = std::to_string(QtDisplay::Get()->Find(window)->winId()); });
  return number;
}

// The desktop moves the window only after all that it was asked for before.
void TypeAfterTheDesktop(const std::string& window, int x) {
  // With --sync, xdotool goes on to the key only once the window has moved, so x must differ from
  // its present place. The key names no window and goes to whichever has the focus.
  testkit::Program({"xdotool", "windowmove", "--sync", window, std::to_string(x), "300", "key", "a"}).Wait();
}

// The program stands still while the user presses one window, goes on to another and types there.
TEST(TopWindow, DISABLED_LeavesTheUserWhereHeIsWhenAnOlderPressComes) {
  RegisterClass({.name = "Plain"});
  HWND pressed = 0, typed_in = 0;
  const auto make = [&](int x) {
    const HWND made = CreateWindowEx(
        {.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, .x = x, .y = 100, .cx = 300, .cy = 200});
    SetWindowProc(made, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
      if (message == WM_LBUTTONDOWN) pressed = window;
      if (message == WM_CHAR) typed_in = window;
      return DefWindowProc(window, message, wparam, lparam);
    });
    return made;
  };
  // The windows span 100 to 400 and 600 to 900, so neither covers the spot where the other is
  // clicked.
  const HWND left = make(100), last = make(600);
  EXPECT_TRUE(AwaitKeyboard(last));
  ClickWhileStill({ServersNumber(left), ServersNumber(last)});
  // The presses come in order, so once the last window has reported its own, the older one has
  // been dealt with too.
  EXPECT_TRUE(testkit::Eventually([&] { return pressed == last; }));
  TypeAfterTheDesktop(ServersNumber(last), 650);
  EXPECT_TRUE(testkit::Eventually([&] { return typed_in != 0; }));
  EXPECT_EQ(typed_in, last);
  for (const HWND window : {left, last}) DestroyWindow(window);
}

// For the server, each connection is a program of its own.
class OtherProgram {
 public:
  // Its own connection gives the window a number outside the range of Qt's connection, which is
  // how IsOwn tells programs apart. The place, from y = 500 down, keeps clear of the tests'
  // windows. The requests are only buffered until the flush.
  OtherProgram() : server_(xcb_connect(nullptr, nullptr)), window_(xcb_generate_id(server_)) {
    const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(server_)).data;
    const std::uint32_t events = XCB_EVENT_MASK_KEY_PRESS;
    xcb_create_window(server_, XCB_COPY_FROM_PARENT, window_, screen.root, 600, 500, 300, 200, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, screen.root_visual, XCB_CW_EVENT_MASK, &events);
    // Otherwise the desktop would choose the place.
    constexpr std::uint32_t kPlaceIsChosen = 1, kBits = 32;
    constexpr std::array<std::uint32_t, 18> kHints{kPlaceIsChosen};  // as long as the server wants them
    xcb_change_property(server_, XCB_PROP_MODE_REPLACE, window_, XCB_ATOM_WM_NORMAL_HINTS, XCB_ATOM_WM_SIZE_HINTS,
                        kBits, kHints.size(), kHints.data());
    xcb_map_window(server_, window_);
    xcb_flush(server_);
  }
  // A copy would close the same connection twice.
  OtherProgram(const OtherProgram&) = delete;
  ~OtherProgram() { xcb_disconnect(server_); }
  std::string Window() const { return std::to_string(window_); }
  // Takes events from the queue without waiting, dropping others, up to and including the first
  // key press. So each press is reported once, and an empty queue gives false.
  bool HasGotKey() const {
    while (const std::unique_ptr<xcb_generic_event_t, decltype(&free)> event{xcb_poll_for_event(server_), free})
      if (event->response_type == XCB_KEY_PRESS) return true;
    return false;
  }

 private:
  // Must stay before window_, whose number is drawn from this connection.
  xcb_connection_t* const server_;
  const xcb_window_t window_;
};

// The tool was used last, so the program goes on there when the user comes back.
TEST(TopWindow, DISABLED_LeavesTheUserInAnotherProgramWhenAnOlderPressComes) {
  RegisterClass({.name = "Plain"});
  const auto make = [](DWORD style, int x, HWND owner) {
    return CreateWindowEx(
        {.class_name = "Plain", .style = style | WS_VISIBLE, .x = x, .y = 100, .cx = 300, .cy = 200, .parent = owner});
  };
  const HWND main = make(WS_OVERLAPPEDWINDOW, 100, 0), tool = make(WS_POPUP | WS_CAPTION, 600, main);
  EXPECT_TRUE(AwaitKeyboard(tool));
  const OtherProgram other;
  int presses = 0;
  SetWindowProc(main, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    presses += message == WM_LBUTTONDOWN;
    return DefWindowProc(window, message, wparam, lparam);
  });
  constexpr int kTries = 5;
  for (int i = 1; i <= kTries; ++i) {
    // Each try starts the same way: the tool gets the keyboard, then the user leaves for the other
    // program.
    ClickWhileStill({ServersNumber(tool)});
    EXPECT_TRUE(AwaitKeyboard(tool));
    ClickWhileStill({other.Window()});
    EXPECT_TRUE(testkit::Eventually([&] { return !GetActiveWindow(); }));
    // Only the press made during the coming standstill may end the wait below.
    presses = 0;
    ClickWhileStill({ServersNumber(main), other.Window()});
    EXPECT_TRUE(testkit::Eventually([&] { return presses > 0; }));
    testkit::WaitUntilIdle();
    // The place is new in each try, 110, 120 and so on to 150, so there is a move to wait for.
    TypeAfterTheDesktop(ServersNumber(main), 100 + i * 10);
    // Ends with either outcome: the key has reached the other program, or one of our windows has
    // become active. The next line accepts only the first.
    EXPECT_TRUE(testkit::Eventually([&] { return other.HasGotKey() || GetActiveWindow(); }));
    ASSERT_EQ(GetActiveWindow(), 0u);
  }
  DestroyWindow(main);
}

// The user has asked for it while the program was busy, and has gone on to another one.
TEST(TopWindow, DISABLED_HasNoSystemDialogThatTakesTheKeyboardFromAnotherProgram) {
  RegisterClass({.name = "Plain"});
  const HWND main = CreateWindowEx(
      {.class_name = "Plain", .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, .x = 100, .y = 100, .cx = 300, .cy = 200});
  const OtherProgram other;
  ClickWhileStill({ServersNumber(main)});
  EXPECT_TRUE(AwaitKeyboard(main));
  ClickWhileStill({other.Window()});
  EXPECT_TRUE(testkit::Eventually([&] { return !GetActiveWindow(); }));
  {
    // Kept until the end of the block, so that the dialog is still there while the key is typed,
    // and let go before its owner is destroyed.
    const auto dialog = QtDialogs().Show(main, "Open", FileDialogState(), [](auto, const auto&) {});
    TypeAfterTheDesktop(ServersNumber(main), 110);
    bool has_dialog = false;
    EXPECT_TRUE(testkit::Eventually([&] {
      // Any focus window of Qt's counts, since the dialog has no HWND here to look for.
      OnDisplayAndWait([&] { has_dialog = QGuiApplication::focusWindow(); });
      return has_dialog || other.HasGotKey();
    }));
    EXPECT_FALSE(has_dialog);
  }
  DestroyWindow(main);
}

// What was typed went to a window that the desktop had not given the keyboard, or that the user had left.
TEST(TopWindow, HasTheKeyboardOnlyWhereTheUserIs) {
  const TestFolder folder;
  testkit::VirtualScreen screen;
  ASSERT_TRUE(screen.Start(folder));
  // Set before the program below starts, which inherits it and hands it on to the shell in
  // SignalDesktop.
  setenv(kDesktopVariable, folder.Path("desktop").c_str(), 1);
  // The filter picks just the disabled tests, so this test doesn't start itself again. The exit
  // code is 0 only if they all pass.
  EXPECT_EQ(testkit::Program({GetModuleFileName(), "--gtest_also_run_disabled_tests", "--gtest_brief=1",
                              "--gtest_filter=TopWindow.DISABLED_*"})
                .Wait(),
            0u);
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
}

}  // namespace
