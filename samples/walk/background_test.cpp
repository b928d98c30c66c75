// A program that the user has left for another one.
#include <gtest/gtest.h>

#include "testkit/real_programs.h"

namespace {

using testkit::Eventually, testkit::Program;

constexpr char kAlert[] = "^Larkmoor : ", kTips[] = "Hints and Tips\n";

class BackgroundTest : public testing::Test {
 protected:
  void SetUp() override {
    setenv("XDG_CONFIG_HOME", folder_.Path("config").c_str(), 1);
    ASSERT_TRUE(screen_.Start(folder_));
  }

  std::string TitleInUse() const {
    const std::string title = folder_.Path("title");
    Program({"sh", "-c", "xdotool getactivewindow getwindowname >\"$0\"", title}).Wait();
    return folder_.Read("title");
  }
  static bool IsShown(const std::string& title) {
    return Program({"xdotool", "search", "--onlyvisible", "--name", title}).Wait() == 0;
  }
  static bool IsAlertShown() { return IsShown(kAlert); }

  TestFolder folder_;
  testkit::VirtualScreen screen_;
};

// The user leaves while a box shows the progress of some work. The box closes, and the result is reported.
TEST_F(BackgroundTest, ItsMessagesDontTakeTheKeyboard) {
  const Program gallery({"kit_gallery", "alert-late"});
  ASSERT_TRUE(Eventually([&] { return TitleInUse() == "Import\n"; }));
  Program({"xdotool", "getactivewindow", "mousemove", "--window", "%1", "20", "60", "click", "1"}).Wait();
  const Program other({"controls_gallery"});
  ASSERT_TRUE(Eventually(IsAlertShown));
  EXPECT_EQ(TitleInUse(), "Standard controls\n");

  EXPECT_TRUE(screen_.Keys(kAlert, {"Return"}));
  EXPECT_TRUE(Eventually([] { return !IsAlertShown(); })) << "Its button didn't get the focus.";
}

// The user closes a box and clicks another program before this one has noticed either.
TEST_F(BackgroundTest, ABoxThatClosesDoesntFetchTheKeyboardBack) {
  const Program other({"controls_gallery"});
  ASSERT_TRUE(Eventually([&] { return TitleInUse() == "Standard controls\n"; }));
  const Program gallery({"kit_gallery", "tips"});
  ASSERT_TRUE(Eventually([&] { return TitleInUse() == kTips; }));
  constexpr char kCloseAndLeave[] =
      "pid=$(xdotool getactivewindow getwindowpid)\n"
      "xdotool search --onlyvisible --name '^Window kit$' windowsize --sync %1 500 350 windowmove --sync %1 10 40\n"
      "xdotool search --onlyvisible --name '^Standard controls$' windowmove --sync %1 760 480\n"
      "kill -STOP $pid; xdotool key Escape\n"
      "xdotool search --onlyvisible --name '^Standard controls$' mousemove --window %1 300 200 click 1\n"
      "until [ \"$(xdotool getactivewindow getwindowname)\" = 'Standard controls' ]; do :; done; kill -CONT $pid";
  Program({"sh", "-c", kCloseAndLeave}).Wait();
  ASSERT_TRUE(Eventually([] { return !IsShown("^Hints"); }));
  for (int look = 0; look < 20; ++look) ASSERT_EQ(TitleInUse(), "Standard controls\n");
}

// The user comes back to a program with a box open. The desktop gives the keyboard to the window beneath, and names it
// as the active one a little later. Until then it names the other program, or none.
TEST_F(BackgroundTest, ABoxHasTheKeyboardAgainBeforeTheDesktopSaysSo) {
  constexpr char kNameNone[] =
      "python3 -c \"from ctypes import *; x = CDLL('libX11.so.6'); x.XOpenDisplay.restype = c_void_p\n"
      "d = c_void_p(x.XOpenDisplay(None))\n"
      "x.XDeleteProperty(d, x.XDefaultRootWindow(d), x.XInternAtom(d, b'_NET_ACTIVE_WINDOW', 0)); "
      "x.XCloseDisplay(d)\"\n";
  for (const std::string names : {"", kNameNone}) {
    const Program gallery({"kit_gallery", "tips"});
    ASSERT_TRUE(Eventually([&] { return TitleInUse() == kTips; }));
    const Program other({"controls_gallery"});
    ASSERT_TRUE(Eventually([&] { return TitleInUse() == "Standard controls\n"; }));
    Program({"xdotool", "getactivewindow", "mousemove", "--window", "%1", "300", "200", "click", "1"}).Wait();
    // For a moment after it has opened a box, the program would ask for the keyboard again.
    Program({"sleep", "0.5"}).Wait();
    EXPECT_TRUE(screen_.WithoutDesktop(names + "xdotool search --onlyvisible --name '^Window kit$' windowfocus --sync"
                                               " sleep 0.2"));
    ASSERT_TRUE(Eventually([&] { return TitleInUse() != "Standard controls\n" && TitleInUse() != ""; }));
    ASSERT_TRUE(screen_.Press("Escape"));
    EXPECT_TRUE(Eventually([] { return !IsShown("^Hints"); })) << "The key was lost.";
  }
}

}  // namespace
