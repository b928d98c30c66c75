// The far end of a TCP line, for what the real service would never do. A script runs on a thread of its own for one
// connection, sends what it likes and sees what arrives. The connection is closed when the script returns.
#pragma once

#include <gtest/gtest.h>
#include <netinet/tcp.h>

#include <functional>
#include <thread>

#include "games/comms/tscapi.h"
#include "games/protocol/link_frame.h"
#include "games/protocol/multiplexer.h"
#include "games/protocol/server_message.h"
#include "outside/line/framing.h"
#include "platform/base/socket.h"

namespace games::testing_support {

class ScriptedService {
 public:
  static constexpr std::int32_t kTime = 913712400, kPlayerId = 42, kProposal = 7;

  explicit ScriptedService(std::function<void(ScriptedService&)> script) : listener_(CreateSocket(SOCK_STREAM)) {
    EXPECT_EQ(bind(listener_, {.host = INADDR_LOOPBACK}), 0);
    EXPECT_EQ(listen(listener_, 1), 0);
    getsockname(listener_, &address_);
    thread_ = std::thread([this, script] {
      socket_ = accept(listener_);
      setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, 1);
      script(*this);
      closesocket(socket_);
    });
  }
  // Waits for the script's end; the caller has disconnected, or else does so now.
  ~ScriptedService() {
    tsDisconnect();
    closesocket(listener_);
    thread_.join();
  }

  int port() const { return address_.port; }

  // ---- For the script.

  // None when the client has closed the connection.
  std::optional<std::string> ReceivePacket() {
    while (packets_.empty()) {
      char bytes[outside::kMostPacket];
      const int count = recv(socket_, bytes, sizeof bytes);
      if (count <= 0) return std::nullopt;
      deframer_.Feed({bytes, std::size_t(count)}, packets_);
    }
    std::string packet = std::move(packets_.front());
    packets_.pop_front();
    return packet;
  }
  void SendBytes(std::string_view bytes) { send(socket_, bytes.data(), int(bytes.size())); }
  void SendPacket(std::string_view packet) { SendBytes(outside::FramePacket(packet)); }

  // Munknown when the client has closed the connection.
  EngineMessage Receive() {
    while (!mux_.HasRecord()) {
      if (!Work()) return {};
    }
    const std::string record = mux_.TakeRecord();
    for (std::string_view rest = record; !rest.empty() && framer_.needed() > 0;) {
      const std::string_view part = rest.substr(0, framer_.needed());
      framer_.Feed(part);
      rest.remove_prefix(part.size());
    }
    return framer_.Take().value_or(EngineMessage());
  }
  EngineMessage Expect(MessageKind kind) {
    const EngineMessage message = Receive();
    EXPECT_EQ(int(message.kind), int(kind));
    return message.kind == kind ? message : EngineMessage(kind);
  }
  ServerMessage Expect(ServerCode code) {
    const ServerMessage message = UnpackRecord(Expect(MessageKind::A2W)).value_or(ServerMessage(ServerCode::Rnotify));
    EXPECT_EQ(int(message.type), int(code));
    return message;
  }

  void SendRecord(std::string_view record) {
    while (!mux_.HasCredit() && Work()) {
    }
    mux_.Send(record);
    Transmit();
  }
  void Send(MessageKind kind, const auto&... fields) { SendRecord(framer_.Frame(EngineMessage(kind, fields...))); }
  void Send(ServerCode code, auto fill) {
    ServerMessage message(code);
    fill(message.u);
    SendRecord(framer_.Frame(PackRecord(MessageKind::W2A, message).value()));
  }

  // Acknowledges all that comes, but answers nothing.
  void FallSilent() {
    while (Work()) {
      while (mux_.HasRecord()) mux_.TakeRecord();
    }
  }

  // The stages of an ordinary session, each with those before it.
  void Greet(int service_state = 1) {
    Expect(MessageKind::Clogin_begin);
    Send(MessageKind::Plogin_ack, 0, kTime);
    Send(MessageKind::Phello);
    Expect(MessageKind::Chello);
    Send(MessageKind::Pservice, service_state);
  }
  void LogIn() {
    Greet();
    const Nickname nickname = Expect(ServerCode::Parrive).u.player.nickname;
    Send(ServerCode::Rarrived, [&](auto& u) { u.arrive = {kPlayerId, 0, nickname}; });
    Expect(MessageKind::Clogin);
  }
  void LockIn() {
    LogIn();
    Expect(ServerCode::Plockin);
    Send(ServerCode::Rlockin, [](auto& u) { u.id = kProposal; });
  }

 private:
  bool Work() {
    const std::optional<std::string> packet = ReceivePacket();
    if (!packet) return false;
    mux_.Receive(*packet);
    Transmit();
    return true;
  }
  void Transmit() {
    mux_.Transmit(LineClock::now(), [this](std::string_view packet) {
      SendPacket(packet);
      return true;
    });
  }

  const SOCKET listener_;
  SOCKET socket_ = INVALID_SOCKET;
  SocketAddress address_;
  outside::Deframer deframer_;
  std::deque<std::string> packets_;
  Multiplexer mux_;
  ErrorList errors_;
  LinkFramer framer_{errors_};
  std::thread thread_;
};

}  // namespace games::testing_support
