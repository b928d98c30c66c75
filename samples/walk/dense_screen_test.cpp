// A desktop that draws everything at twice its size on a small screen.
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "testkit/real_programs.h"

namespace {

// Starts the real program at a scale of two on a virtual screen and measures its window from
// outside, with xdotool. The window has to lie within the screen on each side and still be taller
// than 400 of the 800 pixels.
TEST(DenseScreenTest, TheWindowFitsThoughItCantBeMadeSmaller) {
  constexpr int kScreenWidth = 1280, kScreenHeight = 800;
  const TestFolder folder;
  testkit::VirtualScreen screen;
  ASSERT_TRUE(screen.Start(folder));
  setenv("XDG_CONFIG_HOME", folder.Path("config").c_str(), 1);
  setenv("QT_SCALE_FACTOR", "2", 1);
  const testkit::Program client({"tstool"});
  // The client already has its copy of the variable; programs started from here on must not
  // inherit it.
  unsetenv("QT_SCALE_FACTOR");
  const std::string place = folder.Path("place");
  const std::vector<std::string> measure{
      "sh", "-c", "xdotool search --onlyvisible --name 'Tessaril Client' getwindowgeometry --shell >\"$0\"", place};
  // The search fails until the window shows, so the command is repeated until it exits with 0.
  ASSERT_TRUE(testkit::Eventually([&] { return testkit::Program(measure).Wait() == 0; }));

  std::map<std::string, int> found;
  std::istringstream lines(folder.Read("place"));
  for (std::string name, value; std::getline(lines, name, '=') && std::getline(lines, value);)
    found[name] = std::stoi(value);
  EXPECT_GE(found["X"], 0);
  EXPECT_GE(found["Y"], 0);
  EXPECT_LE(found["X"] + found["WIDTH"], kScreenWidth);
  EXPECT_LE(found["Y"] + found["HEIGHT"], kScreenHeight);
  EXPECT_GT(found["HEIGHT"], kScreenHeight / 2) << "It is smaller than it needs to be.";
}

}  // namespace
