// Games that go wrong. The one that goes right is in main_road_test.cpp.
#include <gmock/gmock.h>

#include <fstream>

#include "games/app/testing/running_client.h"
#include "games/client/api/api_lock.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// RED is the client under test and BLUE a scripted player on the test service. Each test calls
// StartGame with a program that behaves as the case needs, then checks where the client ends up.
struct GameSession : RunningClient {
  void StartGame(const std::string& path, const std::string& launcher = "") {
    StartInLobby("RED");
    const auto choose_game = [&] {
      app.settings.games.GetGame("SAMPLE")->path = path;
      app.settings.games.GetGame("SAMPLE")->launcher = launcher;
    };
    choose_game();
    Propose();
    // BLUE joins after RED has proposed, so the proposal is already there to be listed.
    blue.emplace(service.port(), "BLUE");
    const int proposal = blue->List<ProposalRecord>(browser::kProposal).at(0).id;
    // Each record is created before the code that follows it is sent, so it exists when the client
    // acts on that code.
    blue->Create(GamePlayerRecord{.nickname = "BLUE", .game = "SAMPLE"});
    blue->Send(ServerCode::Plockin, proposal);
    blue->Create(OfferRecord{.proposalId = proposal, .nickname = "BLUE", .kind = 'P', .status = 'P'});
    blue->Send(ServerCode::Poffer, proposal);
    AcceptChallenger();
    const CTSPagerMsg page{"BLUE", "RED", pager_letter::kNickname, "Ready?"};
    // Sent and not posted, because the message carries the address of a local variable that must
    // outlive its handling.
    main_window().SendMessage(kPagerMessage, WPARAM(&page));
    if (tool) {
      page_window = Await(kIdPager);
      // The page is made active first so that the tool opens over it. Both handles are kept for
      // tests that check what is hidden or active later.
      SetActiveWindow(page_window);
      Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar).GetTool(*tool).DoClick();
      tool_window = Await(*tool == CTSToolbar::kAbout ? kIdAbout : kIdSetupHub);
      choose_game();  // The setup has read the games anew.
    }
    Press(kIdLockerRoom, CLockerRoomDlg::kStart);
  }
  static bool ShowsPage() { return Shows(kIdPager, cPagerDlg::kConversation, "Ready?"); }
  // Seeing the room is not enough: a line from BLUE has to arrive, which needs the line back, and
  // quitting has to lead to the channels.
  void ExpectLockerRoomToWork() {
    Await(kIdLockerRoom);
    EXPECT_TRUE(ShowsPage());
    blue->Send(ServerCode::Pmessage, 0, "still here");
    EXPECT_TRUE(Eventually([&] { return Shows(kIdLockerRoom, CLockerRoomDlg::kChatList, "still here"); }));
    PressQuit();
    Await(kIdChannelSetup);
  }

  std::optional<CTSToolbar::Tool> tool;  // opened over the page before the game starts
  HWND page_window = 0, tool_window = 0;
  std::optional<TestPlayer> blue;
};

TEST_F(GameSession, AGameThatCannotBeStartedGivesTheLockerRoomBack) {
  // This is a data file, so no process can be created from it and PlayGame handles the failure.
  StartGame(ShippedFile("games.inf"));
  EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr("Failed to start the game.")));
  ExpectLockerRoomToWork();
}

TEST_F(GameSession, AGameThatFailsBeforeItTakesTheLineIsNotWaitedFor) {
  // The program false does start, but ends with code 1. HasFailed sees that, and EndGame shows the
  // same text as for a failed start.
  StartGame("false");
  EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr("Failed to start the game.")));
  ExpectLockerRoomToWork();
}

TEST_F(GameSession, AGameThatNeverTakesTheLineCanBeCancelled) {
  tool = CTSToolbar::kAbout;
  // The program true ends with 0, as a launcher may after starting its game, so the watch goes on
  // waiting until it is cancelled.
  StartGame("true");
  Find<CTSButton>(kIdNone, CBackgroundDlg::kCancelGameButton);
  EXPECT_FALSE(::IsWindowVisible(tool_window));
  // Only the small window's one button can be used, whichever window closes late.
  main_window().SendMessage(kQuitMessage, kIdAbout);
  EXPECT_FALSE(main_window().Find<skin::Control>(CBackgroundDlg::kHelpButton)->GetEnabled());
  // Nor does a line for the room that is typed on press it.
  inject::TypeText(" and so on\n");
  // Without this wait the list of boxes could be empty only because the keys had not been handled
  // yet.
  testkit::WaitUntilIdle();
  EXPECT_THAT(boxes.Take(), testing::IsEmpty());
  Press(kIdNone, CBackgroundDlg::kCancelGameButton);
  EXPECT_FALSE(ShowsPage());  // The game has the line.
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("Are you sure you want to cancel?")));
  EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr("was not started by the game")));
  ExpectLockerRoomToWork();
}

