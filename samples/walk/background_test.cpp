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
  static bool IsAlertShown() { return Program({"xdotool", "search", "--onlyvisible", "--name", kAlert}).Wait() == 0; }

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
  ASSERT_TRUE(Eventually([] {
    return Program({"xdotool", "search", "--onlyvisible", "--name", "^Hints"}).Wait() != 0;
  }));
  for (int look = 0; look < 20; ++look) ASSERT_EQ(TitleInUse(), "Standard controls\n");
}

}  // namespace
