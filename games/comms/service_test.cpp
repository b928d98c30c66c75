// The exports against the real games service.
#include "games/comms/line/modem_settings.h"
#include "games/comms/testing/api_test.h"
#include "games/service/testing/lossy_relay.h"
#include "games/service/testing/test_service.h"
#include "outside/line/comm_string.h"
#include "outside/line/game_line.h"
#include "platform/base/registry_key.h"
#include "platform/lines/testing/test_modem.h"

namespace games::testing_support {
namespace {

using namespace std::chrono_literals;

enum class Road { kTcp, kModem, kTapi };

// Runs one session over each road. The constructor makes the binding, so the test itself doesn't
// know which road it is on.
class GoingOnline : public ApiTest, public testing::WithParamInterface<Road> {
 protected:
  GoingOnline() {
    if (GetParam() == Road::kTcp) {
      tsBindSocket({.host = TestService::kHost, .port = service_.port_text()});
      return;
    }
    modem_.emplace(testkit::TestModemOptions{.port = service_.port()});
    RegistryKey key(HKEY_LOCAL_MACHINE, kModemKey, RegistryKey::Mode::kCreate);
    // The modem roads share their binding and differ only in this value.
    key.SetNumber(kUseTapiValue, GetParam() == Road::kTapi);
    key.SetText(kLineDeviceValue, "Test Modem");
    key.SetText(kDialPrefixValue, "");
    tsBindSerial({.device = "Root\\Modem\\0000", .hangUpString = "ATH", .dialPrefix = "atdt", .phoneNumber = "1"});
  }

  // The name and secret have to be set before the connection starts. The first event is returned
  // unchecked, as the caller may want an error or a success.
  static tsEvent ConnectWith(std::string_view secret) {
    tsSetChapParameters(TestService::kChapName, secret);
    EXPECT_EQ(tsDuvariv(), ts_error::kOk);
    return NextEvent();
  }

  // Declared before the modem, so it is built first, when the constructor needs its port, and
  // outlives the modem that connects to it.
  TestService service_{"ChapRequired=YES"};
  std::optional<testkit::TestModem> modem_;
};

TEST_P(GoingOnline, NeedsTheSecretAndThePassword) {
  EXPECT_EQ(ConnectWith("wrong").error, ts_error::kNotAuthenticated);
  // The refused attempt leaves nothing behind that would hinder a second one with the same
  // binding.
  ASSERT_EQ(ConnectWith(TestService::kChapSecret).kind, mtype::kConnected);
  EXPECT_NEAR(tsGetServerTime(), double(std::time(nullptr)), 600);

  const int id =
      Create(PlayerRecord{.nickname = "RED", .password = "secret", .cv = "Plays", .email = "red@example"}).id;
  tsFindObj(dbfile::kPlayer, PlayerRecord{.nickname = "RED"});
  const PlayerRecord found = std::get<PlayerRecord>(Expect(mtype::kFind).record.value());
  // A search gives back the public fields only; the password and the address come empty.
  EXPECT_EQ(std::tuple(found.id, found.cv.Text(), found.password.Text(), found.email.Text()),
            std::tuple(id, "Plays", "", ""));

  // A wrong password brings a text from the service and keeps the connection, so the login can be
  // tried again at once. The name is found although its case differs from the one created.
  tsLogin({.id = id, .nickname = "red", .password = "guess"});
  EXPECT_NE(Expect(mtype::kServerText).text, "");
  tsLogin({.id = id, .nickname = "red", .password = "secret"});
  Expect(mtype::kLogin);
  EXPECT_EQ(Browse<UserRecord>(browser::kWho).size(), 1u);
  EXPECT_EQ(tsDisconnect(), ts_error::kOk);
}

// Indexed by the value of Road, so the order must be the same.
constexpr const char* kRoadNames[] = {"OverTcp", "ByModem", "ThroughTapi"};
INSTANTIATE_TEST_SUITE_P(Service, GoingOnline, testing::Values(Road::kTcp, Road::kModem, Road::kTapi),
                         [](const auto& test) { return kRoadNames[int(test.param)]; });

using OneCaller = ApiTest;

TEST_F(OneCaller, ChangesObjectsAndTheLinesSettings) {
  const TestService service;
  Connect(service.port());
  PlayerRecord player = CreateAndLogIn("RED");
  EXPECT_EQ(tsSetCredit(1), ts_error::kOk);
  player.cv = "Unbeaten";
  tsUpdateObj(dbfile::kPlayer, player);
  const tsEvent updated = Expect(mtype::kUpdate);
  EXPECT_EQ(updated.name + " " + std::get<PlayerRecord>(updated.record.value()).cv.Text(), "player Unbeaten");

  EXPECT_EQ(tsSetDataMode(1), ts_error::kOk);
  // Creates and deletes an object while the other data mode is on, to show that requests still get
  // through before the mode is set back.
  tsDeleteObj(dbfile::kGamePlayer, Create(GamePlayerRecord{.nickname = "RED", .game = "SAMPLE"}));
  Expect(mtype::kDelete);
  EXPECT_EQ(tsSetDataMode(0), ts_error::kOk);

  tsMessageEx("RED", "", pager_letter::kDisable, "");
  Expect(mtype::kResultText);
  tsMessageEx("RED", "RED", pager_letter::kNickname, "Hello");
  // RED has just turned paging off, so the page isn't delivered and the last number counts it. A
  // delivered page, as in the chat test below, gives "1,0,0,0,0".
  EXPECT_EQ(Expect(mtype::kResultText).text, "0,0,0,0,1");

  tsLockin(Create(ProposalRecord{.game = "SAMPLE", .places = 2, .time = "NOW"}).id);
  // Waits for RED's own arrival, so that the events expected after the cancelling are the next
  // ones.
  Await(mtype::kArrived);
  tsCancel();
  Expect(mtype::kWithdrawn);
  Expect(mtype::kCancel);
}

// A process has one line, so BLUE is this program once more, running the same test.
class TwoCallers : public ApiTest {
 protected:
  static constexpr const char* kPortVariable = "TEST_PORT_FOR_BLUE";

