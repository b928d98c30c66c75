/*
 * Tests the game plug-ins as loaded modules against simulated servers on this machine. Plugin
 * loads a module and calls its exports, and the callbacks it passes to Refresh write each call as
 * a line into one shared record, which the tests compare. Each Plugin::Refresh clears that record
 * first. The launch tests put shell scripts in place of the games and read back the arguments that
 * these write down. The last test has the program quakestat query the simulator, as a check on the
 * simulator itself.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <mutex>

#include "Tools/Shared/shedwork_util.h"
#include "games/plugins/query_session.h"
#include "games/simulator/game_servers.h"
#include "platform/base/async_socket.h"
#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/module.h"
#include "platform/base/sync.h"
#include "testkit/test_folder.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using Game = SimulatedServer::Game;

namespace {

// What the plug-ins tell the browser, one line a call.
std::mutex record_mutex;
// The lines stand in the order of the calls, which the tests with ElementsAre check as well.
std::vector<std::string> record;
void Note(const std::string& line) {
  std::lock_guard lock(record_mutex);
  record.push_back(line);
}
void SetAttribute(const char* path, const char* key, const char* value) {
  Note(std::string(path) + ": " + key + "=" + value);
}
void PruneTree(const char* path) { Note("prune " + std::string(path)); }
void UpdateTree(const char* path) { Note("done " + std::string(path)); }
void SetLaunch(const char* path, const char* host, int port) {
  Note("launch " + std::string(path) + " at " + host + ":" + std::to_string(port));
}
SOCKET asking;  // the last query's
// Stands in for the browser's callback. The event is reset by hand and starts unset; the handler
// sets it when something happens on the socket. The handler has its own copy of the handle, since
// it runs after this function has returned.
HANDLE AsyncSelect(SOCKET socket, int events) {
  asking = socket;
  HANDLE event = CreateEvent(true, false);
  SelectSocketEvents(socket, events, [event](SOCKET, int, int) { SetEvent(event); });
  return event;
}

class Plugin {
 public:
  explicit Plugin(Game game) {
    // The game's number is the index here, so the files must stand in the order of the enumerators
    // of Game.
    constexpr const char* kFiles[] = {"GXHalfLife.dll", "GXShogo.dll", "GXUnreal.dll", "GXSin.dll"};
    module_ = LoadLibrary(kFiles[int(game)]);
    EXPECT_NE(module_, nullptr);
  }
  ~Plugin() { FreeLibrary(module_); }

  int Refresh(int port) {
    record.clear();
    return Export<RefreshExport>("Refresh")("127.0.0.1", port, SetAttribute, PruneTree, UpdateTree, AsyncSelect,
                                            SetLaunch);
  }
  int Launch(const char* host, int port, LocateCall locate) {
    return Export<LaunchExport>("Launch")(host, port, locate);
  }

 private:
  template <class Function>
  Function Export(const char* name) {
    // The cast takes the caller's word for the type, so the template argument has to fit the name
    // that is looked up.
    return reinterpret_cast<Function>(GetProcAddress(module_, name));
  }
  HANDLE module_;
};

// One refresh of a server that gives the same answer to every request that begins so.
using Answers = std::vector<std::pair<std::string, std::vector<std::string>>>;
// The first entry whose start fits the request gives the datagrams. A request that fits none gets
// no datagram, and the plug-in then waits in vain. A new plug-in is loaded for the call and freed
// after it.
int RefreshFrom(Game game, const Answers& answers) {
  GameServers servers;
  const int port = servers.Add(game, [&](std::uint16_t, std::string_view request) {
    for (const auto& [start, datagrams] : answers)
      if (request.starts_with(start)) return datagrams;
    return std::vector<std::string>();
  });
  return Plugin(game).Refresh(port);
}

// Takes a view, so that literals with the suffix s keep the zeros inside them. A plain literal
// would end at its first zero.
std::string Bytes(std::string_view text) { return "\xFF\xFF\xFF\xFF" + std::string(text); }
using namespace std::string_literals;

TEST(Plugins, ReportHalfLifeServers) {
  GameServers servers;
  const int port = servers.Add({.game = Game::kHalfLife,
                                .name = "Lunch",
                                .map = "crossfire",
                                .players = {{"Ada", -1, 0, 59.6f}, {"Bob", 7, 0, 0}}});
  EXPECT_EQ(Plugin(Game::kHalfLife).Refresh(port), 0);
  const std::string text = std::to_string(port);
  // Ada's 59.6 seconds are rounded to 60, and her score of -1 shows that scores keep their sign.
  // The prune has to come before the server's first attribute, or it would take away what was just
  // reported.
  EXPECT_THAT(record,
              ElementsAre("Half-Life: Publisher=Sierra", "Half-Life: Module Version=1, 0, 0, 0",
                          "prune Half-Life/Lunch", "Half-Life/Lunch: server=127.0.0.1", "Half-Life/Lunch: port=" + text,
                          "launch Half-Life/Lunch at 127.0.0.1:" + text, "Half-Life/Lunch: map=crossfire",
                          "Half-Life/Lunch: game=Half-Life", "Half-Life/Lunch: num players=2",
                          "Half-Life/Lunch: max players=16", "Half-Life/Lunch: protocol ver=46",
                          "Half-Life/Lunch/Ada: frags=-1", "Half-Life/Lunch/Ada: time=60",
                          "Half-Life/Lunch/Bob: frags=7", "Half-Life/Lunch/Bob: time=0", "done Half-Life/Lunch"));
}

TEST(Plugins, ReportShogoServers) {
  GameServers servers;
  const int port = servers.Add({.game = Game::kShogo,
                                .name = "Iron Garden",
                                .map = "Hangar",
                                .players = {{"Bob", 3, 50}, {"Al", 2, 60}, {"Bob", 1, 70}},
                                .rules = {{"fraglimit", "25"}}});
  EXPECT_EQ(Plugin(Game::kShogo).Refresh(port), 0);
  const std::string text = std::to_string(port);
  // The two players named Bob get their places in the list, 0 and 2, while Al keeps the plain
  // name.
  EXPECT_THAT(record, ElementsAre("Shogo: Publisher=Monolith Productions", "Shogo: Module Version=1, 0, 0, 0",
                                  "prune Shogo/Iron Garden", "Shogo/Iron Garden: server=127.0.0.1",
                                  "Shogo/Iron Garden: port=" + text, "launch Shogo/Iron Garden at 127.0.0.1:" + text,
                                  "Shogo/Iron Garden: mapname=Hangar", "Shogo/Iron Garden: gametype=Deathmatch",
                                  "Shogo/Iron Garden: numplayers=3", "Shogo/Iron Garden: maxplayers=16",
                                  "Shogo/Iron Garden: fraglimit=25", "Shogo/Iron Garden/Bob(0): frags=3",
                                  "Shogo/Iron Garden/Bob(0): ping=50", "Shogo/Iron Garden/Al: frags=2",
                                  "Shogo/Iron Garden/Al: ping=60", "Shogo/Iron Garden/Bob(2): frags=1",
                                  "Shogo/Iron Garden/Bob(2): ping=70", "done Shogo/Iron Garden"));
}

TEST(Plugins, ReadUnrealPlayersFromSeveralDatagrams) {
  GameServers servers;
  const int port = servers.Add({.game = Game::kUnreal,
                                .name = "Arena",
                                .players = {{"Wren", 24, 33, 0, 0}, {"Pixel", 5, 120, 0, 1}, {"Static", 8, 64, 0, 1}},
                                .players_a_datagram = 2});
  EXPECT_EQ(Plugin(Game::kUnreal).Refresh(port), 0);
  // Three players with three attributes each and the closing line make ten. With two players a
  // datagram, the third comes in a second one, so the plug-in has to go on receiving after the
  // first.
  const std::vector<std::string> players(record.end() - 10, record.end());
  EXPECT_THAT(players,
              ElementsAre("Unreal/Arena/Wren: frags=24", "Unreal/Arena/Wren: ping=33", "Unreal/Arena/Wren: team=0",
                          "Unreal/Arena/Pixel: frags=5", "Unreal/Arena/Pixel: ping=120", "Unreal/Arena/Pixel: team=1",
                          "Unreal/Arena/Static: frags=8", "Unreal/Arena/Static: ping=64", "Unreal/Arena/Static: team=1",
                          "done Unreal/Arena"));
}

TEST(Plugins, ReportSinServers) {
  GameServers servers;
  const int port = servers.Add({.game = Game::kSin,
                                .name = "Downtown",
                                .map = "sindm1",
                                .players = {{"Bob", 15, 44}, {"Al", 0, 50}, {"Bob", 13, 58}},
                                .rules = {{"timelimit", "30"}}});
  EXPECT_EQ(Plugin(Game::kSin).Refresh(port), 0);
  const std::string text = std::to_string(port);
  // Here the second Bob is number 1, not 2 as for Shogo, because Sin numbers only the players
  // whose names occur more than once. The launch line comes after the players.
  EXPECT_THAT(record,
              ElementsAre("Sin: Publisher=Ritual Entertainment", "Sin: Module Version=1, 0, 0, 0", "prune Sin/Downtown",
                          "Sin/Downtown: Server=127.0.0.1", "Sin/Downtown: Port=" + text,
                          "Sin/Downtown: mapname=sindm1", "Sin/Downtown: maxclients=16", "Sin/Downtown: timelimit=30",
                          "Sin/Downtown/Bob(0): Frag=15", "Sin/Downtown/Bob(0): Ping=44", "Sin/Downtown/Al: Frag=0",
                          "Sin/Downtown/Al: Ping=50", "Sin/Downtown/Bob(1): Frag=13", "Sin/Downtown/Bob(1): Ping=58",
                          "launch Sin/Downtown at 127.0.0.1:" + text, "done Sin/Downtown"));
}

TEST(Plugins, ReadWhatOddServersSend) {
  // Ends with the 0 behind the address, so what a case adds begins with the server's name: S and a
  // 0 name it S, while a 0 at once leaves the name empty.
  const std::string details = Bytes("C127.0.0.1:27015\0"s);
  // The reported text must be one whole line of the record, while the other must not occur in any
  // part of any line. In the strings for Half-Life the numbers are octal, so a count of \011
  // announces nine players although only three follow, the last without its full eight bytes of
  // score and time.
  struct {
    const char* what;
    Game game;
    Answers answers;
    int result;
    std::string reported, not_reported;
  } cases[] = {
      {"no name: the game's own node has the details",
       Game::kHalfLife,
       {{Bytes("info"), {details + "\0map\0"s}}, {Bytes("players"), {Bytes("D\0\0"s)}}},
       0,
       "Half-Life: map=map",
       "prune"},
      {"fewer players than counted; one still without a name",
       Game::kHalfLife,
       {{Bytes("info"), {details + "S\0"s}},
        {Bytes("players"), {Bytes("D\011\001\0\001\0\0\0\0\0\0\0\002Ada\0\005\0\0\0\0\0\0\0\003Cut\0\005"s)}}},
       0,
       "Half-Life/S/Ada: frags=5",
       "Cut"},
      {"a player's name with a slash at its end",
       Game::kHalfLife,
       {{Bytes("info"), {details + "S\0"s}}, {Bytes("players"), {Bytes("D\377\001x/\0\005\0\0\0\0\0\300\177"s)}}},
       0,
       "Half-Life/S/x/: time=0",
       "none"},
      {"fewer players than announced",
       Game::kShogo,
       {{"\\info\\", {"\\hostname\\S\\hostport\\1\\numplayers\\2\\final\\"}},
        {"\\rules\\", {"\\final\\"}},
        {"\\players\\", {"\\player_0\\Al\\frags_0\\1\\final\\"}}},
       1,
       "Shogo/S/Al: frags=1",
       "done"},
      {"neither name nor players",
       Game::kShogo,
       {{"\\info\\", {"\\gamename\\shogo\\final\\"}}, {"\\rules\\", {"\\speed\\2\\final\\"}}},
       0,
       "Shogo: speed=2",
       "prune"},
      {"an empty name is a name",
       Game::kUnreal,
       {{"\\info\\", {"\\hostname\\\\hostport\\1\\final\\"}},
        {"\\rules\\", {"\\final\\"}},
        {"\\players\\", {"\\final\\\\queryid\\1"}}},
       0,
       "prune Unreal/",
       "player"},
      {"a player without a team, and the next one",
       Game::kUnreal,
       {{"\\info\\", {"\\hostname\\S\\hostport\\1\\final\\"}},
        {"\\rules\\", {"\\final\\"}},
        {"\\players\\", {"\\player_0\\Al\\frags_0\\1\\player_1\\Bo\\team_1\\2\\final\\\\queryid\\1"}}},
       0,
       "Unreal/S/Bo: team=2",
       "Unreal/S/Al: team"},
      {"no name: the other servers stay",
       Game::kSin,
       {{Bytes("status"), {Bytes("print\nInfo string length exceeded\n\\speed\\2\n")}}},
       0,
       "Sin: speed=2",
       "prune"},
      {"a last player who is cut off",
       Game::kSin,
       {{Bytes("status"), {Bytes("print\nInfo string length exceeded\n\\hostname\\S\n1 2 \"Al\"\n3 4 \"Bo")}}},
       0,
       "Sin/S/Al: Frag=1",
       "Bo"},
      {"another form of reply",
       Game::kSin,
       {{Bytes("status"), {Bytes("print\n\\hostname\\S\\speed\\2\n")}}},
       0,
       "done Sin",
       "speed"},
      {"more than is read", Game::kSin, {{Bytes("status"), {std::string(5000, 'x')}}}, 1, "", "Sin"},
  };
  for (const auto& test : cases) {
    // The record holds only this case's lines, because the refresh inside clears it.
    EXPECT_EQ(RefreshFrom(test.game, test.answers), test.result) << test.what;
    // The reply that is too long has no line to look for: Ask fails before even the game's own
    // attributes are reported.
    if (!test.reported.empty()) {
      EXPECT_THAT(record, Contains(test.reported)) << test.what;
    }
    EXPECT_THAT(record, Not(Contains(HasSubstr(test.not_reported)))) << test.what;
  }
}

TEST(Plugins, GiveUpOnServersThatSendPlayersWithoutEnd) {
  std::vector<std::string> players;
  // Each datagram calls its player number 0 but gives a new name, so the names in the record tell
  // how far the plug-in has read. None has the end mark.
  for (int number = 0; number < 200; ++number)
    players.push_back("\\player_0\\P" + std::to_string(number) + "\\frags_0\\1\\queryid\\1");
  EXPECT_EQ(RefreshFrom(Game::kUnreal, {{"\\info\\", {"\\hostname\\S\\hostport\\1\\final\\"}},
                                        {"\\rules\\", {"\\final\\"}},
                                        {"\\players\\", players}}),
            1);
  // P9 shows that reading went on past the first datagrams. P199 is beyond the limit of 64, at
  // which the plug-in stops even if its time isn't up.
  EXPECT_THAT(record, Contains("Unreal/S/P9: frags=1"));
  EXPECT_THAT(record, Not(Contains("Unreal/S/P199: frags=1")));
}

TEST(Plugins, GiveUpOnSilentServers) {
  GameServers servers;
  const int port = servers.Add(Game::kSin, [](std::uint16_t, std::string_view) { return std::vector<std::string>(); });
  // Uses a session directly, because the plug-in's own patience of 5000 milliseconds would make
  // the test slow. With 100 it ends soon.
  const QueriedGame game{.name = "Sin", .publisher = "", .module = "", .patience = 100, .longest_reply = 100};
  QuerySession session(game, "127.0.0.1", port, SetAttribute, PruneTree, UpdateTree, AsyncSelect, SetLaunch);
  const DWORD start = GetTickCount();
  EXPECT_EQ(session.Ask(Bytes("status\n")), std::nullopt);
  // An empty result alone could also come from an error at once, so the time shows that Ask has
  // really waited.
  EXPECT_GE(GetTickCount() - start, game.patience);
}

TEST(Plugins, ListenToTheAskedServerOnly) {
  const std::string start = Bytes("print\nInfo string length exceeded\n\\hostname\\");
  GameServers servers;
  // Runs when the request arrives, so the socket in asking is already the plug-in's. The false
  // reply is sent before the real one is returned.
  const int port = servers.Add(Game::kSin, [&](std::uint16_t, std::string_view) {
    SocketAddress asker;
    getsockname(asking, &asker);
    const std::string lie = start + "False\n";
    SOCKET stranger = CreateSocket(SOCK_DGRAM);
    sendto(stranger, lie.data(), int(lie.size()), 0, {0x7F000001, asker.port});
    closesocket(stranger);
    return std::vector<std::string>{start + "Real\n"};
  });
  EXPECT_EQ(Plugin(Game::kSin).Refresh(port), 0);
  // Had the plug-in taken the first datagram to arrive, the path would be Sin/False.
  EXPECT_THAT(record, Contains("done Sin/Real"));
}

// ---- Starting games

TestFolder* games = nullptr;
// The file name that the plug-in last asked for, which shows whether it searched for the right
// program.
std::string located;
// Stands in for asking the user where a program is. Without a folder it returns null, as if the
// program had not been found.
const char* Locate(const char* file_name) {
  located = file_name;
  return games ? games->path().c_str() : nullptr;
}

// Launch doesn't wait for the program, so this looks again every 10 milliseconds, 3000 times at
// most, or about 30 seconds. After that it returns an empty text, and the caller's comparison
// fails.
std::string StartedWith(const TestFolder& folder) {
  for (int i = 0; i < 3000 && folder.Read("started").empty(); ++i) Sleep(10);
  return folder.Read("started");
}

TEST(Plugins, StartGamesWithTheAddressAsArguments) {
  struct {
    Game game;
    const char *program, *arguments;
  } cases[] = {
      {Game::kHalfLife, "hl.exe", "-console|+connect|192.0.2.7:27015|"},
      {Game::kShogo, "shogo.exe", "+go|+connect|192.0.2.7:27015|"},
      {Game::kUnreal, "unreal.exe", "unreal://192.0.2.7:27015|"},
      {Game::kSin, "sin.exe", "+connect|192.0.2.7:27015|"},
  };
  for (const auto& test : cases) {
    TestFolder folder;
    games = nullptr;
    EXPECT_EQ(Plugin(test.game).Launch("192.0.2.7", 27015, Locate), 1) << "not found";
    EXPECT_EQ(located, test.program);
    // The script puts a bar behind each argument, which shows where one ends and the next begins.
    // It writes to another file and renames it when done, so that StartedWith never reads half a
    // line. The names have no folder, so the result is found only if the program was started in
    // its own.
    folder.Write(test.program, "#!/bin/sh\nfor a; do printf '%s|' \"$a\"; done > part\nmv part started\n");
    // Without the right to execute, the script could not be started.
    std::filesystem::permissions(folder.Path(test.program), std::filesystem::perms::owner_all);
    games = &folder;
    EXPECT_EQ(Plugin(test.game).Launch("192.0.2.7", 27015, Locate), 0);
    EXPECT_EQ(StartedWith(folder), test.arguments);
    // The next time it is known.
    std::filesystem::remove(folder.Path("started"));
    // From here on Locate finds nothing, so a launch can succeed only if the plug-in has
    // remembered the program from the last time.
    games = nullptr;
    // The blank and the semicolon must arrive inside one argument, which a command line put
    // through a shell would not manage. Only a part is compared, since the arguments before the
    // address differ from game to game.
    EXPECT_EQ(Plugin(test.game).Launch("192.0.2.7; reboot", 1, Locate), 0);
    EXPECT_THAT(StartedWith(folder), HasSubstr("192.0.2.7; reboot:1|"));
  }
}

TEST(Plugins, SearchForAProgramThatTheUserHasOnlyNamed) {
  TestFolder folder;
  folder.Write("my_sin", "#!/bin/sh\necho \"$1\" > part\nmv part started\n");
  std::filesystem::permissions(folder.Path("my_sin"), std::filesystem::perms::owner_all);
  const std::string key = "Software\\Corvane Networks PLC\\Tessaril\\Shedwork\\Sin";
  // Earlier launches of Sin may have left a location here, and with it the plug-in would have no
  // need to search.
  RegDeleteKey(HKEY_LOCAL_MACHINE, key);
  // Only a file name is stored, without a folder. The plug-in therefore has to ask Locate, and for
  // this name instead of sin.exe.
  ASSERT_TRUE(CShedworkUtil().WriteGameCacheValue("Sin", "Game Exe", "my_sin"));
  games = &folder;
  EXPECT_EQ(Plugin(Game::kSin).Launch("192.0.2.7", 1, Locate), 0);
  EXPECT_EQ(located, "my_sin");
  // The script writes down its first argument only, and echo adds the line feed.
  EXPECT_EQ(StartedWith(folder), "+connect\n");
  // The folder is destroyed at the end of this test, so the pointer must not be left for the next
  // one.
  games = nullptr;
}

// ---- The simulator, read by a program that isn't ours

std::string OutputOf(const std::string& command) {
  std::string output;
  // The pipe is closed with pclose, which also waits for the command to end. If popen fails the
  // pointer is null, the loop ends at once, and the output is empty.
  std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
  char piece[1024];
  while (std::size_t size = pipe ? std::fread(piece, 1, sizeof piece, pipe.get()) : 0) output.append(piece, size);
  return output;
}

// Needs quakestat on the machine. Without it the output has none of the expected parts and the
// test fails.
TEST(GameServers, AnswerAsOtherBrowsersExpect) {
  struct {
    Game game;
    const char* option;
    int port_before;  // that program asks the port behind the one it is given
  } cases[] = {
      {Game::kHalfLife, "-hls", 0}, {Game::kShogo, "-sgs", 0}, {Game::kUnreal, "-uns", 1}, {Game::kSin, "-sns", 0}};
  for (const auto& test : cases) {
    GameServers servers;
    const int port = servers.Add({.game = test.game,
                                  .name = "The Arena",
                                  .map = "rooftop",
                                  .players = {{"Wren", 24, 33, 60, 0}, {"Pixel", 5, 120, 30, 1}},
                                  .rules = {{"fraglimit", "25"}}});
    // The fields are separated by semicolons, so ;2; below is a field of its own that holds the
    // number of players. For Unreal the port is given one lower, and the program arrives at the
    // right one by itself.
    const std::string output = OutputOf(std::string("quakestat -R -P -raw ';' ") + test.option +
                                        " 127.0.0.1:" + std::to_string(port - test.port_before));
    for (const char* part : {"The Arena", "rooftop", "fraglimit=25", "Wren", "Pixel", ";2;"})
      EXPECT_THAT(output, HasSubstr(part)) << test.option;
  }
}

}  // namespace
