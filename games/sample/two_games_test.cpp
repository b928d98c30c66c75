// Two real games on a virtual screen, played with real keys and clicks through the real service.
#include "games/comms/testing/caller.h"
#include "games/service/testing/test_service.h"
#include "platform/base/file.h"
#include "testkit/real_programs.h"

namespace games::sample {
namespace {

using namespace testing_support;
using testkit::Eventually;
using testkit::Program;

constexpr int kProposal = 1;
constexpr const char *kFirstWindow = "player 1$", *kSecondWindow = "player 2$";
// A process has one line, so BLUE's client is this program once more, told so by this variable.
constexpr const char* kPortVariable = "TEST_PORT_FOR_BLUE";

std::string Result() {
  std::string result;
  tsGetResult(result);
  return result;
}

// Does what the games client does around a game, and returns the game's result.
std::string RunGame(const std::function<void()>& meanwhile) {
  Await(mtype::kStart);
  tsPlay('N');
  Await(mtype::kPlay);
  EXPECT_EQ(tsStartplay(0, true), ts_error::kOk);
  Program game({"sample_game", "3"});
  if (meanwhile) {
    EXPECT_TRUE(Eventually([] { return tsGetCommsOwner() != 0; }));
    meanwhile();
  }
  EXPECT_EQ(game.Wait(), 0u);
  EXPECT_EQ(tsGetCommsOwner(), 0);
  EXPECT_EQ(tsEndplay(true), ts_error::kOk);
  Expect(mtype::kEndplay);
  return Result();
}

class TwoGames : public testing::Test {
 protected:
  // RED's side. `play` works both windows.
  void Run(const std::function<void()>& play, std::string_view red_result, std::string_view blue_result) {
    if (const char* port = std::getenv(kPortVariable)) return RunAsBlue(std::atoi(port), blue_result);
    const TestService service;
    ASSERT_TRUE(screen_.Start(service.folder()));
    Connect(service.port());
    CreateAndLogIn("RED");
    tsLockin(Create(ProposalRecord{.game = "SAMPLE", .places = 2, .time = "NOW"}).id);
    Program blue({"env", std::string(kPortVariable) + "=" + service.port_text(),
                  "LARKMOOR_SESSION=blue" + service.port_text(), GetModuleFileName(),
                  std::string("--gtest_filter=*.") + testing::UnitTest::GetInstance()->current_test_info()->name()});
    Await(mtype::kOffer);
    tsAccept(kProposal, "BLUE");
    tsStartgame();
    // A window that opens takes the keyboard, so both have to be there first.
    const auto play_when_open = [&] {
      for (const char* window : {kFirstWindow, kSecondWindow}) Keys(window, {"Shift_L"});
      play();
    };
    EXPECT_EQ(RunGame(play_when_open), red_result);
    EXPECT_EQ(Await(mtype::kMessage).text, "Good game");
    EXPECT_EQ(blue.Wait(), 0u);
  }

  static void RunAsBlue(int port, std::string_view result) {
    Connect(port);
    CreateAndLogIn("BLUE");
    tsLockin(kProposal);
    tsOffer(kProposal);
    EXPECT_EQ(RunGame(nullptr), result);
    tsMessage("BLUE", "Good game");
    Await(mtype::kMessage);
  }

  void Keys(const char* window, std::vector<std::string> keys) { ASSERT_TRUE(screen_.Keys(window, std::move(keys))); }
  static void AwaitResult(std::string_view result) {
    EXPECT_TRUE(Eventually([&] { return Result() == result; })) << Result();
  }

  StartedApi api_;
  testkit::VirtualScreen screen_;
};

TEST_F(TwoGames, ArePlayedToTheEnd) {
  Run(
      [&] {
        Keys(kSecondWindow, {"1"});
        Keys(kFirstWindow, {"2"});
        AwaitResult("left 1-0");
        Keys(kSecondWindow, {"Right", "space"});
        Keys(kFirstWindow, {"Shift_L"});  // brings it to the front
        // A click on the scissors.
        Program(
            {"xdotool", "search", "--name", kFirstWindow, "mousemove", "--window", "%1", "290", "280", "click", "1"})
            .Wait();
        AwaitResult("won 2-0");
        Keys(kFirstWindow, {"Return"});
        Keys(kSecondWindow, {"Return", "Return"});  // the first may come before the last frame is shown
      },
      "won 2-0", "lost 0-2");
}

TEST_F(TwoGames, EndWhenAPlayerGivesUp) {
  Run(
      [&] {
        Keys(kSecondWindow, {"Escape", "Escape"});
        AwaitResult("opponent left 0-0");
        Keys(kFirstWindow, {"Escape"});
      },
      "opponent left 0-0", "left 0-0");
}

}  // namespace
}  // namespace games::sample
