#include <gmock/gmock.h>

#include "games/client/base/product_key.h"
#include "games/client/base/reg_key.h"
#include "games/launchers/settings/service_call.h"
#include "games/launchers/testing/launcher_window.h"
#include "games/launchers/testing/scripted_server.h"
#include "games/launchers/testing/test_game.h"
#include "games/launchers/windows/download_dialog.h"
#include "outside/skin/testing/pictures.h"
#include "platform/lines/testing/test_modem.h"
#include "testkit/scripted_dialogs.h"
#include "testkit/web_server.h"

namespace games {
namespace {

using namespace testing_support;
using testing::ElementsAre;
using testing::HasSubstr;
using testkit::Eventually;

// Gives each test a server with a home page, a next page and a world file, and a registry without
// the associations that an earlier test may have stored.
class Launcher : public testing::Test {
 protected:
  struct App : CWinApp {
    // Answers each message box at once and keeps its text, since a real box would block the test.
    int DoMessageBox(std::string_view text, UINT) override { return messages.emplace_back(text), IDOK; }
    std::vector<std::string> messages;
  };

  Launcher() {
    for (const char* key : {".qvw", "Unreal"}) RegDeleteKey(HKEY_CLASSES_ROOT, key);
    std::string html = "<title>Home</title><a href=\"next.html\">next</a>";
    // Makes the page taller than the window, so that there is a position to scroll to.
    for (int i = 0; i < 100; i++) html += "<p>A line of the page.";
    server.folder.Write("home.html", html);
    server.folder.Write("next.html", "<title>Next</title><img src=\"/map.gif\">");
    server.folder.Write("map.qvw", "a world");
  }

  std::string Options(const std::string& more) const {
    return "-tsid 7 -tsnsv 127.0.0.1 -tsnpt " + std::to_string(server.port) + " -tsn1 home.html " + more;
  }
  // Queues one answer to the next file dialog and notes the name that the dialog offered.
  void SaveAs(const std::string& path) {
    user.file.push_back([this, path](FileDialogState& state) {
      offered_name = state.name;
      state.path = path;
      return DialogEvent::kAccepted;
    });
  }

