#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <ctime>

#include "games/client/settings/ts_registry.h"
#include "games/client/testing/fresh_settings.h"
#include "platform/dialogs/dialog.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"

namespace games {
namespace {

using testing::ElementsAre;

struct Settings : testing::Test {
  void SetUp() override {
    testing_support::InstallFreshSettings();
    settings.LoadInstallation();
    ASSERT_TRUE(settings.Load());
  }
  static CTSRegistry Reloaded() {
    CTSRegistry again;
    EXPECT_TRUE(again.Load());
    return again;
  }
  static void Set(std::string_view path, std::string_view name, std::string_view text) {
    ASSERT_TRUE(WriteTessarilRegistry(path, name, text, REG_SZ));
  }
  bool ReadGames(const std::string& text) {
    folder.Write("games.inf", text);
    settings.games_list_path = folder.Path("games.inf");
    return settings.ReadGames();
  }

  TestFolder folder;
  CTSRegistry settings;
};

TEST_F(Settings, TheShippedFilesLeadToTheLocalService) {
  ASSERT_TRUE(settings.ReadGames());
  ASSERT_TRUE(settings.GetChannel());
  std::string host, port;
  EXPECT_TRUE(settings.GetNoticeboard(settings.GetChannel()->noticeboard, host, port));
  const CTSProtocol* connection = settings.GetConnection("");
  ASSERT_TRUE(connection);
  EXPECT_EQ(connection->host + ":" + connection->port, "127.0.0.1:7028");
  EXPECT_TRUE(settings.games.GetGame("SAMPLE")->selected);
  EXPECT_EQ(settings.GetClientType(), "Win95 2.105");
}

TEST_F(Settings, WhatWasSavedComesBack) {
  ASSERT_TRUE(settings.ReadGames());
  settings.AddUser("RED", "longer than eight");
  settings.AddUser("BLUE", "");
  settings.AddUser("GREEN", "grass");
  settings.RemoveUser("GREEN");
  settings.friends = {"AMY", "BOB"};
  settings.parental = {"MUM", 1320, 420, 30, 120, 5, 6, 900000000, ParentalControl::kWeekendsOnly, 17};
  settings.client_id = 77;
  settings.games.GetGame("SAMPLE")->path = "/Opt/My Games/Sample";
  ASSERT_TRUE(settings.Save());
  settings.friends.Remove("AMY");
  ASSERT_TRUE(settings.Save());

  const CTSRegistry again = Reloaded();
  EXPECT_THAT(again.user_names, ElementsAre("BLUE", "RED"));
  EXPECT_THAT(again.user_passwords, ElementsAre("", "LONGER T"));
  EXPECT_THAT(again.friends, ElementsAre("BOB"));
  const ParentalControl& p = again.parental;
  EXPECT_EQ(std::tie(p.password, p.allowed_from, p.allowed_until, p.daily_limit, p.weekly_limit, p.daily_used,
                     p.weekly_used, p.last_access, p.options, p.allowed_rating, again.client_id),
            std::tuple("MUM", 1320, 420, 30, 120, 5, 6, 900000000u, 1, 17u, 77u));
  EXPECT_EQ(again.games.GetGame("SAMPLE")->path, "/Opt/My Games/Sample");
}

TEST_F(Settings, BookingMinutesStoresNothingThatIsHalfEdited) {
  const std::string language = settings.language;
  settings.language = "NL";
  ASSERT_TRUE(settings.UpdateUsedQuota(7));
  settings.AddUser("RED", "");
  ASSERT_TRUE(settings.SaveUsers());
  const CTSRegistry again = Reloaded();
  EXPECT_EQ(again.parental.daily_used, 7);
  EXPECT_THAT(again.user_names, ElementsAre("RED"));
  EXPECT_EQ(again.language, language);
}

TEST_F(Settings, AMissingValueFailsTheLoadAndIsPatchedFromTheConfigurationFile) {
  RegDeleteKey(HKEY_LOCAL_MACHINE, kProductKey + "\\Html");
  EXPECT_FALSE(settings.Load());
  ASSERT_TRUE(settings.Save());
  EXPECT_EQ(Reloaded().pages.news, "news");
}

TEST_F(Settings, SavingKeepsAConnectionThatFailedToLoadAndDropsARemovedOne) {
  Set("\\Vidediduvus\\HALF", "TSHost", "half.example");
  ASSERT_TRUE(settings.Load());
  ASSERT_EQ(settings.connections.size(), 1u);
  settings.connections[0].name = "RENAMED";
  ASSERT_TRUE(settings.Save());
  EXPECT_EQ(ReadTessarilRegistry("\\Vidediduvus\\HALF", "TSHost"), "half.example");
  EXPECT_FALSE(RegistryKeyExists(HKEY_LOCAL_MACHINE, kProductKey + "\\Vidediduvus\\PPP"));
}

TEST_F(Settings, ANewCardRegistrationReplacesNameAndSecretOnlyWhenTheUserAgrees) {
  const auto register_card = [](const char* name, const char* secret, int answer) {
    Set("\\Download", "CHAPUsername", name);
    Set("\\Download", "CHAPSecret", secret);
    if (answer) testkit::WhenIdle([=] { SendMessage(GetActiveWindow(), WM_COMMAND, WPARAM(answer)); });
    Reloaded();
    EXPECT_EQ(ReadTessarilRegistry("\\Download", "CHAPSecret"), "");
    const CTSRegistry later = Reloaded();
    return later.chap_user + "/" + later.chap_secret;
  };
  EXPECT_EQ(register_card("ann", "one", 0), "ann/one");
  EXPECT_EQ(register_card("ann", "one", 0), "ann/one");
  EXPECT_EQ(register_card("bea", "two", IDNO), "ann/one");
  EXPECT_EQ(register_card("cy", "three", IDYES), "cy/three");
}

const std::string kList =
    "[launchers]\ncount=1\nlauncher1=wigl,\"no_such_launcher -tsexe %G\"\n"
    "[games]\ncount=3\ngame1=SHORT,folder\ngame2=ZAP,\"/opt/Zap\",\"Zap\",wigl,17\ngame3=ACE,,ace\n"
    "[channels]\ncount=1\n"
    "[channel1]\nname=One\ndesc=d\nbitmap=b\nhtml=h\nprotocols=PFS,PPP\nbilling=CC\nnoticeboard=MAIN\n"
    "count=2\ngame1=ZAP,3\ngame2=ACE\n"
    "[extragameinfo]\ncount=2\ngame1=NONE,5\ngame2=ACE,14,0\n";

TEST_F(Settings, TheGamesListIsMergedWithTheSelection) {
  ASSERT_TRUE(ReadGames(SealGamesList(kList)));
  std::vector<std::string> games;
  for (const CTSGame& game : settings.games)
    games.push_back(game.code + " " + game.default_path + " " + game.launcher + " " + std::to_string(game.rating) +
                    (game.proposable ? "" : " hidden") + (game.selected ? " selected" : ""));
  EXPECT_THAT(games, ElementsAre("ACE ace  14 hidden", "SAMPLE   0 selected", "WORLD   0 selected",
                                 "ZAP /opt/Zap/Zap WIGL 17"));
  EXPECT_THAT(settings.launcher_commands, ElementsAre("no_such_launcher -tsexe %G"));
  EXPECT_THAT(settings.channels.at(0).games, ElementsAre("ACE", "ZAP"));
  EXPECT_TRUE(settings.CheckLauncherExists("ACE"));
  EXPECT_FALSE(settings.CheckLauncherExists("ZAP"));
  settings.launcher_commands = {"%G -windowed"};
  EXPECT_TRUE(settings.CheckLauncherExists("ZAP"));
}

TEST_F(Settings, ADamagedGamesListLosesItsLaunchersAndChannelsButNotTheSelection) {
  EXPECT_FALSE(ReadGames("\n" + SealGamesList(kList)));
  EXPECT_TRUE(settings.channels.empty());
  EXPECT_TRUE(settings.launcher_names.empty());
  EXPECT_FALSE(ReadGames(""));
  ASSERT_TRUE(settings.Save());
  EXPECT_EQ(Reloaded().games.GetSelectionCount(), 2);
}

// 1 March 1999 was a Monday.
std::int64_t March(int day, int hour, int minute = 0) {
  std::tm fields{.tm_min = minute, .tm_hour = hour, .tm_mday = day, .tm_mon = 2, .tm_year = 99, .tm_isdst = -1};
  return std::mktime(&fields);
}

TEST(Parents, CountsStartAnewWithTheDayAndWithMonday) {
  for (const auto& [before, now, daily, weekly] : {
           std::tuple{March(7, 10), March(7, 11), 5, 50},
           {March(1, 8), March(7, 23), 0, 50},
           {March(7, 23, 59), March(8, 0), 0, 0},
           {March(3, 12), March(10, 12), 0, 0},
       }) {
    CTSRegistry settings;
    settings.parental = {.daily_used = 5, .weekly_used = 50, .last_access = DWORD(before)};
    EXPECT_EQ(settings.UpdateParentalAccess(now), ParentalAccess::kAllowed);
    EXPECT_EQ(std::pair(int(settings.parental.daily_used), int(settings.parental.weekly_used)),
              std::pair(daily, weekly));
  }
}

TEST(Parents, EachLimitRefusesWithItsReason) {
  using enum ParentalAccess;
  const ParentalControl night{"MUM", 22 * 60, 7 * 60};
  for (const auto& [limits, now, expected] : {
           std::tuple{night, March(2, 23, 30), kAllowed},
           {night, March(2, 6, 59), kAllowed},
           {night, March(2, 7), kWrongTime},
           {{"MUM", 9 * 60, 17 * 60}, March(2, 8), kWrongTime},
           {{.password = "MUM", .options = ParentalControl::kWeekendsOnly}, March(5, 12), kNotWeekend},
           {{.password = "MUM", .options = ParentalControl::kWeekendsOnly}, March(6, 12), kAllowed},
           {{"MUM", 0, 0, 10, 50, 10, 10}, March(2, 12), kDailyQuotaUsed},
           {{"MUM", 0, 0, 10, 50, 0, 50}, March(2, 12), kWeeklyQuotaUsed},
           {{"", 0, 0, 10, 50, 10, 50}, March(2, 12), kAllowed},
       }) {
    CTSRegistry settings;
    settings.parental = limits;
    settings.parental.last_access = DWORD(now);
    EXPECT_EQ(settings.UpdateParentalAccess(now), expected);
  }
}

TEST(Parents, TheSmallerRemainderCounts) {
  CTSRegistry settings;
  settings.parental = {"MUM", 0, 0, 30, 100, 0, 95};
  EXPECT_EQ(settings.RemainingMinutes(), 5);
  settings.parental.weekly_limit = 0;
  EXPECT_EQ(settings.RemainingMinutes(), 30);
}

TEST(Modems, DetectionJudgesPortAndSpeed) {
  for (const auto& [port, speed, verdict] : {
           std::tuple{"COM2", "\x80\x25", "compatible"},
           {"COM2", "\x60\x09", "speed too slow"},
           {"COM5", "\x80\x25", "port not supported"},
           {"LPT1", "\x80\x25", "port not supported"},
       }) {
    CIFRegKeySvrFactory factory;
    CIFRegKey& root = factory.CreateObject(HKEY_LOCAL_MACHINE);
    CIFRegKey& device = root.CreateKey("Enum\\Root\\Modem\\0003");
    device.SetString("Driver", "Modem\\0003");
    device.SetString("PORTNAME", port);
    CIFRegKey& key = root.CreateKey("System\\CurrentControlSet\\Services\\Class\\Modem\\0003");
    key.SetString("Model", "Test 56");
    key.SetBinary("DeviceType", "\x01");
    key.SetBinary("DCB", std::string(4, '\0') + speed);
    key.CreateKey("Init").SetString("1", "AT&F<cr>");

    CTSLineDevice modem;
    ASSERT_TRUE(modem.Load(0, "", CTSLineDevice::Lookup::kByPosition));
    ASSERT_TRUE(modem.Load(modem.index, "", CTSLineDevice::Lookup::kByIndex));
    EXPECT_EQ(modem.GetDetectString(), verdict);
    EXPECT_EQ(modem.hardware_id + " " + modem.init_string, "Root\\Modem\\0003 AT&F");
    EXPECT_FALSE(modem.Load(1, "", CTSLineDevice::Lookup::kByPosition));
  }
}

}  // namespace
}  // namespace games