TEST_F(GameSession, AfterAGameTypingGoesOnInTheSetupAndThenInThePageBeneath) {
  tool = CTSToolbar::kSetup;
  StartGame("false");
  EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr("Failed to start the game.")));
  Await(kIdLockerRoom);
  // Closing the game activates the main window, so the return to the tool is awaited rather than
  // checked at once.
  EXPECT_TRUE(Eventually([&] { return GetActiveWindow() == tool_window; }));
  Press(kIdSetupHub, CSetupDlg::kCancelButton);
  EXPECT_TRUE(Eventually([&] { return GetActiveWindow() == page_window; }));
}

// A message box that was left open during the game holds the API.
TEST_F(GameSession, AGameEndsEvenWhileAnotherWindowHoldsTheService) {
  // Keeps the wait for the held API short.
  app.state.lock_timeout = 1;
  StartGame("true");
  Find<CTSButton>(kIdNone, CBackgroundDlg::kCancelGameButton);
  CTSApiLock held(app.api.get(), nullptr);
  ASSERT_TRUE(held.Lock());
  Press(kIdNone, CBackgroundDlg::kCancelGameButton);
  // The lock is still held here, so reaching kLoggedIn proves that EndGame went on without it.
  ASSERT_TRUE(Eventually([&] { return app.state.GetState() == CTSSTATE_STATE::kLoggedIn; }));
  held.Unlock();
  ExpectLockerRoomToWork();
  boxes.Take();
}

TEST_F(GameSession, CancellingALauncherEndsItsGameToo) {
  const TestFolder folder;
  // The script writes its process id to one file and then renames it, so started is never seen
  // half written. The long sleep keeps the game alive until it is cancelled.
  folder.Write("game", "#!/bin/sh\necho $$ > part && mv part started\nsleep 1000\n");
  std::filesystem::permissions(folder.Path("game"), std::filesystem::perms::owner_all);
  StartGame(folder.Path("game"), "QUORWIGL");
  // Cancels only when the game is running and the line has an owner.
  ASSERT_TRUE(Eventually([&] { return !folder.Read("started").empty() && tsGetCommsOwner() != 0; }));
  // The first line of the file is the id, so "4711" gives /proc/4711/stat.
  const std::string path = "/proc/" + folder.Read("started").substr(0, folder.Read("started").find('\n')) + "/stat";
  Press(kIdNone, CBackgroundDlg::kCancelGameButton);
  EXPECT_TRUE(Eventually([&] {
    std::string id, name, state;
    // An unreadable file means that the process is gone; state Z means that it has ended but has
    // not been collected. Reading word by word works because the script's name has no spaces.
    return !(std::ifstream(path) >> id >> name >> state) || state == "Z";  // Nobody may reap it here.
  }));
  ExpectLockerRoomToWork();
  boxes.Take();
}

TEST_F(GameSession, LosingTheServiceDuringAGameLeadsToTheChannels) {
  StartGame("sample_game");
  ASSERT_TRUE(Eventually([] { return tsGetCommsOwner() != 0; }));
  blue.reset();
  service.Kill();
  // The line can have an owner before the state says kInGame, which PlayGame sets last, so the
  // state is awaited before cancelling.
  if (Eventually([&] { return app.state.GetState() == CTSSTATE_STATE::kInGame || boxes.Any(); }))
    main_window().SendMessage(WM_COMMAND, CBackgroundDlg::kCancelGameButton);
  Await(kIdChannelSetup);
  // Restarted only once the channels are shown, so that reaching the terms proves a fresh
  // connection.
  service.Restart();
  Press(kIdChannelSetup, CChannelSetup::kFirstPicture + 1);
  Await(kIdTerms);
}

}  // namespace
}  // namespace games::testing_support