  App app;
  testkit::WebServer server;
  testkit::ScriptedDialogs user;
  std::string offered_name;
  TestGame game;
};

// Follows the history back and forth, with failed loads in between that must leave no entry in it.
TEST_F(Launcher, BrowsesWithAHistory) {
  LauncherWindow window(Options("-tsreload"));
  ASSERT_TRUE(window.AwaitPage("Home"));
  EXPECT_EQ(window.browser().page().runs().at(0).text, "next") << "the title is no part of the text";
  EXPECT_FALSE(window.CanPress(window.kBackButton));
  window.browser().SetScrollPosition(300);
  window.browser().Navigate(server.Address("next.html"));
  ASSERT_TRUE(window.AwaitPage("Next"));
  // The page is asked for with the player's id, the picture in it without.
  EXPECT_TRUE(Eventually([&] { return server.WasAsked("/next.html?pl_id=7") && server.WasAsked("/map.gif"); }));

  for (const std::string& address : {server.Address("missing.html"), "file://" + server.folder.Path("home.html")}) {
    window.browser().Navigate(address);
    ASSERT_TRUE(Eventually([&] { return !window.browser().IsLoading(); }));
    EXPECT_EQ(window.status() + ", " + window.title(), "Load Failed, Next");
  }
  window.Press(window.kBackButton);
  ASSERT_TRUE(window.AwaitPage("Home"));
  EXPECT_EQ(window.browser().GetScrollPosition(), 300);
  // Going forward loads the page anew, which the changed title proves.
  server.folder.Write("next.html", "<title>Changed</title>");
  window.Press(window.kForwardButton);
  EXPECT_TRUE(window.AwaitPage("Changed"));
}

TEST_F(Launcher, LeavesAServerThatStallsAndRefreshesAStartPageThatFailed) {
  LauncherWindow window("-tsrefresh 20 -tsnurl " + server.Address("late.html"));
  ASSERT_TRUE(Eventually([&] { return server.WasAsked("/late.html?pl_id="); }));
  // The page is written only after it has been asked for in vain, so the title can come from
  // nothing but a later refresh.
  server.folder.Write("late.html", "<title>Late</title>");
  ASSERT_TRUE(Eventually([&] { return window.title() == "Late"; }));

  // The server sends a title and then neither goes on nor closes, so this load cannot finish by
  // itself. The next Navigate has to replace it.
  const ScriptedServer stalling("HTTP/1.1 200 OK\r\n\r\n<title>Never</title>", ScriptedServer::Then::kStalls);
  window.browser().Navigate(stalling.Address("a.html"));
  ASSERT_TRUE(window.AwaitStatus("Loading Page"));
  window.browser().Navigate(server.Address("home.html"));
  EXPECT_TRUE(Eventually([&] { return window.title() == "Home"; }));
}

TEST_F(Launcher, ShowsItsOwnPagesInTheClientsLanguage) {
  for (const auto& [language, title] : {std::pair{"NL", "Wereldspellen"}, {"EN", "World games"}}) {
    ASSERT_TRUE(WriteTessarilRegistry("", "Language", language, REG_SZ));
    EXPECT_TRUE(LauncherWindow("").AwaitPage(title));
  }
}

TEST_F(Launcher, PrintsThePageOnView) {
  LauncherWindow window(Options(""));
  ASSERT_TRUE(window.AwaitPage("Home"));
  // The second path lies in a folder that does not exist, so that job fails and accounts for the
  // single message.
  for (const char* name : {"page.pdf", "no/folder.pdf"}) {
    user.print.push_back([&](PrintDialogState& state) {
      state.settings = {.file = game.folder.Path(name)};
      return DialogEvent::kAccepted;
    });
    window.Press(window.kPrintButton);
  }
  EXPECT_THAT(game.folder.Read("page.pdf"), testing::ContainsRegex("^%PDF"));
  EXPECT_THAT(app.messages, ElementsAre("The page could not be printed."));
}

// Launches a world file by both options that name one, the second time with a launch allowed only
// once.
TEST_F(Launcher, RunsTheHelperOnAPrivateCopyAndWaitsForIt) {
  game.OpensWorldFiles();
  std::filesystem::path file;
  for (const auto& [options, again] : {std::pair{"-tsfile map.qvw", true}, {"-tscgi map.qvw -tslonce", false}}) {
    LauncherWindow window(Options(options));
    ASSERT_TRUE(window.AwaitPage("Home"));
    window.Press(window.kLaunchButton);
    // The first entry is the folder that the game was started in, the second its first argument.
    file = game.AwaitStart().at(1);
    using std::filesystem::perms;
    EXPECT_EQ(file.filename(), "map.qvw");
    // The length of "a world", as the fixture wrote it.
    EXPECT_EQ(file_size(file), 7u);
    // A file from a server must not be executable, and its folder must be closed to other users.
    EXPECT_EQ(status(file).permissions() & perms::owner_exec, perms::none);
    EXPECT_EQ(status(file.parent_path()).permissions(), perms::owner_all);
    EXPECT_EQ(window.status(), "Helper Started");
    // The button stays disabled for as long as the helper runs.
    EXPECT_FALSE(window.CanPress(window.kLaunchButton));
    game.End();
    ASSERT_TRUE(window.AwaitStatus("Helper Ended"));
    EXPECT_EQ(window.CanPress(window.kLaunchButton), again);
  }
  EXPECT_TRUE(server.WasAsked("/map.qvw?NAME=NULL&ID=7"));
  // The window went out of scope at the end of the loop, and the private copy has to go with it.
  EXPECT_FALSE(exists(file));
}

// A link to a world file runs the helper while the page and its title stay.
TEST_F(Launcher, RunsTheHelperOfALinkAndKeepsThePage) {
  game.OpensWorldFiles();
  LauncherWindow window(Options("-tsnlb"));
  ASSERT_TRUE(window.AwaitPage("Home"));
  window.browser().Navigate(server.Address("map.qvw"));
  EXPECT_THAT(game.AwaitStart().at(1), testing::EndsWith("/map.qvw"));
  game.End();
  ASSERT_TRUE(window.AwaitStatus("Helper Ended"));
  EXPECT_EQ(window.title(), "Home");
  // The option disallows launching, so the end of the helper must not enable the button.
  EXPECT_FALSE(window.CanPress(window.kLaunchButton));
}

// Whatever way a launch ends without a running helper, the button must come back. The last case
// loads a page, which succeeds and is therefore reported as launched.
TEST_F(Launcher, EndsALaunchThatStartsNothing) {
  for (const auto& [file, status, title] : {std::tuple{"map.qvw", "Failed To Start Helper", "Home"},
                                            {"missing.qvw", "Load Failed", "Home"},
                                            {"missing.html", "Load Failed", "Home"},
                                            {"next.html", "Game Launched", "Next"}}) {
    LauncherWindow window(Options(std::string("-tsfile ") + file));
    ASSERT_TRUE(window.AwaitPage("Home"));
    window.Press(window.kLaunchButton);
    EXPECT_TRUE(Eventually([&] { return window.CanPress(window.kLaunchButton); }));
    EXPECT_EQ(window.status(), status);
    EXPECT_EQ(window.title(), title);
  }
}

TEST_F(Launcher, StartsUnrealOnceWithTheAddressAsOneArgument) {
  LauncherWindow window("-tsuser A?B");
  ASSERT_TRUE(window.AwaitPage("World games"));
  window.browser().Navigate("unreal://host");
  // Now an association exists but its program does not, so the second attempt gets as far as the
  // system's error 2.
  StoreClass("Unreal\\shell\\open\\command", "/no/such/program %1");
  window.browser().Navigate("unreal://host");
  EXPECT_THAT(app.messages, ElementsAre("Couldn't Find Unreal", "Couldn't launch Unreal\r\nError# 2"));

  StoreClass("Unreal\\shell\\open\\command", game.path() + " -x %1");
  // The blanks at the end are cut, while the one inside stays within the same argument and does
  // not make "-exec=x" an option of its own.
  window.browser().Navigate("UNREAL://host -exec=x  ");
  EXPECT_THAT(game.AwaitStart(), ElementsAre(game.folder.path(), "UNREAL://host -exec=x/?name=A%3FB"));
  EXPECT_EQ(window.status(), "Game Launched");
  // Without the association, an address that is not ignored brings up a message. The number of
  // messages thus tells whether the launcher tried to start it.
  RegDeleteKey(HKEY_CLASSES_ROOT, "Unreal");
  window.browser().Navigate("unreal://second");
  EXPECT_EQ(app.messages.size(), 2u) << "it is ignored while the first runs";
  game.End();
  // The launcher learns of the end by a posted message, so the address is tried again until it is
  // no longer ignored. The first attempt that counts adds the third message.
  EXPECT_TRUE(Eventually([&] { return window.browser().Navigate("unreal://third"), app.messages.size() == 3; }));
}

TEST_F(Launcher, DownloadsWholeFilesAndSaysWhyItCouldNot) {
  std::string bytes(1'000'000, '\0');
  // A pattern that varies along the file, so that lost or misplaced blocks show in the comparison.
  for (std::size_t i = 0; i < bytes.size(); i++) bytes[i] = char(i * i >> 3);
  server.folder.Write("maps.ZIP", bytes);
  const TestFolder folder;
  LauncherWindow window("");
  ASSERT_TRUE(window.AwaitPage("World games"));

  // Promises 9 bytes and sends 3.
  const ScriptedServer cutting("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\ncut");
  for (const auto& [address, name, message] : {std::tuple{server.Address("missing.zip"), "copy", "status 404"},
                                               {cutting.Address("a.exe"), "copy", "broke off"},
                                               {server.Address("maps.ZIP"), "no/copy", "could not be written"}}) {
    SaveAs(folder.Path(name));
    // Both dialogs are modal and run inside this call, so the results can be checked without
    // waiting.
    window.browser().Navigate(address);
    // Takes the messages out, so that each round sees only its own.
    EXPECT_THAT(std::exchange(app.messages, {}), ElementsAre(HasSubstr(message)));
    EXPECT_EQ(window.status(), "Download Failed.");
    // A download that fails must not leave part of a file behind.
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
  }
  SaveAs(folder.Path("copy"));
  window.browser().Navigate(server.Address("maps.ZIP"));
  EXPECT_EQ(offered_name, "maps.ZIP");
  EXPECT_EQ(window.status(), "Download Complete.");
  EXPECT_TRUE(folder.Read("copy") == bytes);
}

// Cancelling is the user's wish and no error, so it removes the partial file without a message.
TEST_F(Launcher, CancelEndsADownloadThatStalls) {
  const ScriptedServer stalling("HTTP/1.1 200 OK\r\n\r\nsome", ScriptedServer::Then::kStalls);
  const TestFolder folder;
  DownloadDialog dialog(0, stalling.Address("a.zip"), folder.Path("copy"));
  // This runs inside DoModal. It waits until some of the file is on the disk, so that the cancel
  // falls in the middle of the transfer.
  testkit::WhenIdle([&] {
    EXPECT_TRUE(testkit::Await([&] { return !std::filesystem::is_empty(folder.path()); }));
    dialog.Find<CTSButton>(dialog.kCancelButton)->DoClick();
  });
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  EXPECT_EQ(dialog.status(), "Download Cancelled.");
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
  EXPECT_THAT(app.messages, testing::IsEmpty());
}

// Adds what a call needs: a phone book entry whose own number is "1", the registry values that
// choose it, a prefix and a number, and the scrambled name and password.
class DiallingLauncher : public Launcher {
 protected:
  DiallingLauncher() {
    EXPECT_EQ(RasSetEntryPropertiesA("Games", {.szLocalPhoneNumber = "1", .szDeviceName = "Test Modem"}), 0u);
    for (const auto& [key, name, text] : {std::tuple{"", "Dialer", "Games"},
                                          {"", "Billing", "CC"},
                                          {"\\Modem", "DialPrefix", "9"},
                                          {"\\Vidediduvus\\PPPCC", "Dialer", "5550123"}})
      EXPECT_TRUE(WriteTessarilRegistry(key, name, text, REG_SZ));
    CIFRegKeySvrFactory factory;
    CIFRegKey& stub = factory.CreateObject(HKEY_LOCAL_MACHINE).CreateKey(kStubKey);
    stub.SetScrambled256("6", "ann");
    stub.SetScrambled256("5", "sesame");
  }

