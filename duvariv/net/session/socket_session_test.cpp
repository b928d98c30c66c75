#include "duvariv/net/session/socket_session.h"

#include <gmock/gmock.h>

#include "duvariv/net/testing/recording_host.h"

namespace duvariv {
namespace {

// A listener on a free port, whose connection is `server`.
class SocketSessionTest : public testing::Test {
 protected:
  void SetUp() override {
    listener.Listen();
    ASSERT_TRUE(RunUntil([&] { return listener.socket() != INVALID_SOCKET; }));
  }
  void Connect(SocketHandlers handlers) {
    handlers.event = [this](SessionEvent event) {
      is_connected = event == SessionEvent::kConnected && client->SelectEvents(SocketSession::kTransferEvents);
    };
    const std::string place = "localhost:" + std::to_string(listener.LocalAddress().port);
    client = std::make_unique<SocketSession>(SocketTarget::Parse(place, "pop3", 110), std::move(handlers));
    client->Open();
    ASSERT_TRUE(RunUntil([&] { return is_connected && server; }));
  }

  SocketHandlers server_handlers;
  std::unique_ptr<SocketSession> server, client;
  SocketSession listener{{"127.0.0.1", "0"}, {.readable = [this] {
                           server = std::make_unique<SocketSession>(listener, server_handlers);
                           EXPECT_TRUE(server->SelectEvents(SocketSession::kTransferEvents));
                         }}};
  bool is_connected = false;
};

TEST_F(SocketSessionTest, CarriesMoreThanTheSystemBuffersAndThenTheClose) {
  std::vector<std::size_t> lines;
  int closings = 0;
  server_handlers = {.data =
                         [&](std::string& received, std::size_t count) {
                           while (const std::size_t length = FindLineEnd(received, count)) {
                             lines.push_back(length);
                             received.erase(0, length);
                           }
                         },
                     .closed = [&] { ++closings; }};
  Connect({.sent_all = [&] { client->Close(); }});
  std::string text;
  for (int i = 0; i < 1000; ++i) text += std::string(19999, 'x') + "\n";
  client->SendText(text + "rest");
  ASSERT_TRUE(RunUntil([&] { return closings > 0; }));
  server->Close();
  GetDispatcher().RunPending();
  EXPECT_EQ(closings, 1);
  EXPECT_EQ(std::ranges::count(lines, 20000), 1000);
  EXPECT_EQ(lines.back(), 4u);
  EXPECT_EQ(SocketSession::CountOpen(), 1);
}

TEST_F(SocketSessionTest, MayBeDeletedInItsHandler) {
  Connect({.data = [&](std::string&, std::size_t) { client.reset(); }});
  server->SendText(std::string(100000, 'x'));
  EXPECT_TRUE(RunUntil([&] { return !client && !server->IsOpen(); }));
}

TEST(SocketSession, AMistypedPortLeadsNowhere) {
  bool has_failed = false;
  SocketSession session(SocketTarget::Parse("127.0.0.1:99999", "pop3", 110),
                        {.event = [&](SessionEvent event) { has_failed = event == SessionEvent::kFailed; }});
  session.Open();
  ASSERT_TRUE(RunUntil([&] { return has_failed; }));
  EXPECT_THAT(session.TakeStatusText(), testing::HasSubstr("Unknown service"));
}

}  // namespace
}  // namespace duvariv
