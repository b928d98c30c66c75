// A program that the user has left for another one.
#include <gtest/gtest.h>

#include "testkit/real_programs.h"

namespace {

using testkit::Eventually, testkit::Program;

constexpr char kAlert[] = "^Larkmoor : ";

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

}  // namespace
