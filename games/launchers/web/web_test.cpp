#include <gtest/gtest.h>

#include "games/launchers/testing/scripted_server.h"
#include "games/launchers/web/http_get.h"
#include "testkit/web_server.h"

namespace games {
namespace {

using testing_support::ScriptedServer;

TEST(Address, GetsThePlayersIdOnce) {
  for (const auto& [address, expected] : {
           std::pair{"http://a/b.htm", "http://a/b.htm?pl_id=7%261"},
           {"http://a/b?x=1", "http://a/b?x=1&pl_id=7%261"},
           {"http://a/b#what?", "http://a/b?pl_id=7%261#what?"},
           {"http://a/b?pl_id=7%261&x", "http://a/b?pl_id=7%261&x"},
       })
    EXPECT_EQ(WithPlayerId(address, "7&1"), expected);
}

TEST(Address, CannotChangeTheRequest) {
  EXPECT_EQ(HttpAddress::Parse("HTTP://a:81?x y\r\nCookie: z#top")->Text(), "http://a:81/?x%20y%0D%0ACookie:%20z");
  for (const char* address : {"https://a/", "http:///b", "http://a:65536/", "http://a:x/", "http://a\r\nb/"})
    EXPECT_FALSE(HttpAddress::Parse(address)) << address;
}

TEST(Address, GivesOnlyPlainFileNames) {
  for (const auto& [address, name] : {
           std::pair{"http://a/maps/map.qvw?x=/1", "map.qvw"},
           {"http://a/..\\..\\map.qvw", "map.qvw"},
           {"http://a/%2e%2e%2fa%20b.qvw", "_.._a_b.qvw"},
           {"http://a/-rf;$x.qvw", "_-rf__x.qvw"},
           {"http://a/", ""},
       })
    EXPECT_EQ(PlainFileName(address), name);
}

TEST(HttpGet, ReplacesAFileOnlyWithAWholeAnswer) {
  using enum HttpResult;
  const std::string ok = "HTTP/1.1 200 OK\r\n", chunked = ok + "Transfer-Encoding: chunked\r\n\r\n";
  for (const auto& [answer, expected] : {
           std::pair{ok + "content-LENGTH: 3\r\n\r\nnew and more", kDone},
           {"HTTP/1.0 200 OK\n\nnew", kDone},
           {ok + "Content-Length: many\r\n\r\nnew", kDone},
           {chunked + "2;x=y\r\nne\r\n1\r\nw\r\n0\r\n\r\n", kDone},
           {chunked + "3\r\nnew\r\n", kCut},
           {ok + "Content-Length: 4\r\n\r\nnew", kCut},
           {"HTTP/1.1 404 Not Found\r\n\r\nnew", kRefused},
           {"HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\n\r\n", kBadAddress},
           {"new\r\n\r\n", kNoStatus},
           {ok, kNoStatus},
       }) {
    const ScriptedServer server(answer);
    const TestFolder folder;
    folder.Write("file", "old");
    HttpGet get;
    HttpResult result = get.Open(server.Address("file"));
    if (result == kDone) result = get.Save(folder.Path("file"));
    EXPECT_EQ(result, expected) << answer;
    EXPECT_EQ(folder.Read("file"), expected == kDone ? "new" : "old") << answer;
    EXPECT_EQ(FindFiles(folder.Path("*")).size(), 1u) << answer;
  }
}

TEST(HttpGet, FollowsARedirectionAndKeepsToItsLimit) {
  const testkit::WebServer server;
  CreateDirectory(server.folder.Path("maps"));
  server.folder.Write("maps/index.html", "four");
  HttpGet get;
  std::string text;
  ASSERT_EQ(get.Open(server.Address("maps")), HttpResult::kDone);
  EXPECT_EQ(get.address(), server.Address("maps/"));
  EXPECT_EQ(get.ReadText(text, 3), HttpResult::kNotKept);
}

}  // namespace
}  // namespace games