  // Both processes run the same test body; the variable that StartBlue sets tells them apart.
  static bool IsBlue() { return std::getenv(kPortVariable) != nullptr; }
  static void LogInAsBlue() {
    Connect(std::atoi(std::getenv(kPortVariable)));
    CreateAndLogIn("BLUE");
  }

  // The filter limits the child to the test that is running, and the session name gets a suffix so
  // that it differs from RED's. LARKMOOR_SESSION must be set, as a string can't be built from the
  // null that getenv would give.
  void StartBlue(int port) {
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    blue_ = CreateProcess(std::vector<std::string>{
        "env", std::string("LARKMOOR_SESSION=") + std::getenv("LARKMOOR_SESSION") + "blue",
        kPortVariable + ("=" + std::to_string(port)), std::filesystem::read_symlink("/proc/self/exe"),
        "--gtest_brief=1", std::string("--gtest_filter=") + test.test_suite_name() + "." + test.name()});
  }

  // The line needs polling until BLUE has had all its answers.
  void ExpectBlueToPass() {
    while (WaitForSingleObject(blue_, 10) == WAIT_TIMEOUT) tsTick();
    // The test program exits with 0 only if its tests passed, so a failed expectation in BLUE
    // fails RED's test as well.
    DWORD code = STILL_ACTIVE;
    EXPECT_TRUE(GetExitCodeProcess(blue_, &code));
    EXPECT_EQ(code, 0u);
  }

  ~TwoCallers() override {
    // Null in BLUE's own process and in RED's before the start. Otherwise this ends a BLUE that is
    // still running because RED's test stopped early.
    if (!blue_) return;
    TerminateProcess(blue_);
    CloseHandle(blue_);
  }

