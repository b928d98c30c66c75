/*
 * Checks the log, the game cache, the start of a game, downloads and the search of folders against
 * real files, registry values, processes and sockets. Tests build what they need in folders and
 * sockets of their own. The log's settings are the exception: they lie below one fixed registry
 * key, and CacheValue takes them out again so that they do not reach a later test.
 */
#include "Tools/Shared/shedwork_util.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/socket.h"
#include "platform/base/sync.h"
#include "testkit/test_folder.h"
#include "testkit/web_server.h"

using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// A value of the cache as its user would set it; gone with the object.
class CacheValue {
 public:
  CacheValue(std::string_view name, std::string_view text) : name_(name) {
    constexpr std::string_view kKey = "Software\\Corvane Networks PLC\\Tessaril\\Shedwork";
    EXPECT_EQ(RegCreateKeyEx(HKEY_LOCAL_MACHINE, kKey, KEY_WRITE, &key_), ERROR_SUCCESS);
    EXPECT_EQ(RegSetValueEx(key_, name, REG_SZ, text), ERROR_SUCCESS);
  }
  // Removes only the value and leaves the key, under which other entries may lie. The value must
  // go before the handle closes, since it is deleted through that handle.
  ~CacheValue() {
    RegDeleteValue(key_, name_);
    RegCloseKey(key_);
  }

 private:
  std::string name_;
  HKEY key_ = nullptr;
};

TEST(ShedworkUtil, WritesItsLogWhenTheCacheSaysSo) {
  for (const auto& [debug, on] : {std::pair{"oN", true}, std::pair{"off", false}, std::pair{"", false}}) {
    TestFolder folder;
    CacheValue place("Installation Path", folder.path()), flag("Debug", debug);
    { CShedworkUtil().Trace({"Name", "", "detail"}); }
    // The object ended with its statement, so the line from its destructor is in the log by now.
    const std::string log = folder.Read("QuorDbg.log");
    if (on) {
      EXPECT_THAT(log, HasSubstr("File shedwork_util_test.cpp - Line 0"));
      EXPECT_THAT(log, HasSubstr("\tName\tdetail\r\n"));
      EXPECT_THAT(log, HasSubstr("\t~CShedworkUtil: Time - "));
    } else {
      EXPECT_THAT(log, IsEmpty());
    }
  }
}

TEST(ShedworkUtil, StartsOnlyGamesThatItKnowsWhole) {
  TestFolder folder;
  // The script records its working directory. Its name differs in case from the cache's game.exe,
  // and no Working Directory is set, so the start must find the file regardless of case and run it
  // in Game Path.
  folder.Write("Game.EXE", "#!/bin/sh\npwd > started\n");
  std::filesystem::permissions(folder.Path("Game.EXE"), std::filesystem::perms::owner_all);
  CShedworkUtil util;
  EXPECT_FALSE(util.ReadGameCacheValue("Chess", "Game Exe"));
  EXPECT_TRUE(util.WriteGameCacheValue("Chess", "Game Path", folder.path() + "/"));
  EXPECT_FALSE(util.ReadGameCacheValue("Chess", "Game Exe"));
  EXPECT_EQ(util.RunGame("Chess", {}), nullptr);
  EXPECT_TRUE(util.WriteGameCacheValue("Chess", "Game Exe", "game.exe"));
  HANDLE game = util.RunGame("Chess", {});
  ASSERT_NE(game, nullptr);
  WaitForSingleObject(game, INFINITE);
  CloseHandle(game);
  EXPECT_EQ(folder.Read("started"), std::filesystem::canonical(folder.path()).string() + "\n");
}

TEST(ShedworkUtil, DownloadsFromAWebServer) {
  testkit::WebServer server;
  std::string list;
  // 27 bytes a line make 13500 in all, far more than the 4095 that received() keeps.
  for (int i = 0; i < 500; ++i) list += "GXSin.dll/192.0.2.1/" + std::to_string(20000 + i) + "\r\n";
  server.folder.Write("servers.txt", list);
  CShedworkUtil util;
  EXPECT_TRUE(util.GetHTTP("127.0.0.1", server.port, "/servers.txt", server.folder.Path("copy")));
  EXPECT_EQ(server.folder.Read("copy"), list);
  EXPECT_EQ(util.received(), list.substr(0, 4095));
  EXPECT_FALSE(util.GetHTTP("127.0.0.1", server.port, "/servers.txt", server.folder.Path("no/folder")));
  // 5 MiB is over the limit for a response, and without a target no file can be the cause of the
  // failure.
  server.folder.Write("endless.txt", std::string(5 << 20, '/'));
  EXPECT_FALSE(util.GetHTTP("127.0.0.1", server.port, "/endless.txt"));
}