  // Counts the connections of the whole system, not of one window.
  static std::size_t Calls() {
    std::vector<RASCONN> calls;
    EXPECT_EQ(RasEnumConnectionsA(&calls), ERROR_SUCCESS);
    return calls.size();
  }

  testkit::TestModem modem{{.link = true}};
};

TEST_F(DiallingLauncher, DialsFirstAndHangsUpOnlyItsOwnCall) {
  LauncherWindow window(Options("-tsdial"));
  ASSERT_TRUE(window.AwaitPage("Home"));
  // The prefix "9" followed by the number "5550123".
  EXPECT_THAT(modem.Log(), HasSubstr("95550123"));
  EXPECT_THAT(modem.LinkOptions(), testing::AllOf(HasSubstr("ann"), HasSubstr("sesame")));
  {
    // The second window finds the line up and makes no call, so leaving it must keep the first
    // window's connection.
    LauncherWindow second(Options("-tsdial"));
    ASSERT_TRUE(second.AwaitPage("Home"));
    second.Press(second.kEndButton);
  }
  EXPECT_EQ(Calls(), 1u);
  window.Press(window.kEndButton);
  EXPECT_TRUE(Eventually([] { return Calls() == 0; }));
}

// With a prefix but no number in the registry, the prefix is put before the entry's own number:
// "9" and "1" give "91". With neither, the number stays empty and RAS dials what the entry holds.
TEST_F(DiallingLauncher, ThePrefixForAnOutsideLineStandsBeforeWhicheverNumberIsDialled) {
  for (const auto& [prefix, number, dialled] :
       {std::tuple{"9", "5550123", "95550123"}, {"9", "", "91"}, {"", "5550123", "5550123"}, {"", "", ""}}) {
    ASSERT_TRUE(WriteTessarilRegistry("\\Modem", "DialPrefix", prefix, REG_SZ) &&
                WriteTessarilRegistry("\\Vidediduvus\\PPPCC", "Dialer", number, REG_SZ));
    EXPECT_EQ(ServiceCall().szPhoneNumber, dialled);
  }
}

TEST_F(DiallingLauncher, LetsTheUserQuitWhenTheCallFails) {
  modem.Answer("BUSY");
  // One call fails at the modem, the other already at the phone book. Both must leave the user a
  // way out.
  for (const char* entry : {"Games", "No such entry"}) {
    ASSERT_TRUE(WriteTessarilRegistry("", "Dialer", entry, REG_SZ));
    {
      LauncherWindow window(Options("-tsdial"));
      ASSERT_TRUE(window.AwaitStatus("Failed To Connect"));
      KeepPicture("launcher_busy", window);
      EXPECT_EQ(window.title(), "Calling Tessaril");
      EXPECT_TRUE(window.CanPress(window.kEndButton));
      EXPECT_FALSE(window.CanPress(window.kLaunchButton));
      EXPECT_TRUE(Eventually([] { return Calls() == 0; })) << "others would take it for a connection";
    }
  }
}

}  // namespace
}  // namespace games
