// A player that speaks the service's protocol directly. Unlike tscapi, a process can have many, so it also serves as
// the other player in tests of a client. A thread of its own keeps the line going. Link outside_line and
// games_protocol.
//
// Calls that wait throw when the answer doesn't come, which fails the test.
#pragma once

#include <netinet/tcp.h>

#include <condition_variable>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "games/protocol/directories.h"
#include "games/protocol/link_frame.h"
#include "games/protocol/multiplexer.h"
#include "games/protocol/object_codec.h"
#include "games/protocol/server_message.h"
#include "outside/line/framing.h"
#include "platform/base/socket_poll.h"

namespace games {

class TestPlayer {
 public:
  static constexpr const char* kPassword = "SECRET";

  // Only connects.
  explicit TestPlayer(std::uint16_t port) : framer_(errors_) {
    if (connect(socket_, {INADDR_LOOPBACK, port}) != 0) throw std::runtime_error("no service");
    setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, 1);
    thread_ = std::thread([this] { Run(); });
  }
  // Also greets the service, registers the nickname unless it exists, and logs in.
  TestPlayer(std::uint16_t port, std::string_view nickname) : TestPlayer(port) {
    Greet();
    Send(ObjectRequest(ServerCode::Pcreate, PlayerRecord{.nickname = nickname, .password = kPassword}));
    Next();
    Send(LoginRequest(nickname, kPassword));
    id_ = Expect(ServerCode::Rarrived).u.arrive.id;
  }
  ~TestPlayer() {
    shutdown(socket_, SHUT_RDWR);
    thread_.join();
    closesocket(socket_);
  }

  int id() const { return id_; }

  void Greet() {
    Send(EngineMessage(MessageKind::Clogin_begin, "", "", "28", ""));
    for (MessageKind kind : {MessageKind::Plogin_ack, MessageKind::Phello}) Expect(kind);
    Send(EngineMessage(MessageKind::Chello));
    Expect(MessageKind::Pservice);
  }

  static ServerMessage LoginRequest(std::string_view nickname, std::string_view password) {
    ServerMessage request(ServerCode::Parrive);
    request.u.player = {.nickname = nickname, .password = password};
    return request;
  }
  static ServerMessage ObjectRequest(ServerCode code, const ObjectRecord& record) {
    ServerMessage request(code);
    request.u.obj = {*FindObjectTypeByNumber(TypeOf(record)), EncodeObjectRecord(record)};
    return request;
  }
  // A request about a room or a proposal, with the nickname or text that its kind takes.
  static ServerMessage Request(ServerCode code, int id, std::string_view text = "") {
    ServerMessage request(code);
    request.u.id = request.u.match.offer = id;
    request.u.choice = {id, text};
    request.u.chat = {id, "", "", text};
    request.u.msg = {"", text};
    return request;
  }

  void Send(const EngineMessage& message) {
    std::lock_guard lock(mutex_);
    unsent_.push_back(message);
    Work();
  }
  void Send(const ServerMessage& request) { Send(*PackRecord(MessageKind::A2W, request)); }
  void Send(ServerCode code, int id, std::string_view text = "") { Send(Request(code, id, text)); }

  // Nothing once the service has hung up.
  std::optional<EngineMessage> NextMessage() {
    std::unique_lock lock(mutex_);
    if (!arrived_.wait_for(lock, std::chrono::minutes(1), [this] { return ended_ || !received_.empty(); }))
      throw std::runtime_error("the service doesn't answer");
    if (received_.empty()) return std::nullopt;
    EngineMessage message = std::move(received_.front());
    received_.pop_front();
    return message;
  }
  EngineMessage Expect(MessageKind kind) {
    const std::optional<EngineMessage> message = NextMessage();
    if (!message || message->kind != kind) throw std::runtime_error("no message " + std::to_string(int(kind)));
    return *message;
  }
  ServerMessage Next() { return UnpackRecord(Expect(MessageKind::W2A)).value(); }
  // The very next answer has to be this one.
  ServerMessage Expect(ServerCode code) { return Checked(Next(), code); }
  // Skips other notices, but no refusal.
  ServerMessage Await(ServerCode code) {
    for (;;)
      if (const ServerMessage answer = Next(); answer.type == code || answer.type == ServerCode::Rerror)
        return Checked(answer, code);
  }

