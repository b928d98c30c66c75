// The two programs as processes of their own, with the test in the games client's place.
#include <gmock/gmock.h>

#include "games/launchers/testing/test_game.h"
#include "outside/line/virtual_device.h"
#include "testkit/web_server.h"

namespace games {
namespace {

using outside::IoctlCode;
using testkit::Eventually;
using testkit::Program;

// The constructor brings the virtual device to the connected and then suspended state before a
// test body runs, so no test has to prepare the line itself. LineIsTaken counts a non-zero
// kCommsOwner as taken.
class LauncherPrograms : public testing::Test {
 protected:
  LauncherPrograms() {
    device->Start();
    device->Ioctl(IoctlCode::kEnableBridge, 1);
    EXPECT_EQ(device->Connect(), 0);
    EXPECT_EQ(device->Suspend(), 0);
  }
  ~LauncherPrograms() override { setenv("QT_QPA_PLATFORM", "offscreen", 1); }  // A virtual screen ends with its test.
  bool LineIsTaken() const { return device->Ioctl(IoctlCode::kCommsOwner, 0) != 0; }

  const std::shared_ptr<outside::VirtualDevice> device = outside::VirtualDevice::Open();
  testing_support::TestGame game;
};

// A missing path makes CreateProcess fail, and without -tsexe the dialog's path stays empty. Both
// have to end in exit code 1.
TEST_F(LauncherPrograms, QuorWiglHoldsTheLineWhileTheGameRuns) {
  EXPECT_EQ(Program({"quorwigl", "-tsexe", game.folder.Path("missing")}).Wait(), 1u);
  EXPECT_EQ(Program({"quorwigl", game.path()}).Wait(), 1u);

  // Only the word after -tsexe is kept, so the game notes its working folder and no arguments.
  // That is why AwaitStart has a single element.
  Program launcher({"quorwigl", "-tsexe", game.path(), "not passed on"});
  EXPECT_THAT(game.AwaitStart(), testing::ElementsAre(game.folder.path()));
  EXPECT_TRUE(Eventually([&] { return LineIsTaken(); }));
  game.End();
  EXPECT_EQ(launcher.Wait(), 0u);
  EXPECT_FALSE(LineIsTaken());
}

// The launcher holds the line for a second before it waits for the game, which gives the polling
// here time to see it.
TEST_F(LauncherPrograms, QuorWiglIsSeenToHoldTheLineForAGameThatEndsAtOnce) {
  Program launcher({"quorwigl", "-tsexe", "/bin/true"});
  EXPECT_TRUE(Eventually([&] { return LineIsTaken(); }));
  EXPECT_EQ(launcher.Wait(), 0u);
}

TEST_F(LauncherPrograms, QuorWglLaunchesAGameAndReturnsTheLine) {
  const testkit::WebServer server;
  server.folder.Write("home.html", "<title>Home</title><a href=\"map.qvw\">Play</a><img src=\"map.png\">");
  server.folder.Write("map.qvw", "a world");
  // The class has to be stored before the launcher starts, because HelperTable looks up .qvw in
  // its constructor.
  game.OpensWorldFiles();
  testkit::VirtualScreen screen;
  ASSERT_TRUE(screen.Start(game.folder));

  Program launcher({"quorwgl", "-tsr", "-tsnlb", "-tsid", "7", "-tsnurl", server.Address("home.html")});
  // Pictures are asked for once the page is on view.
  ASSERT_TRUE(Eventually([&] { return server.WasAsked("/home.html?pl_id=7") && server.WasAsked("/map.png"); }));
  EXPECT_TRUE(LineIsTaken());
  ASSERT_TRUE(screen.Keys("^QuorWgl", {"Escape", "Right", "Return"}));
  // Element 0 is the working folder, so element 1 is the first argument, the file that was
  // fetched.
  EXPECT_THAT(game.AwaitStart().at(1), testing::EndsWith("/map.qvw"));
  game.End();
  ASSERT_TRUE(screen.Keys("^QuorWgl", {"shift+Tab", "space"}));
  EXPECT_EQ(launcher.Wait(), 0u);
  EXPECT_FALSE(LineIsTaken());
}

}  // namespace
}  // namespace games
