// Play mode, and the settings of the line's multiplexer.
#include "games/comms/api/library.h"
#include "games/comms/api/play_line.h"
#include "outside/line/comm_string.h"

namespace games {
namespace {

namespace comm_string = outside::comm_string;

// The join flag of Uplay.
constexpr std::int32_t kPlay = 0, kJoin = 1;
constexpr int kDataModeBit = 1;

// The service agrees to the end with a game frame, and then asks for the handshake that ends play mode.
bool EndGame(Engine& engine) {
  return PlayLine(engine).EndHandshake() && engine.line.head()->Ioctl(IoctlCode::kAnswerEndPlay) == 0;
}

// The client asks for that handshake itself. This works for a game that never began, too.
bool GiveUpGame(Engine& engine) { return engine.line.head()->Ioctl(IoctlCode::kEndPlay) == 0; }

// Gives kFailed when no line is connected.
int WithHead(auto request) {
  return Guarded(Mode::kAny, [&](Engine& engine) -> int {
    return engine.line.head() ? request(*engine.line.head()) : ts_error::kFailed;
  });
}

}  // namespace

int tsPlay(tsGameKind kind) { return Request(MessageKind::Uplay, kind, kPlay); }
int tsJoin(tsGameKind kind) { return Request(MessageKind::Uplay, kind, kJoin); }

int tsStartplay(int value, bool probe) {
  return Guarded(Mode::kPlay, [&](Engine& engine) {
    CModule& head = *engine.line.head();
    if (head.Ioctl(IoctlCode::kStartPlay) != 0) return ts_error::kPlayRefused;
    engine.carries_game_data = true;
    const std::optional<int> seat = probe ? PlayLine(engine).StartHandshake() : 0;
    if (!seat) return ts_error::kProbeUnanswered;
    std::string entries = comm_string::With("", comm_string::kSeat, std::to_string(*seat));
    entries = comm_string::With(entries, comm_string::kPlayValue, std::to_string(value));
    // Suspend fails when the line can't be offered to the game.
    if (head.SetCommString(entries) != 0 || head.Suspend() != 0) return ts_error::kFailed;
    return ts_error::kOk;
  });
}

int tsEndplay(bool handshake) {
  return Guarded(Mode::kPlay, [&](Engine& engine) {
    engine.line.head()->Resume();
    const bool ended = handshake && engine.carries_game_data ? EndGame(engine) : GiveUpGame(engine);
    if (!ended) return ts_error::kFailed;
    engine.play_mode = engine.carries_game_data = false;
    return ts_error::kOk;
  });
}

int tsSendData(const void* data, int length, int destination) {
  return Guarded(Mode::kPlay, [&](Engine& engine) {
    const bool sent =
        length > 0 && PlayLine(engine).Send({static_cast<const char*>(data), std::size_t(length)}, destination);
    return sent ? ts_error::kOk : ts_error::kFailed;
  });
}

int tsClunk() {
  return Guarded(Mode::kPlay,
                 [](Engine& engine) { return PlayLine(engine).Send("", 0) ? ts_error::kOk : ts_error::kProtocol; });
}

int tsGetCommsOwner() {
  return std::max(WithHead([](CModule& head) { return head.Ioctl(IoctlCode::kCommsOwner); }), 0);
}

int tsGetResult(std::string& result) {
  return WithHead([&](CModule& head) {
    std::string entries;
    if (head.GetCommString(entries) != 0) return ts_error::kFailed;
    const std::optional<std::string> entry = comm_string::Find(entries, comm_string::kResult);
    if (!entry) return ts_error::kFailed;
    result = *entry;
    return ts_error::kOk;
  });
}

int tsSetDataMode(int mode) {
  return WithHead([on = mode & kDataModeBit](CModule& head) {
    const bool set = head.Ioctl(IoctlCode::kSetDataMode, on) >= 0 && head.Ioctl(IoctlCode::kGetDataMode) == on;
    return set ? ts_error::kOk : ts_error::kProtocol;
  });
}

int tsSetRemoteDataMode(int mode) {
  return WithHead([&](CModule& head) {
    return head.Control(IoctlCode::kSetDataMode, mode & kDataModeBit) < 0 ? ts_error::kProtocol : ts_error::kOk;
  });
}

int tsSetCredit(int credit) {
  return WithHead([&](CModule& head) { return head.Ioctl(IoctlCode::kSetCredit, credit); });
}

int tsSetRemoteCredit(int credit) {
  return WithHead([&](CModule& head) { return head.Control(IoctlCode::kSetCredit, credit); });
}

}  // namespace games