TEST(ShedworkUtil, TellsThatADownloadBrokeOff) {
  SOCKET listener = CreateSocket(SOCK_STREAM);
  SocketAddress address{0x7F000001, 0};
  bind(listener, address);
  listen(listener, 1);
  getsockname(listener, &address);
  std::thread server([&] {
    SOCKET socket = accept(listener);
    char first = 0;
    send(socket, "GXSin.dll/", 10);
    recv(socket, &first, 1);  // closing with the rest unread breaks the connection
    closesocket(socket);
  });
  EXPECT_FALSE(CShedworkUtil().GetHTTP("127.0.0.1", address.port, "/list"));
  // The thread uses the listener, so it must end before the listener closes. After that the port
  // refuses connections, which is the second case.
  server.join();
  closesocket(listener);
  EXPECT_FALSE(CShedworkUtil().GetHTTP("127.0.0.1", address.port, "/list")) << "nobody listens";
}

TEST(ShedworkUtil, GivesUpOnASilentServer) {
  const SOCKET listener = CreateSocket(SOCK_STREAM);
  SocketAddress address{INADDR_LOOPBACK, 0};
  bind(listener, address);
  // The system completes connections to a listening socket even if nobody accepts them, so GetHTTP
  // connects and then waits in vain for a response.
  listen(listener, 1);
  getsockname(listener, &address);
  CShedworkUtil util;
  util.http_time_limit = std::chrono::milliseconds(50);
  EXPECT_FALSE(util.GetHTTP("127.0.0.1", address.port, "/list"));
  closesocket(listener);
}

TEST(SearchDirectory, PassesOverWhatOthersCouldHavePutThere) {
  using std::filesystem::perms;
  TestFolder folder;
  std::filesystem::create_directories(folder.Path("shared"));
  folder.Write("shared/hl.exe", "");
  const CancelFlag cancel = 0;
  const auto is_found = [&] { return SearchDirectory(folder.path(), "hl.exe", cancel).has_value(); };
  std::filesystem::permissions(folder.Path("shared"), perms::all);
  EXPECT_FALSE(is_found());
  // With the sticky bit others can still add files but not replace or remove this one, so the
  // file's own owner and permissions decide.
  std::filesystem::permissions(folder.Path("shared"), perms::all | perms::sticky_bit);
  EXPECT_TRUE(is_found());
  std::filesystem::permissions(folder.Path("shared/hl.exe"), perms::all);
  EXPECT_FALSE(is_found());
  std::filesystem::permissions(folder.Path("shared/hl.exe"), perms::owner_all);
  constexpr uid_t kSomebodyElse = 54321;
  if (chown(folder.Path("shared/hl.exe").c_str(), kSomebodyElse, kSomebodyElse) == 0) {  // Only root can.
    EXPECT_FALSE(is_found());
  }
}

// Neither the folder a/chess nor the file b/chess, which is not made executable here, may end the
// search.
TEST(SearchDirectory, GoesOnToTheProgram) {
  TestFolder folder;
  std::filesystem::create_directories(folder.Path("a/chess"));
  std::filesystem::create_directories(folder.Path("b"));
  std::filesystem::create_directories(folder.Path("c"));
  folder.Write("b/chess", "settings");
  folder.Write("c/chess", "");
  std::filesystem::permissions(folder.Path("c/chess"), std::filesystem::perms::owner_all);
  const CancelFlag cancel = 0;
  EXPECT_EQ(SearchDirectory(folder.path(), "chess", cancel), folder.Path("c/chess"));
}

TEST(SearchDirectory, FindsFilesButFollowsNoLinks) {
  TestFolder folder, outside;
  outside.Write("chess.exe", "");
  std::filesystem::create_directories(folder.Path("a/b"));
  std::filesystem::create_directories(folder.Path("games/Chess"));
  std::filesystem::create_directory_symlink(outside.path(), folder.Path("a/b/outside"));
  // A link back to the top would make a search that follows links run in circles.
  std::filesystem::create_directory_symlink(folder.path(), folder.Path("a/b/circle"));
  CancelFlag cancel = 0;
  EXPECT_EQ(SearchDirectory(folder.path(), "chess.exe", cancel), std::nullopt);
  folder.Write("games/Chess/CHESS.EXE", "");
  EXPECT_EQ(SearchDirectory(folder.path(), "chess.exe", cancel), folder.Path("games/Chess/CHESS.EXE"));
  cancel = 1;
  EXPECT_EQ(SearchDirectory(folder.path(), "chess.exe", cancel), std::nullopt);
}

}  // namespace