  template <class Record>
  Record Create(const Record& record) {
    return Ask(ServerCode::Pcreate, ServerCode::Rcreate, record);
  }
  template <class Record>
  Record Find(const Record& key) {
    return Ask(ServerCode::Pfind, ServerCode::Rfind, key);
  }
  template <class Record>
  Record Update(const Record& record) {
    return Ask(ServerCode::Pupdate, ServerCode::Rupdate, record);
  }

  template <class Record>
  std::vector<Record> List(browser kind, const std::string& name = "", std::string_view filter = "") {
    const Directory& directory = kDirectories[std::size_t(kind)];
    ServerMessage request(ServerCode::Popen);
    request.u.open = {.name = std::string(directory.path) + (name.empty() ? "" : "/" + name), .filter = filter};
    Send(request);
    Await(ServerCode::Ropen);
    for (std::vector<Record> records;;) {
      request.type = ServerCode::Pread;
      request.u.io = {0, int(records.size()) * directory.offset_step, int(kMaxServerData)};
      Send(request);
      const std::string data = Await(ServerCode::Rread).u.io.data;
      if (data.empty()) return records;
      for (std::string_view rest = data; !rest.empty();)
        records.push_back(std::get<Record>(DecodeObjectRecord(directory.type, rest).value()));
    }
  }

 private:
  static ServerMessage Checked(const ServerMessage& answer, ServerCode code) {
    if (answer.type == code) return answer;
    throw std::runtime_error("answer " + std::to_string(int(answer.type)) + " instead of " + std::to_string(int(code)) +
                             " " + answer.u.error.reason.Text());
  }

  template <class Record>
  Record Ask(ServerCode request, ServerCode answer, const Record& record) {
    Send(ObjectRequest(request, record));
    const std::string data = Await(answer).u.obj.data;
    std::string_view bytes = data;
    return std::get<Record>(DecodeObjectRecord(TypeOf(record), bytes).value());
  }

  void Run() {
    constexpr int kLookAgainMs = 50;
    for (char buffer[8192];;) {
      const bool readable = WaitForSocket(socket_, POLLIN, kLookAgainMs);
      const int count = readable ? recv(socket_, buffer, sizeof buffer) : 0;
      std::lock_guard lock(mutex_);
      ended_ = readable && count <= 0;
      if (count > 0) Receive({buffer, std::size_t(count)});
      arrived_.notify_all();
      if (ended_) return;
      Work();
    }
  }

  void Receive(std::string_view bytes) {
    std::deque<std::string> packets;
    deframer_.Feed(bytes, packets);
    for (const std::string& packet : packets) {
      mux_.Receive(packet);
      if (!mux_.HasRecord()) continue;
      const std::string frame = mux_.TakeRecord();
      const std::size_t header = framer_.needed();
      framer_.Feed(frame);
      framer_.Feed(frame.substr(header));
      received_.push_back(framer_.Take().value());
    }
  }

  void Work() {
    mux_.CheckTimeOuts(LineClock::now());
    for (; !unsent_.empty() && mux_.HasCredit(); unsent_.pop_front()) mux_.Send(framer_.Frame(unsent_.front()));
    mux_.Transmit(LineClock::now(), [this](std::string_view packet) {
      const std::string bytes = outside::FramePacket(packet);
      return send(socket_, bytes.data(), int(bytes.size())) > 0;
    });
  }

  const SOCKET socket_ = CreateSocket(SOCK_STREAM);
  int id_ = 0;
  std::mutex mutex_;
  std::condition_variable arrived_;
  ErrorList errors_;
  outside::Deframer deframer_;
  Multiplexer mux_;
  LinkFramer framer_;
  std::deque<EngineMessage> unsent_, received_;
  bool ended_ = false;
  std::thread thread_;
};

}  // namespace games