  HANDLE blue_ = nullptr;
};

constexpr int kRoom = TestService::kOfficialChatRoom, kLines = 1000;

void ExpectAllLines() {
  for (int line = 0; line < kLines; ++line) {
    // Expecting the numbers from 0 upwards catches a line that is lost, doubled or out of order.
    const tsEvent said = Expect(mtype::kForumChat);
    ASSERT_EQ(said.nickname + " " + said.text, "RED " + std::to_string(line));
  }
}

TEST_F(TwoCallers, ChatOverALossyLineAndPage) {
  if (IsBlue()) {
    LogInAsBlue();
    tsForumin(kRoom);
    EXPECT_EQ(Expect(mtype::kForumin).id, kRoom);
    Expect(mtype::kForumArrived);
    ExpectAllLines();
    tsMessageEx("BLUE", "RED", pager_letter::kNickname, "All there");
    EXPECT_EQ(Expect(mtype::kResultText).text, "1,0,0,0,0");
    tsForumout(kRoom);
    Expect(mtype::kForumLeft);
    Expect(mtype::kForumout);
    return;
  }
  const TestService service;
  // Both callers go through the relay, so packets can be lost on either line.
  const LossyRelay relay(service.port(), 2);
  Connect(relay.port());
  CreateAndLogIn("RED");
  tsForumin(kRoom);
  // RED's own arrival must be taken first, or it would be mistaken for BLUE's below.
  Await(mtype::kForumArrived);
  StartBlue(relay.port());
  ASSERT_EQ(Expect(mtype::kForumArrived).nickname, "BLUE");
  for (int line = 0; line < kLines; ++line) ASSERT_EQ(tsForumchat(kRoom, "", std::to_string(line)), ts_error::kOk);
  // The speaker hears its own lines too, and in the same order as BLUE.
  ExpectAllLines();
  const tsEvent page = Expect(mtype::kPager);
  // The four fields are joined: from "BLUE", by letter "N", to "RED", and then the text.
  EXPECT_EQ(page.nickname + page.letter + page.addressee + page.text, "BLUENREDAll there");
  EXPECT_EQ(Expect(mtype::kForumLeft).nickname, "BLUE");
  ExpectBlueToPass();
  // Without a loss the test would have shown nothing about a lossy line.
  EXPECT_GT(relay.lost(), 0);
}

// Does what a game does with the line: tells the other seat its own, and leaves what it heard as the result.
void PlayAndReturn(int seat, bool end_with_handshake) {
  namespace comm_string = outside::comm_string;
  Expect(mtype::kPlay);
  ASSERT_EQ(tsStartplay(77, true), ts_error::kOk);
  EXPECT_EQ(tsGetCommsOwner(), 0);
  {
    // The scope is the game's turn: Take makes this process the owner of the line, and the end of
    // the scope gives it back.
    const std::unique_ptr<outside::GameLine> game = outside::GameLine::Take();
    ASSERT_TRUE(game);
    EXPECT_EQ(tsGetCommsOwner(), getpid());
    EXPECT_EQ(game->GetEntry(comm_string::kSeat), std::to_string(seat));
    EXPECT_EQ(game->GetEntry(comm_string::kPlayValue), "77");
    EXPECT_TRUE(game->Send("seat " + std::to_string(seat)));
    outside::GameFrame frame;
    ASSERT_EQ(game->Receive(frame, 1min), outside::GameLine::Received::kFrame);
    // What the other seat sent becomes the result, so seat 1 later reads "seat 2" and seat 2 reads
    // "seat 1".
    EXPECT_TRUE(game->SetEntry(comm_string::kResult, frame.payload));
  }
  // The line must be back before the result is read and the play is ended.
  EXPECT_TRUE(testkit::Await([] { return tsGetCommsOwner() == 0; }));
  std::string result;
  EXPECT_EQ(tsGetResult(result), ts_error::kOk);
  EXPECT_EQ(result, seat == 1 ? "seat 2" : "seat 1");
  ASSERT_EQ(tsEndplay(end_with_handshake), ts_error::kOk);
  Expect(mtype::kEndplay);
}

TEST_F(TwoCallers, AgreeOnAGamePlayItAndChatAgain) {
  // BLUE can't be told the number, so it relies on the first proposal of a new service being 1.
  // RED checks that before it starts BLUE.
  constexpr int kProposal = 1;
  if (IsBlue()) {
    LogInAsBlue();
    tsLockin(kProposal);
    EXPECT_EQ(Expect(mtype::kLockin).id, kProposal);
    Expect(mtype::kArrived);
    tsOffer(kProposal);
    Expect(mtype::kOffer);
    // This comes from RED's tsReject. BLUE then takes its offer back and makes it again, and that
    // one is accepted.
    Expect(mtype::kDeselect);
    tsRetract(kProposal);
    Expect(mtype::kRetract);
    Expect(mtype::kRetraction);
    tsOffer(kProposal);
    EXPECT_EQ(Await(mtype::kSelect).nickname, "BLUE");
    const tsEvent parameter = Expect(mtype::kSetparam);
    EXPECT_EQ(parameter.name + "=" + parameter.text, "Rounds=5");
    Expect(mtype::kStart);
    // RED started the game and holds seat 1; BLUE joins it and gets seat 2.
    tsJoin('N');
    PlayAndReturn(2, false);
    tsMessage("BLUE", "Good game");
    Await(mtype::kMessage);
    tsLockout();
    Expect(mtype::kLeft);
    Expect(mtype::kLockout);
    tsForumin(kRoom);
    Expect(mtype::kForumin);
    return;
  }
  const TestService service;
  Connect(service.port());
  CreateAndLogIn("RED");
  const ProposalRecord proposal = Create(ProposalRecord{.game = "SAMPLE", .places = 2, .time = "NOW"});
  ASSERT_EQ(proposal.id, kProposal);
  tsLockin(kProposal);
  Await(mtype::kArrived);
  StartBlue(service.port());
  EXPECT_EQ(Expect(mtype::kArrived).nickname, "BLUE");
  EXPECT_EQ(Expect(mtype::kOffer).nickname, "BLUE");
  tsReject(kProposal, "BLUE");
  // The first two follow from the rejection, the last two from BLUE's retraction and its second
  // offer. RED must see that offer before it can accept it.
  for (mtype kind : {mtype::kReject, mtype::kDeselect, mtype::kRetraction, mtype::kOffer}) Expect(kind);
  tsAccept(kProposal, "BLUE");
  tsSetparam("Rounds", "5");
  tsStartgame();
  for (mtype kind : {mtype::kAccept, mtype::kSelect, mtype::kSetparam, mtype::kStart}) Expect(kind);
  tsPlay(proposal.type);
  // RED ends the play with the handshake and BLUE without, so both ways are tried in one game.
  PlayAndReturn(1, true);
  EXPECT_EQ(Await(mtype::kMessage).text, "Good game");
  ExpectBlueToPass();
}

class EachStage : public ApiTest {
 protected:
  // The order counts: Reach goes through each stage up to the one asked for, and kStageCount ends
  // the loop over them.
  enum Stage { kConnected, kLoggedIn, kInLockerRoom, kPlaying, kStageCount };

