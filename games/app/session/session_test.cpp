/*
 * Checks the session helpers without a server: launch arguments, the watch on the line, the
 * DirectPlay record and the choice of a connection. The watch runs on its real thread with a
 * scripted line owner, and the record test works on fresh settings and a temporary folder.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "games/app/session/connection_setup.h"
#include "games/app/session/direct_play_games.h"
#include "games/app/session/game_watch.h"
#include "games/app/session/launch_line.h"
#include "games/client/testing/fresh_settings.h"
#include "testkit/test_folder.h"

namespace games {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// %J%N gives "12" from joining and two players. The second %U stays because the first has used the
// macro up, and the lone '%' of "100%" is plain text.
TEST(LaunchLine, MacrosAreFilledOnceAndOnlyThePathKeepsItsBlanks) {
  const GameLaunch launch{.game_path = "/opt/My Games/zap",
                          .launch_template = "wigl.exe -tsexe %G -me=%U -host %O %J%N %U 100%",
                          .proposer = "BIG RED",
                          .nickname = "BLUE",
                          .players = 2,
                          .join = true,
                          .parameters = {{"Rounds", "5"}}};
  EXPECT_THAT(launch.Arguments(), ElementsAre("wigl.exe", "-tsexe", "/opt/My Games/zap", "-me=BLUE", "-host", "BIGRED",
                                              "12", "%U", "100%", "5"));
  EXPECT_EQ(launch.Folder(), "");
}

// The proposer's name looks like a macro, yet the nickname goes to the template's own %U. The
// parameter's quote doesn't hold its words together, and its %G isn't filled.
TEST(LaunchLine, TextFromTheServiceIsNeitherAMacroNorAQuote) {
  const GameLaunch launch{.game_path = "zap",
                          .launch_template = "wgl %O %U",
                          .proposer = "%U\"",
                          .nickname = "BLUE",
                          .world_game = true,
                          .parameters = {{"-map", "\"a  %G"}}};
  EXPECT_THAT(launch.Arguments(), ElementsAre("wgl", "%U\"", "BLUE", "-map", "\"a", "%G"));
}

// There is no template, so the %U within the path is left alone.
TEST(LaunchLine, AGameWithoutLauncherStartsInItsFolder) {
  const GameLaunch launch{.game_path = "/opt/100%U sure/zap", .parameters = {{"Rounds", "3"}}};
  EXPECT_THAT(launch.Arguments(), ElementsAre("/opt/100%U sure/zap", "3"));
  EXPECT_EQ(launch.Folder(), "/opt/100%U sure/");
}

TEST(GameWatch, TellsWhetherTheGameTookTheLine) {
  struct Case {
    std::vector<int> owners;  // the last one stays
    std::chrono::seconds patience;
    bool cancel, took_line;
  };
  // In order: the game takes the line and returns it; patience runs out at once; the wait is
  // cancelled; the line is already taken when the cancellation comes, which still counts as taken.
  for (const Case& test : {Case{{0, 7, 7, 0}, 300s, false, true}, Case{{0}, 0s, false, false},
                           Case{{0}, 300s, true, false}, Case{{7}, 300s, true, true}}) {
    CTSEventLog log;
    std::promise<bool> ended;
    std::size_t polls = 0;
    // Declared after the log, the promise and the counter, so it is destroyed first and joins its
    // thread while they still exist.
    GameWatch watch;
    const auto owner = [&] { return test.owners[std::min(polls++, test.owners.size() - 1)]; };
    ASSERT_TRUE(watch.Start({owner, [] { return false; }}, test.patience, log,
                            [&](bool took_line) { ended.set_value(took_line); }));
    if (test.cancel) watch.Cancel();
    EXPECT_EQ(ended.get_future().get(), test.took_line);
  }
}

TEST(DirectPlayGames, TheRecordFollowsWhatIsInstalled) {
  testing_support::InstallFreshSettings();
  TestFolder folder;
  // Of the three applications, "Zap 2" is listed and has its file, "Old one" is listed but its
  // file is missing, and "Unlisted" has a file but no entry.
  folder.Write("games.inf",
               "[directplay]\napp1=ZAP,\"Zap 2\"\napp2=OLD,\"Old one\"\n[games]\ngame1=ZAP,,zap\ngame2=OLD,,old\n");
  folder.Write("zap", "");
  for (const auto& [application, file] : {std::pair{"Zap 2", "zap"}, {"Old one", "gone"}, {"Unlisted", "zap"}}) {
    CIFRegKeySvrFactory factory;
    CIFRegKey& key = factory.CreateObject(HKEY_LOCAL_MACHINE)
                         .CreateKey("SOFTWARE\\Microsoft\\DirectPlay\\Applications")
                         .CreateKey(application);
    key.SetString("Path", folder.path());
    key.SetString("File", file);
  }
  // The different case shows that the launcher is recognised regardless of it. OLD then has to go,
  // as its program doesn't exist.
  WriteGameValue("OLD", "QuorDP.exe");
  CTSRegistry settings;
  ASSERT_TRUE(settings.Load());
  settings.games_list_path = folder.Path("games.inf");

  std::vector<std::string> announced;
  // The second round must find nothing to do, so ZAP is announced once.
  for (int start = 0; start < 2; start++)
    RefreshDirectPlayGames(settings, [&](const std::string& game) { announced.push_back(game); });
  EXPECT_THAT(announced, ElementsAre("ZAP"));
  // SAMPLE and WORLD come with the fresh settings and survive, since their values don't name the
  // DirectPlay launcher.
  EXPECT_THAT(ListGameValues(), ElementsAre("SAMPLE", "WORLD", "ZAP"));
  EXPECT_FALSE(settings.games.GetGame("OLD"));
  EXPECT_TRUE(settings.games.GetGame("ZAP")->selected);
}

TEST(ChoosingAConnection, TheChannelDecidesAboutTheProtocol) {
  for (const auto& [offered, selected, billing, chosen] : {
           // In order: a supported selection stays; an unsupported PPP gives way to PFS; an empty
           // selection on an open channel yields PPP; and with billing CC, which neither
           // connection has, there is a message and no connection.
           std::tuple{"PFS,PPP", "PPP", "PR", "internet"},
           {"PFS", "PPP", "PR", "serial"},
           {"ANY", "", "PR", "internet"},
           {"ANY", "", "CC", ""},
       }) {
    CTSApp app;
    app.settings.channels = {{.name = "One", .protocols = offered}};
    app.settings.channel = "One";
    app.settings.protocol = "PPP";
    app.settings.billing = billing;
    app.settings.connections = {{"serial", "PR", "PFS"}, {"internet", "PR", "PPP"}};
    app.selected_protocol = selected;
    EXPECT_EQ(ChooseConnection(app).empty(), *chosen != '\0');
    EXPECT_EQ(app.settings.GetConnectionName(), chosen);
  }
}

}  // namespace
}  // namespace games
