/*
 * Checks how command lines become addresses and how file types find their helper programs. The
 * settings tests compare results only, while the helper tests store classes in the registry first
 * and then build a HelperTable to look them up.
 */
#include <gmock/gmock.h>

#include "games/launchers/settings/launch_settings.h"
#include "games/launchers/testing/test_game.h"
#include "platform/base/file.h"

namespace games {
namespace {

using testing::ElementsAre;
using testing_support::StoreClass;

LaunchSettings Read(std::string_view line) { return LaunchSettings(SplitCommandLine(line)); }

TEST(LaunchSettings, BuildsTheAddresses) {
  // Each row holds a command line, its start page under card billing and its launch address. The
  // second row shows that the last -tsnsv wins, that the launch base borrows "s:81" and that
  // -tsfile beats -tscgi.
  for (const auto& [line, start, launch] : {
           std::tuple{"other -tsnurl", "file:///quorwgl.htm", "SPECIAL_LAUNCH"},
           {"-tsn3 c.htm -tsnsv x -tsnsv s -tsnpt 81 -tsn1 a -tsl2 l -tsfile f -tscgi g", "http://s:81/a/c.htm",
            "http://s:81/l/f"},
           {"-tsnsv s -tsnpt 81 -tslsv t -tscgi g", "http://s:81", "http://t/g?NAME=NULL&ID=0"},
           {"-tsnurl http://s/a.b.htm -tsCCURL -tslsv t -tsfile f", "http://s/a.bcc.htm", "/f"},
           {"-tslurl http://t -tscgi g -tsuser \"A &B\" -tsid -tsd", "file:///quorwgl.htm",
            "http://t/g?NAME=A%20%26B&ID=-tsd"},
       }) {
    EXPECT_EQ(Read(line).StartPage(true), start) << line;
    EXPECT_EQ(Read(line).LaunchAddress(), launch) << line;
  }
  EXPECT_EQ(Read("-tsCCURL -tsnurl a.htm").StartPage(false), "a.htm");
  EXPECT_EQ(Read("-tsrefresh soon").refresh_milliseconds, 0u);
  EXPECT_FALSE(Read("-tsnurl a.htm").launch_allowed) << "there is nothing to launch";

  // Only the exact launch address is left to the application. Another file on the same server
  // still gets its helper.
  LaunchSettings with_application = Read("-tslurl http://t -tsfile a.qvw -tsapp mine");
  EXPECT_EQ(with_application.HelperOf("http://t/a.qvw"), "");
  EXPECT_NE(with_application.HelperOf("http://t/b.qvw"), "");
}

TEST(HelperTable, TakesOnlyStoredCommandsThatNameAProgram) {
  // "bare" gets a type but no command, while "htm" and "com" get commands that the built-in empty
  // entries must override.
  for (const char* type : {"plays", "bare", "runs", "htm", "com"}) StoreClass(std::string(".") + type, type);
  StoreClass("plays\\Shell\\play\\command", "player %1");
  for (const char* type : {"plays", "htm", "com"})
    StoreClass(std::string(type) + "\\Shell\\open\\command", "opener %1");
  // Nothing is left before "%1" to name a program, so this type counts as one without a helper.
  StoreClass("runs\\Shell\\open\\command", "\"%1\" %*");
  HelperTable table;
  // The query goes first, so ".htm" is not taken for the extension. Capitals do not matter, and
  // the play command beats the open command.
  EXPECT_EQ(table.CommandFor("http://a/b.PLAYS?c.htm"), "player %1");
  for (const char* address : {"http://a/b.bare", "http://a/b.runs", "http://a/b.htm", "http://a.com", ".plays", ""})
    EXPECT_EQ(table.CommandFor(address), "") << address;
}

TEST(HelperTable, PassesTheFileAsOneArgument) {
  // The game's path holds a blank, so the unquoted command works only if its words are joined
  // until they name a program that exists.
  const testing_support::TestGame game;
  const std::string file = "/tmp/a b.qvw", own = GetModuleFileName();
  // What follows "%1" is dropped, and the file moves in front of "-x".
  EXPECT_THAT(HelperArguments(game.path() + " -x %1 -lost", file), ElementsAre(game.path(), file, "-x"));
  EXPECT_THAT(HelperArguments("\"" + game.path() + "\" \"%1\"", file), ElementsAre(game.path(), file));
  EXPECT_THAT(HelperArguments("sh /opt/view.sh -x", file), ElementsAre("sh", "/opt/view.sh", file, "-x"));
  EXPECT_THAT(HelperArguments(".\\vivar.exe %f", file),
              ElementsAre(own.substr(0, own.rfind('/')) + "/vivar.exe", file));
}

}  // namespace
}  // namespace games