  void Reach(int stage) {
    // Each call makes a player of its own, RED1 and then RED2, as the service goes on between
    // calls.
    const std::string nickname = "RED" + std::to_string(++players_);
    Connect(service_.port());
    if (stage >= kLoggedIn) CreateAndLogIn(nickname);
    if (stage >= kInLockerRoom) {
      // Nobody creates this proposal in the test; it comes from the WorldGame setting of the
      // service.
      tsLockin(kWorldProposal);
      Await(mtype::kArrived);
    }
    if (stage >= kPlaying) {
      tsJoin('W');
      Expect(mtype::kPlay);
      EXPECT_EQ(tsStartplay(0, true), ts_error::kOk);
    }
  }

  static constexpr int kWorldProposal = 1;
  TestService service_{"WorldGame=SAMPLE"};
  int players_ = 0;
};

using LosingTheService = EachStage;

TEST_F(LosingTheService, WhenItIsKilledAtAnyStage) {
  for (int stage = 0; stage < kStageCount; ++stage) {
    SCOPED_TRACE(stage);
    Reach(stage);
    service_.Kill();
    // During play the loss shows up as a failure of the game's data; at the earlier stages it is a
    // lost link.
    EXPECT_EQ(NextError(), stage == kPlaying ? ts_error::kGameDataFailed : ts_error::kLinkLost);
    EXPECT_EQ(tsEndplay(true), ts_error::kFailed);
    EXPECT_EQ(tsDisconnect(), ts_error::kOk);
    BeginToConnect(service_.port());
    EXPECT_EQ(NextError(), ts_error::kUnreachable);
    // Comes after the failed attempt, which needs the service to be down, and before the next
    // Reach, which needs it up.
    service_.Restart();
  }
  Reach(kLoggedIn);
}

using WorldGame = EachStage;

TEST_F(WorldGame, CanBeLeftBeforeItHasBegun) {
  for (const bool handshake : {false, true}) {
    Reach(kInLockerRoom);
    // Joins but never calls tsStartplay. Data can be sent and the play ended all the same, and the
    // message afterwards shows that the line carries talk again.
    tsJoin('W');
    Expect(mtype::kPlay);
    EXPECT_EQ(tsSendData("move", 4, 0), ts_error::kOk);
    EXPECT_EQ(tsEndplay(handshake), ts_error::kOk);
    Expect(mtype::kEndplay);
    tsMessage("RED", "Not now");
    Expect(mtype::kMessage);
    tsDisconnect();
  }
}

TEST_F(LosingTheService, WhenItStandsStill) {
  Reach(kPlaying);
  service_.Silence();
  // The service still exists but doesn't answer, so the closing handshake can't be completed.
  EXPECT_EQ(tsEndplay(true), ts_error::kFailed);
  EXPECT_EQ(tsDisconnect(), ts_error::kOk);
  // Reach connects anew and needs a service that answers.
  service_.Wake();

  Reach(kInLockerRoom);
  service_.Silence();
  // Gives the line something to send that will go unanswered, which is how it finds out that the
  // service is gone.
  for (int line = 0; line < 10; ++line) tsMessage("RED", "Anybody there?");
  EXPECT_EQ(NextError(), ts_error::kLinkLost);
  EXPECT_EQ(tsDisconnect(), ts_error::kOk);
  service_.Wake();
  Reach(kLoggedIn);
}

}  // namespace
}  // namespace games::testing_support
