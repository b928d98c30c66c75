// From signing up to a finished game. RED's client runs in this process. BLUE's is the real program, which is worked
// with real keys on a virtual screen, as are both games.
#include <gmock/gmock.h>

#include "games/app/testing/running_client.h"
#include "games/lobby/locker/edit_param_dlg.h"
#include "platform/base/file.h"
#include "testkit/real_programs.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Locker = CLockerRoomDlg;

class MainRoad : public RunningClient, public testing::WithParamInterface<std::string> {
 protected:
  ~MainRoad() override { setenv("QT_QPA_PLATFORM", "offscreen", 1); }

  // BLUE is a known player, and has settings of its own.
  void PrepareBlue() {
    TestPlayer(service.port(), "BLUE");
    Configure([](CTSRegistry& settings) { settings.AddUser("BLUE", TestPlayer::kPassword); });
    std::filesystem::create_directory(folder.Path("larkmoor"));
    std::filesystem::copy(GetConfigFolder() + "/registry.reg", folder.Path("larkmoor"));
    Configure([](CTSRegistry& settings) { settings.RemoveUser("BLUE"); });
  }

  void StartBlue() {
    blue.emplace(std::vector<std::string>{"env", "XDG_CONFIG_HOME=" + folder.path(),
                                          "LARKMOOR_SESSION=blue" + std::to_string(getpid()),
                                          ShippedFile("../tstool")});
  }

  void SignUp(const std::string& nickname) {
    Type(kIdUserSetup, CUserSetupDlg::kNameBox, nickname);
    Press(kIdUserSetup, CUserSetupDlg::kNewUser);
    Press(kIdChannelSetup, CChannelSetup::kFirstPicture + 1);
    EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr("Welcome to Tessaril.")));
    using Form = CYourDetsDlg;
    for (const unsigned box :
         {Form::kPasswordBox, Form::kFirstNameBox, Form::kLastNameBox, Form::kAddress1Box, Form::kPostcodeBox})
      Type(kIdNewUserDetails, box, "secret");
    boxes.answers = {{true, "secret"}};
    Press(kIdNewUserDetails, Form::kRegisterButton);
    boxes.Take();
    Press(kIdTerms, CNewsDlg::kCloseButton);
    Press(kIdNews, CNewsDlg::kCloseButton);
  }

  // Keys that come while a window is busy are lost, so they are pressed until they have had their effect.
  void KeysUntil(const std::string& window, const std::vector<std::string>& keys, const std::function<bool()>& done) {
    ASSERT_TRUE(testkit::Eventually([&] { return done() || (screen.Keys(window, keys) && done()); }));
  }
  void BlueSays(const std::string& key, std::string_view shown) {
    KeysUntil("Tessaril Client", {key, "Return"}, [=] { return Shows(kIdLockerRoom, Locker::kChatList, shown); });
  }

  TestFolder folder;
  testkit::VirtualScreen screen;
  std::optional<testkit::Program> blue;
};

TEST_P(MainRoad, TwoPlayersMeetPlayAndComeBack) {
  PrepareBlue();
  ASSERT_TRUE(screen.Start(folder, GetParam()));
  Start();
  SignUp("red");
  Propose();
  EXPECT_FALSE(Await(kIdLockerRoom).Find<CTSButton>(Locker::kStart)->GetEnabled());

  // Enter takes BLUE through user, channel, terms and news, and into the only proposal.
  StartBlue();
  KeysUntil("Tessaril Client", {"Down", "Return"}, [] { return Shows(kIdLockerRoom, Locker::kPlayerList, "BLUE"); });
  EXPECT_TRUE(screen.IsDrawnAfterRestoring("Tab"));
  ASSERT_TRUE(screen.Press("shift+Tab"));
  BlueSays("at", "@");
  ASSERT_TRUE(screen.Keys("Tessaril Client", {"Tab", "space"}));
  AcceptChallenger();
  EXPECT_TRUE(Find<CTSConnectionStatus>(kIdNone, CBackgroundDlg::kStatusControl).GetOfferLight());

  Press(kIdLockerRoom, Locker::kShowParameters);
  ClickRow(kIdLockerRoom, Locker::kParameterList, 0);
  ClickRow(kIdEditParam, CEditParamDlg::kValues, 1);
  Press(kIdEditParam, CEditParamDlg::kAccept);
  ASSERT_TRUE(Eventually([] { return Shows(kIdLockerRoom, Locker::kParameterList, "5"); }));
  Press(kIdLockerRoom, Locker::kStart);
  Find<CTSButton>(kIdNone, CBackgroundDlg::kCancelGameButton);

  // Paper beats stone three times.
  std::string result;
  const auto won = [&] { return tsGetResult(result) == ts_error::kOk && result.ends_with("won 3-0"); };
  KeysUntil("player 1", {"2"}, [&] { return won() || (screen.Keys("player 2", {"1"}) && won()); });
  ASSERT_TRUE(screen.Keys("player 1", {"Return"}));
  Await(kIdLockerRoom);
  ASSERT_TRUE(screen.Keys("player 2", {"Return"}));
  BlueSays("dollar", "$");
  const std::string in_the_room = skin::Mark(skin::ListPicture::kDoor);
  EXPECT_TRUE(Eventually([&] { return Shows(kIdLockerRoom, Locker::kPlayerList, "Accepted{c4}" + in_the_room); }));
  EXPECT_THAT(boxes.Take(), IsEmpty());

  // One message tells of the service's end, and connecting works again after its restart.
  service.Kill();
  Await(kIdChannelSetup);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("has been lost")));
  service.Restart();
  Press(kIdChannelSetup, CChannelSetup::kFirstPicture + 1);
  Type(kIdLogin, CLoginDlg::kPasswordBox, "secret");
  Press(kIdLogin, CLoginDlg::kUse);
  Await(kIdTerms);
}

INSTANTIATE_TEST_SUITE_P(Desktops, MainRoad, testing::ValuesIn(testkit::WindowManagers()));

}  // namespace
}  // namespace games::testing_support
